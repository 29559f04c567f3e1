#pragma once

#include "kit/DragRuler.h"
#include "kit/Look.h"
#include "kit/ParameterLinks.h"
#include "panel/editor/DoubleClickShield.h"
#include "panel/editor/EditorHooks.h"
#include "panel/editor/FaceplateView.h"
#include "panel/editor/FocusManager.h"
#include "panel/editor/FormerSize.h"
#include "panel/editor/LayoutStrip.h"
#include "panel/editor/Tooltips.h"
#include "panel/editor/WindowShape.h"
#include "panel/effects/GateConsole.h"
#include "panel/effects/LearnOverlay.h"
#include "panel/header/Chrome.h"
#include "panel/pages/DisclaimerPanel.h"
#include "panel/pages/SetupPanel.h"
#include "panel/status/DemoStrip.h"
#include "panel/status/Footer.h"
#include "panel/status/TunerStrip.h"
#include "panel/status/VolumeColumn.h"

namespace wrenamp
{

class AmpProcessor;

/** The whole content of the program's window. */
class AmpEditor final : public juce::AudioProcessorEditor, public KeyRunListener
{
public:
    AmpEditor (AmpProcessor&, EditorHooks);
    ~AmpEditor() override;

    /** Returns the largest size that fits, title bar included, into a screen area. */
    juce::Point<int> sizeForArea (int width, int height) const { return shape().sizeForArea ({ width, height }); }

    /** Resizes the editor to its content at the current scale. */
    void fitToContent();

    /** Toggles between filling the screen and the previous size. */
    void fitToScreen();

    /** The size of the layout in design units, before it is scaled to the window. */
    juce::Point<int> designSize() const { return { layout.contentWidth + WindowShape::margins, shape().height }; }

    void setDemoStripShown (bool shouldShow) noexcept { showDemoStrip = shouldShow; }
    bool isDemoStripShown() const noexcept { return showDemoStrip; }

    FaceplateView& getFaceplate() noexcept { return faceplate; }

    /** The panels around the faceplate, for the web export. */
    struct Parts
    {
        Chrome& chrome;
        LayoutStrip& chainStrip;
        VolumeColumn &inputColumn, &outputColumn;
        TunerStrip& tunerStrip;
        Footer& footer;
    };
    Parts getParts() noexcept { return { chrome, chainStrip, inputColumn, outputColumn, tunerStrip, footer }; }

    void parentHierarchyChanged() override;
    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics& g) override { keyboard.paintMark (g); }
    bool keyPressed (const juce::KeyPress&) override;
    void focusGained (FocusChangeType) override;
    std::unique_ptr<juce::ComponentTraverser> createKeyboardFocusTraverser() override;
    void keyRunBegins() override;
    void keyRunEnds() override;
    void moved() override;
    void resized() override;

    juce::Rectangle<int> screenArea; // for tests: replaces the display's area when not empty

private:
    /** Limits the aspect ratio while the player drags the window's border. The desktop may still set any size, for
        example when it maximises the window. */
    class AspectRange final : public juce::ComponentBoundsConstrainer
    {
    public:
        void follow (const WindowShape&);
        void checkBounds (juce::Rectangle<int>& bounds,
                          const juce::Rectangle<int>& previous,
                          const juce::Rectangle<int>& limits,
                          bool top,
                          bool left,
                          bool bottom,
                          bool right) override;

    private:
        double narrowest = 1.0, widest = 2.0;
    };

    WindowShape shape() const;
    juce::Rectangle<int> availableArea() const;
    juce::Point<int> roomOnScreen() const; // for the editor and a usual title bar
    juce::Point<int> fullSize() const;     // when the editor fills the screen
    bool isFittedToScreen() const;
    void updateLimits();
    void chooseFirstSize();
    void contentChanged(); // call when the content needs more or less room
    void fillScreen();
    void zoomTo (double factor);
    void makeRoomIn (juce::Point<int> outgrownSize);
    void setOwnSize (juce::Point<int>);      // setSize(), marked as the editor's own choice
    void setSizeInMiddle (juce::Point<int>); // and centres the window
    void keepOnScreen();                     // moves the window back onto the screen

    void connectPanels();
    void connectGate();
    void connectRuler (VolumeColumn&, DragRuler&, const char* trimId);
    void connectStrip();
    void toggleStage (int stage, bool on) const;
    void refreshStrip();
    void orderChain();
    void presenceChanged();

    void readViewSettings();
    void showGearMenu();

    const juce::SharedResourcePointer<Look> look;
    Tooltips tooltips { *this };
    AmpProcessor& amp;
    EditorHooks hooks;
    AspectRange aspectRange;

    int narrowestContent; // minimum width for all blocks that are present, in design units
    WindowLayout layout;
    bool showDemoStrip = false;
    bool isOwnSize = false; // true during setOwnSize()
    FormerSize formerSize;
    // Set by the header's full-screen button. Cleared when it is pressed again, or when the size changes by more than a
    // desktop panel takes up.
    bool fillsScreen = false;
    juce::Rectangle<int> restoreBounds; // from before the editor filled the screen

    Chrome chrome;
    FaceplateView faceplate;
    LayoutStrip chainStrip;
    VolumeColumn inputColumn, outputColumn;
    TunerStrip tunerStrip;
    Footer footer;
    DemoStrip demoStrip;
    DragRuler leftRuler, rightRuler;
    DoubleClickShield doubleClickShield;
    SetupPanel setupPanel;
    DisclaimerPanel disclaimerPanel;
    GateConsole gateConsole;
    LearnOverlay learnOverlay;

    ParameterLinks links;
    const FocusManager keyboard { *this };
};

} // namespace wrenamp
