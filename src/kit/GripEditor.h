#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp::meterrail
{

/** A text field for typing a value, which opens over the tag or handle that shows the value. The control with the value
    owns the field, which is hidden until it is opened. */
class GripEditor final : public juce::TextEditor
{
public:
    GripEditor();

    /** Shows the field as a child of `parent`. */
    void open (juce::Component& parent,
               juce::Rectangle<int> area,
               float value,
               juce::Colour accent,
               std::function<void (float)> commitAction,
               int decimals,
               float fontHeight);

    /** Closes the field, and calls `commitAction` if a number was typed or Return was pressed. */
    void commit();

    /** Closes the field without a change. */
    void cancel();

    /** Call for a mouse press. Returns whether this press has closed the field, and should have no other effect. */
    bool wasClosedByPress() const;

    void insertTextAtCaret (const juce::String& text) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void focusLost (FocusChangeType) override;
    void inputAttemptWhenModal() override;

private:
    bool typed = false;
    int pressesBeforeClosing = -1; // the desktop's click counter when the field was closed
    std::function<void (float)> onCommit;
};

} // namespace wrenamp::meterrail
