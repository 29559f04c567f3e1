#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

/** A value that a click opens for typing. It draws the value itself; the label's own text is empty except while a typed
    one is taken over. */
class ValueLabel final : public juce::Label
{
public:
    ValueLabel (std::function<juce::String()> valueText, juce::Colour frameColour);

    /** What the field begins with, where that is not the shown text. */
    std::function<juce::String()> textToEdit;

    /** Called with a number that was typed, never with what was shown already. */
    std::function<void (const juce::String&)> onTyped;

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void editorShown (juce::TextEditor*) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    std::unique_ptr<juce::AccessibilityHandler> createAccessibilityHandler() override;
    std::unique_ptr<juce::ComponentTraverser> createKeyboardFocusTraverser() override;

private:
    class Reader;
    class WayOut;

    void commit();

    const std::function<juce::String()> valueText;
    const juce::Colour frameColour;
    juce::String shownText;
};

} // namespace wrenamp
