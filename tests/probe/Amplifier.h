#pragma once

#include "engine/AmpProcessor.h"
#include "probe/Probe.h"
#include "support/TemporaryHome.h"

#include <optional>

/** Functions for the subcommands that run the complete amplifier. */
namespace wrenamp::probe
{

/** Sets the home folder to that of the option --home, or else to an empty one that is deleted with this object. */
class Home
{
public:
    explicit Home (const Arguments&);

private:
    std::optional<TemporaryHome> temporary;
};

/** A parameter and its new value. */
struct Setting
{
    juce::RangedAudioParameter* parameter;
    float normalised;

    void apply() const { parameter->setValueNotifyingHost (normalised); }
};

/** Parses "id=value". The value is in the parameter's own unit. For a choice, it is the index or the text. */
Setting parseSetting (AmpProcessor&, const juce::String&);

/** Carry out the options --state and --save-state. */
void loadState (AmpProcessor&, const Arguments&);
void saveState (AmpProcessor&, const Arguments&);

/** Returns the values of all parameters by their identifiers. */
juce::var parametersOf (const AmpProcessor&);
/** Returns the text properties of the state. */
juce::var stateOf (const AmpProcessor&);

} // namespace wrenamp::probe
