#pragma once

#include "TemporaryHome.h"
#include "engine/AmpProcessor.h"
#include "probe/Probe.h"

#include <optional>

/** What the subcommands that run the whole amplifier share. */
namespace wrenamp::probe
{

/** The home folder that --home names, else an empty one that goes with this object. */
class Home
{
public:
    explicit Home (const Arguments&);

private:
    std::optional<TemporaryHome> temporary;
};

/** A parameter and the value that it is to have. */
struct Setting
{
    juce::RangedAudioParameter* parameter;
    float normalised;

    void apply() const { parameter->setValueNotifyingHost (normalised); }
};

/** From "id=value": in real units, a choice by its index or its text. */
Setting parseSetting (AmpProcessor&, const juce::String&);

/** What --state and --save-state ask for. */
void loadState (AmpProcessor&, const Arguments&);
void saveState (AmpProcessor&, const Arguments&);

/** Every parameter's value by its identifier. */
juce::var parametersOf (const AmpProcessor&);
/** The text properties of the state. */
juce::var stateOf (const AmpProcessor&);

} // namespace wrenamp::probe
