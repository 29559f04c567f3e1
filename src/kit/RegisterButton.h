#pragma once

#include "kit/ChromeTheme.h"

#include <functional>
#include <optional>

namespace mossgate::appkit::chrome
{

/** The button of a snapshot. A click selects the snapshot, and dragging the button onto another one copies it there. */
class RegisterButton final : public juce::TextButton, public juce::DragAndDropTarget
{
public:
    /** Snapshot 0 is called "A". */
    RegisterButton (int slot, const ChromeTheme&);

    void setMarked (bool shouldBeMarked);
    bool isMarked() const noexcept { return marked; }

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

    bool isInterestedInDragSource (const SourceDetails&) override;
    void itemDragEnter (const SourceDetails&) override { setDragOver (true); }
    void itemDragExit (const SourceDetails&) override { setDragOver (false); }
    void itemDropped (const SourceDetails&) override;

    std::function<void()> onPopupClick;
    std::function<void (int from, int to)> onDrop;

    float fontHeight = 12.5f;
    std::optional<juce::Colour> restText, hoverText, selectedText; // replace the theme's colours

private:
    void setDragOver (bool isOver);

    ChromeTheme theme;
    int index;
    bool dragging = false, marked = false, dragOver = false;
};

} // namespace mossgate::appkit::chrome
