#pragma once

#include "kit/BlockFrame.h"
#include "kit/CabinetSlots.h"
#include "kit/LeftClickButton.h"
#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"
#include "kit/VoicingSelector.h"
#include "kit/ZoneSwitch.h"
#include "panel/block/GuardRail.h"
#include "panel/block/SpectrumFrames.h"
#include "panel/cab/CabinetChoice.h"
#include "panel/cab/CabinetSketch.h"
#include "panel/cab/IrWaveView.h"
#include "panel/cab/TrimCombo.h"

#include <array>

namespace wrenamp
{

class AmpProcessor;

/** The cabinet block: selects an impulse response and shows it with its trim and cut filters. */
class CabinetBlock final : public BlockFrame, public juce::FileDragAndDropTarget
{
public:
    explicit CabinetBlock (AmpProcessor&);

    /** Selects the next (1) or previous (-1) cabinet, and wraps around at the ends of the list. */
    void stepSlot (int direction) { choice.step (direction); }

    /** Makes a right-click on the picture open the menu of the whole block instead of the trim menu. */
    void pictureMenuIsBlockMenu();

    void showIrMenu();
    void showTrimMenu();

    bool isInterestedInFileDrag (const juce::StringArray& paths) override;
    void fileDragEnter (const juce::StringArray& paths, int x, int y) override;
    void fileDragExit (const juce::StringArray& paths) override;
    void filesDropped (const juce::StringArray& paths, int x, int y) override;

    void paintOverChildren (juce::Graphics&) override;

    /** The arrow button at either end of a row of cabinets. */
    class Step final : public LeftClickButton
    {
    public:
        Step (const juce::String& name, int direction);

        void paintButton (juce::Graphics&, bool highlighted, bool down) override;

    private:
        const float direction;
    };

    struct ZoneRow
    {
        ZoneSwitch zone;
        juce::Label caption;
    };

    // Public for the web export
    VoicingSelector irName;
    ZoneRow highPass, lowPass, phase;
    mossgate::appkit::IrWaveView irView;
    TrimCombo trimCombo;

private:
    struct SlotRow
    {
        explicit SlotRow (const juce::String& itemName);

        void setBounds (juce::Rectangle<int>);
        void setVisible (bool);

        CabinetSlots slots;
        Step previous, next;
        const std::array<juce::Component*, 3> parts { &slots, &previous, &next };
    };

    void setUpRows();
    void setUpView();
    void setUpMixRail();
    void setUpHandle (mossgate::appkit::IrWaveView::HandleCallbacks&, const char* id, const char* slopeId);
    void setUpZone (ZoneRow&, const char* id, const juce::String& caption, juce::Colour);
    void layoutBody (juce::Rectangle<int>) override;

    void tick();
    void paintSpectra (juce::Graphics&, juce::Rectangle<float>) const;
    void showChoice (bool isNewResponse);
    void updateSlots();
    void syncIrView();
    void stepSlope (const char* id, int steps);

    AmpProcessor& processor;
    CabinetChoice choice;
    SlotRow typicalRow { "cabinet" };
    SlotRow userRow { "impulse response" };
    CabinetSketch sketch;
    std::unique_ptr<GuardRail> mixRail; // dry/wet mix; nullptr in editions without one
    SpectrumFrames framesBefore, framesAfter; // of the signals before and after the cabinet
    bool dragHover = false;

    ParameterLinks links;
    ShowingTimer timer;
};

} // namespace wrenamp
