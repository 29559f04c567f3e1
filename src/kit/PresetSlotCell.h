#pragma once

#include "kit/FlatItem.h"
#include "kit/PresetSteps.h"
#include "kit/StepArrow.h"

#include <functional>

namespace mossgate::appkit::chrome
{

/** The arrows to the previous and next preset, the name of the preset, and a dot if it was changed. */
class PresetSlotCell final : public juce::Component
{
public:
    explicit PresetSlotCell (const ChromeTheme&);

    void paint (juce::Graphics&) override;
    void resized() override;

    std::function<void (FlatItem& name)> onNameClick;
    std::function<void (int direction)> onStep; // +1: next preset, -1: previous preset

    presetmenu::Model model;
    int widestNameWidth = 0; // of all names it may have to show
    int wantedNameWidth = 0; // of the current name
    int maxNameWidth = 48;   // what the header has room for; call resized() after changing it

    StepArrow previous, next;
    FlatItem name;

private:
    ChromeTheme theme;
};

} // namespace mossgate::appkit::chrome
