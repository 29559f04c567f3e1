#pragma once

#include "kit/Knob.h"
#include "kit/ParameterLinks.h"
#include "kit/ValueText.h"

namespace wrenamp
{

/** Adds a knob to a block, linked to its parameter, with its value in a row below. */
inline void
addValueKnob (juce::Component& block, ParameterLinks& links, Knob& knob, const char* id, const juce::String& tooltip)
{
    knob.showValueRow();
    knob.textForValue = wholeText;
    knob.setTooltip (tooltip);
    links.link (knob, id);
    block.addAndMakeVisible (knob);
}

} // namespace wrenamp
