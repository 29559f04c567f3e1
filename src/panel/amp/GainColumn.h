#pragma once

#include "kit/Knob.h"
#include "panel/amp/PanelTags.h"
#include "panel/amp/SelectorRow.h"

#include <memory>
#include <vector>

namespace wrenamp
{

/** The device's gain dial, with the SMOOTH switch and the device's selectors below it. */
class GainColumn final : public juce::Component
{
public:
    GainColumn();

    SelectorRow& addSelector (const juce::String& name, const juce::StringArray& options);
    void clearSelectors();

    /** Sets whether the dial moves smoothly between the captured steps or snaps to them. */
    void showSmooth (bool smooth);

    void mouseDown (const juce::MouseEvent&) override;
    void resized() override;

    Knob dial;
    tags::SmoothTag smoothTag;

private:
    std::vector<std::unique_ptr<SelectorRow>> selectors;
};

} // namespace wrenamp
