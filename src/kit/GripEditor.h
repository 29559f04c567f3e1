#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp::meterrail
{

/** A field for typing a value over the tag or handle that shows it. The owner holds it as a member; it becomes a child
    with the first opening and is hidden and shown from then on. */
class GripEditor final : public juce::TextEditor
{
public:
    void open (juce::Component& parent,
               juce::Rectangle<int> area,
               float value,
               juce::Colour accent,
               std::function<void (float)> commitAction,
               int decimals,
               float fontHeight);

    /** Closes the field and hands over what was typed, if anything was. */
    void commit();

    /** Closes the field; the value stays. */
    void cancel();

    void insertTextAtCaret (const juce::String& text) override;

private:
    void wire (juce::Component& parent);

    bool wired = false;
    bool typed = false;
    std::function<void (float)> onCommit;
};

} // namespace wrenamp::meterrail
