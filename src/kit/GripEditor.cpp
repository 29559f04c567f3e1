#include "kit/GripEditor.h"

#include "kit/Drawing.h"
#include "kit/Tell.h"
#include "kit/ValueText.h"
#include "tables/Palette.h"

namespace wrenamp::meterrail
{

GripEditor::GripEditor()
{
    setColour (backgroundColourId, theme::bezel);
    setColour (textColourId, juce::Colours::white);
    setColour (highlightColourId, theme::violet.withAlpha (0.35f));

    onReturnKey = [this]
    {
        typed = true; // Return also accepts the shown value unchanged
        commit();
    };
    onFocusLost = [this] { commit(); };
    onEscapeKey = [this] { cancel(); };
}

void GripEditor::open (juce::Component& parent,
                       juce::Rectangle<int> area,
                       float value,
                       juce::Colour accent,
                       std::function<void (float)> commitAction,
                       int decimals,
                       float fontHeight)
{
    onCommit = std::move (commitAction);
    if (getParentComponent() != &parent)
        parent.addChildComponent (*this);

    setColour (outlineColourId, accent);
    setColour (focusedOutlineColourId, accent);
    setColour (juce::CaretComponent::caretColourId, accent);
    setBounds (area);
    setFont (makeUiFont (fontHeight));
    centreText (*this);
    setText (decimals < 1 ? wholeText (value) : juce::String (value, decimals), false);
    typed = false;
    setVisible (true);
    selectAll();
    grabKeyboardFocus();

    // Make the field modal: a press anywhere else then closes it, even on a control that takes no keyboard focus.
    if (! isCurrentlyModal (false))
        enterModalState (false);
}

void GripEditor::insertTextAtCaret (const juce::String& text)
{
    typed = true;
    TextEditor::insertTextAtCaret (text);
}

void GripEditor::mouseDoubleClick (const juce::MouseEvent&)
{
    selectAll(); // JUCE selects only the digits on one side of the decimal point
}

void GripEditor::focusLost (FocusChangeType cause)
{
    TextEditor::focusLost (cause);
    // JUCE calls onFocusLost later, which is too late if the window closes and saves its state.
    tell (onFocusLost);
}

void GripEditor::inputAttemptWhenModal()
{
    tell (onFocusLost); // closes the field, and the press then reaches the component under the pointer
}

void GripEditor::cancel()
{
    typed = false;
    commit();
}

void GripEditor::commit()
{
    if (! isVisible())
        return;

    const auto number = typedNumber (getText().upToFirstOccurrenceOf (":", false, false));
    const auto hasNewValue = typed && number.isNotEmpty();
    typed = false;
    pressesBeforeClosing = juce::Desktop::getInstance().getMouseButtonClickCounter();
    exitModalState (0);
    setVisible (false); // takes the focus away, which calls commit() again
    if (hasNewValue)
        tell (onCommit, number.getFloatValue());
}

bool GripEditor::wasClosedByPress() const
{
    return pressesBeforeClosing == juce::Desktop::getInstance().getMouseButtonClickCounter();
}

} // namespace wrenamp::meterrail
