#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <memory>
#include <vector>

namespace wrenamp
{

/** The signal chain below the header. Each stage has a chevron; clicking it switches the stage on or off. */
class LayoutStrip final : public juce::Component
{
public:
    struct Entry
    {
        juce::String label;
        juce::Colour colour;
        bool isOn = true;
        bool isVisible = true;
    };

    explicit LayoutStrip (std::vector<Entry>);
    ~LayoutStrip() override;

    void setState (int entry, bool isOn, bool isVisible);

    /** Sets the order from left to right, as indices into the entries. By default, they appear as listed. */
    void setOrder (std::vector<int>);

    /** Sets the x coordinates of the chevrons' start and end and of the checklist button's centre. With -1 the strip
        chooses the end or the centre itself. */
    void setLimits (int newLeftInset, int newRightLimit, int newButtonAnchor);

    /** Adds the checklist button after the chevrons. The callback opens its menu. */
    void setChecklist (std::function<void (juce::Component& button)>);
    bool hasChecklist() const noexcept { return checklistButton != nullptr; }

    /** Returns the bounds of a chevron without its tip, empty if it is hidden. */
    juce::Rectangle<int> stageBounds (int entry) const;

    void resized() override;

    std::function<void (int entry, bool on)> onToggle;

private:
    class Chevron;
    class ChecklistButton;

    void placeChecklistButton();

    std::vector<Entry> entries;
    std::vector<int> order;
    std::vector<std::unique_ptr<Chevron>> chevrons;
    std::unique_ptr<ChecklistButton> checklistButton;
    std::function<void (juce::Component&)> onChecklist;
    int leftInset = 14;
    int rightLimit = -1;
    int buttonAnchor = -1;
};

} // namespace wrenamp
