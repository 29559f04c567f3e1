#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <memory>

namespace wrenamp::meterrail
{

/** A text field for typing a value, which opens over the tag or handle that shows the value. It is a child of the
    component in which it was last opened. */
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

    /** Closes the field, and calls `commitAction` if a number was typed or Return was pressed. */
    void commit();

    /** Closes the field without a change. */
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

/** Owns a GripEditor only while it is in use, because JUCE polls the pointer's position while a text field exists. */
class TemporaryGripEditor final : private juce::Timer
{
public:
    /** Returns the field, which is created if necessary. Call its open() next. */
    GripEditor& getField();

    bool isOpen() const { return field != nullptr && field->isVisible(); }

    /** Returns whether a mouse press belongs to the field, because the field is open or was closed by this press. */
    bool takesPress() const { return field != nullptr; }
    void commit();
    void cancel();

private:
    void timerCallback() override;

    std::unique_ptr<GripEditor> field;
};

} // namespace wrenamp::meterrail
