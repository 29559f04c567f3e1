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

/** What the guitar is heard through. */
class CabinetBlock final : public BlockFrame, public juce::FileDragAndDropTarget
{
public:
    explicit CabinetBlock (AmpProcessor&);

    /** To the next (1) or previous (-1) cabinet, around both ends. */
    void stepSlot (int direction) { choice.step (direction); }

    /** A right-click on the picture opens the block's own menu. */
    void pictureMenuIsBlockMenu();

    void showIrMenu();
    void showTrimMenu();

    bool isInterestedInFileDrag (const juce::StringArray& paths) override;
    void fileDragEnter (const juce::StringArray& paths, int x, int y) override;
    void fileDragExit (const juce::StringArray& paths) override;
    void filesDropped (const juce::StringArray& paths, int x, int y) override;

    void paintOverChildren (juce::Graphics&) override;

    /** An arrow beside a row of cabinets. */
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

    // What a picture of the block is taken apart into
    VoicingSelector irName;
    ZoneRow highPass, lowPass, phase;
    mossgate::appkit::IrWaveView irView;
    TrimCombo trimCombo;

private:
    struct SlotRow
    {
        explicit SlotRow (const juce::String& whatItHolds);

        void setBounds (juce::Rectangle<int>);
        void setVisible (bool);

        CabinetSlots slots;
        Step previous, next;
        const std::array<juce::Component*, 3> parts { &slots, &previous, &next };
    };

    void setUpRows();
    void setUpView();
    void setUpMixRail();
    void setUpHand (mossgate::appkit::IrWaveView::Hand&, const char* id, const char* slopeId);
    void setUpZone (ZoneRow&, const char* id, const juce::String& caption, juce::Colour);
    void layoutBody (juce::Rectangle<int>) override;

    void tick();
    void paintSpectra (juce::Graphics&, juce::Rectangle<float>) const;
    void showChoice (bool isOther, bool wasTaken);
    void updateSlots();
    void syncIrView();
    void stepSlope (const char* id, int steps);

    AmpProcessor& processor;
    CabinetChoice choice;
    SlotRow typicalRow { "cabinet" };
    SlotRow userRow { "impulse response" };
    CabinetSketch sketch;
    std::unique_ptr<GuardRail> mixRail; // of the editions that hear the amplifier beside the cabinet
    SpectrumFrames before, after;
    bool dragHover = false;

    ParameterLinks links;
    ShowingTimer timer;
};

} // namespace wrenamp
