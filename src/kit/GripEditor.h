#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <memory>

namespace wrenamp::meterrail
{

/** A field for typing a value over the tag or handle that shows it. It is a child of the component that it was last
    opened in. */
class GripEditor final : public juce::TextEditor
{
public:
    GripEditor();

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
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void focusLost (FocusChangeType) override;
    void inputAttemptWhenModal() override;

    std::function<void()> onClose;

private:
    bool typed = false;
    std::function<void (float)> onCommit;
};

/** Has such a field for as long as somebody types: the framework's fields ask the display for the pointer's place all
    their life. */
class GripTyping final : private juce::Timer
{
public:
    /** A field to open. */
    GripEditor& getField();

    bool isOpen() const { return field != nullptr && field->isVisible(); }

    /** Whether a press has come to a field that is open, or was until this press. */
    bool takesPress() const { return field != nullptr; }
    void commit();
    void cancel();

private:
    void timerCallback() override;

    std::unique_ptr<GripEditor> field;
};

} // namespace wrenamp::meterrail
