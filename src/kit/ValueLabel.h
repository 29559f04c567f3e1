#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

/** Shows a value that can be edited after a click. It draws the value itself: the text of juce::Label is empty except
    while an edit is committed. */
class ValueLabel final : public juce::Label
{
public:
    ValueLabel (std::function<juce::String()> valueText, juce::Colour frameColour);

    /** Returns the text with which editing starts. If empty, editing starts with the displayed text. */
    std::function<juce::String()> textToEdit;

    /** Called with the edited text if it has changed and contains a number. */
    std::function<void (const juce::String&)> onTyped;

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void editorShown (juce::TextEditor*) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    std::unique_ptr<juce::AccessibilityHandler> createAccessibilityHandler() override;
    std::unique_ptr<juce::ComponentTraverser> createKeyboardFocusTraverser() override;

private:
    class Reader;
    class TabTraverser;

    void commit();

    const std::function<juce::String()> valueText;
    const juce::Colour frameColour;
    juce::String shownText;
};

} // namespace wrenamp
