#pragma once

#include "kit/DragRuler.h"
#include "kit/ParameterLinks.h"
#include "kit/WidgetLook.h"
#include "panel/editor/EditorHooks.h"
#include "panel/editor/FaceplateView.h"
#include "panel/editor/FocusManager.h"
#include "panel/editor/LayoutStrip.h"
#include "panel/editor/Tooltips.h"
#include "panel/editor/WindowSizer.h"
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
    juce::Point<int> sizeForArea (int width, int height) const
    {
        return contentShape().sizeForArea ({ width, height });
    }

    /** Resizes the editor to its content at the current scale. */
    void fitToContent() { sizer.fitToContent (contentShape()); }

    /** Toggles between filling the screen and the previous size. */
    void fitToScreen() { sizer.fitToScreen(); }

    /** Returns how far the window is to the right of the position for the next start. */
    int getWindowShift() const noexcept { return sizer.getShift(); }

    /** The size of the layout in design units, before it is scaled to the window. */
    juce::Point<int> designSize() const
    {
        return { sizer.getLayout().contentWidth + WindowShape::margins, contentShape().height };
    }

    /** For tests: replaces the display's area. */
    void setScreenArea (juce::Rectangle<int> area) { sizer.screenArea = area; }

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
    void paintOverChildren (juce::Graphics& g) override { keyboard.paintOutline (g); }
    bool keyPressed (const juce::KeyPress&) override;
    void focusGained (FocusChangeType) override { keyboard.passFocusToPage(); }
    std::unique_ptr<juce::ComponentTraverser> createKeyboardFocusTraverser() override;
    void keyRunBegins() override;
    void keyRunEnds() override;
    void moved() override { sizer.moved(); }
    void resized() override;

private:
    WindowShape contentShape() const; // with all blocks that are present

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

    const juce::SharedResourcePointer<WidgetLook> look;
    Tooltips tooltips { *this };
    AmpProcessor& amp;
    EditorHooks hooks;
    WindowSizer sizer { *this };
    bool showDemoStrip = false;

    Chrome chrome;
    FaceplateView faceplate;
    LayoutStrip chainStrip;
    VolumeColumn inputColumn, outputColumn;
    TunerStrip tunerStrip;
    Footer footer;
    DemoStrip demoStrip;
    DragRuler leftRuler, rightRuler;
    SetupPanel setupPanel;
    DisclaimerPanel disclaimerPanel;
    GateConsole gateConsole;
    LearnOverlay learnOverlay;

    ParameterLinks links;
    const FocusManager keyboard { *this };
};

} // namespace wrenamp
