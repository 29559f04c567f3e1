#pragma once

#include "kit/DragRuler.h"
#include "kit/Look.h"
#include "kit/ParameterLinks.h"
#include "panel/editor/EditorHooks.h"
#include "panel/editor/FaceplateView.h"
#include "panel/editor/FormerSize.h"
#include "panel/editor/KeyboardHome.h"
#include "panel/editor/LayoutStrip.h"
#include "panel/editor/SecondPress.h"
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

    /** The size that fits an area of the screen. */
    juce::Point<int> sizeForArea (int width, int height) const { return shape().sizeForArea ({ width, height }); }

    /** Gives the window the proportions of its content. */
    void fitToContent();

    /** Fills the screen, or goes back to the size before. */
    void fitToScreen();

    /** What the content is laid out for, whatever size the window gives it. */
    juce::Point<int> designSize() const { return { contentWidth + WindowShape::margins, shape().height }; }

    void setDemoStripShown (bool shouldShow) noexcept { showDemoStrip = shouldShow; }
    bool isDemoStripShown() const noexcept { return showDemoStrip; }

    FaceplateView& getFaceplate() noexcept { return faceplate; }

    /** What a picture of the window is taken apart into, beside the faceplate. */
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

    juce::Rectangle<int> screenArea; // taken for the whole screen when it is not empty

private:
    /** Keeps the window as wide as its height allows while the player drags it. A desktop gives it any size. */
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
    juce::Point<int> roomOnScreen() const; // for this component and the window's usual title bar
    juce::Point<int> fullSize() const; // as the header's button makes it
    bool isFittedToScreen() const;
    void updateLimits();
    void chooseFirstSize();
    void contentChanged(); // it needs more or less room than before
    void fillScreen();
    void zoomTo (double factor);
    void makeRoomIn (juce::Point<int> outgrownSize);
    juce::Point<int> sizeOfContent() const;  // as it is magnified now
    void takeSize (juce::Point<int>);        // chosen here, not by the desktop
    void setSizeInMiddle (juce::Point<int>); // of the screen
    void keepOnScreen();                     // the program's own window, after it has grown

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

    // In design units, of which the scale makes pixels
    int narrowestContent; // that has room for all present blocks
    int contentWidth;
    float scale = 1.0f;
    bool showDemoStrip = false;
    bool isShapedByDesktop = false; // the content leaves some of the window free
    bool isOwnSize = false;         // while the editor chooses it
    FormerSize formerSize;
    // By the header's button, until it is pressed again or the size changes by more than a desktop's bar.
    bool fillsScreen = false;
    juce::Rectangle<int> restoreBounds; // before the window was fitted to the screen

    Chrome chrome;
    FaceplateView faceplate;
    LayoutStrip chainStrip;
    VolumeColumn inputColumn, outputColumn;
    TunerStrip tunerStrip;
    Footer footer;
    DemoStrip demoStrip;
    DragRuler leftRuler, rightRuler;
    SecondPress secondPress;
    SetupPanel setupPanel;
    DisclaimerPanel disclaimerPanel;
    GateConsole gateConsole;
    LearnOverlay learnOverlay;

    ParameterLinks links;
    const KeyboardHome keyboard { *this };
};

} // namespace wrenamp
