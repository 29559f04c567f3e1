#pragma once

#include "kit/BlockFrame.h"
#include "kit/CabinetSlots.h"
#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"
#include "kit/VoicingSelector.h"
#include "kit/ZoneSwitch.h"
#include "panel/block/GuardRail.h"
#include "panel/block/SpectrumFrames.h"
#include "panel/cab/CabinetSketch.h"
#include "panel/cab/DesignNames.h"
#include "panel/cab/IrWaveView.h"
#include "panel/cab/UserIrs.h"

namespace wrenamp
{

class AmpProcessor;
struct Menu;

/** What the guitar is heard through. */
class CabinetBlock final : public BlockFrame, public juce::FileDragAndDropTarget
{
public:
    explicit CabinetBlock (AmpProcessor&);

    /** To the next (1) or previous (-1) cabinet, around both ends. */
    void stepSlot (int direction);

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
    class Step final : public juce::Button
    {
    public:
        Step (const juce::String& name, int direction);

        void mouseDown (const juce::MouseEvent&) override;
        void paintButton (juce::Graphics&, bool highlighted, bool down) override;

    private:
        const float direction;
    };

    /** Says how the response is trimmed. */
    class TrimCombo final : public juce::Component
    {
    public:
        void mouseDown (const juce::MouseEvent&) override;
        void paint (juce::Graphics&) override;

        std::function<juce::String()> text;
        std::function<void()> onClick;
    };

    struct ZoneRow
    {
        ZoneSwitch zone;
        juce::Label caption;
    };

    // What a picture of the block is taken apart into
    VoicingSelector irName;
    ZoneRow highPass, lowPass, phase;
    TrimCombo trimCombo;
    mossgate::appkit::IrWaveView irView;

private:
    enum class TrimMode
    {
        off,
        fixed, // a length that the next response keeps
        manual
    };

    struct SlotRow
    {
        explicit SlotRow (const juce::String& whatItHolds);

        void setBounds (juce::Rectangle<int>);
        void setVisible (bool);

        CabinetSlots slots;
        Step previous, next;
    };

    /** All that says which response it is. */
    struct Choice
    {
        juce::String source, name, from;

        bool operator== (const Choice&) const = default;
    };

    void setUpRows();
    void setUpView();
    void setUpMixRail();
    void setUpHand (mossgate::appkit::IrWaveView::Hand&, const char* id, const char* slopeId);
    void setUpZone (ZoneRow&, const char* id, const juce::String& caption, juce::Colour);
    void layoutBody (juce::Rectangle<int>) override;

    void tick();
    void paintSpectra (juce::Graphics&, juce::Rectangle<float>) const;
    void refresh (bool force, bool irChanged);
    juce::String nameDesign();

    // Slots are numbered through both rows: the typical cabinets, then the user's files.
    int numTypical() const;
    int numUserIrs() const { return userIrs.getFiles().size(); }
    int currentSlot() const;
    void updateSlots();
    bool pickSlot (int slot);
    void step (int firstSlot, int count, int direction);
    void stepUserIr (int direction);
    void pickDesign (const cabir::State&, DesignPlace);
    bool pickFile (const juce::File&);
    void rescanUserIrs();
    bool addFolder (Menu&, juce::PopupMenu&, const device::IrLibrary::Node&);
    void addBuilder (Menu&);

    void syncIrView();
    void readTrimMode (bool isOn, double trimmedMs);
    void chooseTrim (TrimMode, double lengthMs = 0.0);
    float fixedTrim() const;
    juce::String trimText() const;
    void stepSlope (const char* id, int steps);

    AmpProcessor& processor;
    const cabir::presets::Library& designs;
    const CabSketchCatalogue& catalogue;

    Choice shown;
    std::optional<cabir::State> shownDesign;
    DesignPlace shownPlace;
    DesignPlace pickedFrom;
    bool pickUnderWay = false; // it is still being rendered

    /** Where the response that was asked for here comes from: a fixed trim survives its arrival. */
    std::optional<juce::String> awaited;

    TrimMode trimMode = TrimMode::off;
    double trimTargetMs = 0.0; // of a fixed trim
    bool applyingTrimMenu = false;
    bool trimWasOn = false;

    UserIrs userIrs;
    int rescanCountdown = 0;
    bool dragHover = false;

    SlotRow typicalRow { "cabinet" };
    SlotRow userRow { "impulse response" };
    CabinetSketch sketch;
    std::unique_ptr<GuardRail> mixRail; // of the editions that hear the amplifier beside the cabinet
    SpectrumFrames before, after;

    ParameterLinks links;
    ShowingTimer timer;
};

} // namespace wrenamp
