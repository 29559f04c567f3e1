#pragma once

#include "engine/AmpProcessor.h"
#include "probe/Probe.h"
#include "support/TemporaryHome.h"

#include <optional>

/** Functions for the subcommands that run the complete amplifier. */
namespace wrenamp::probe
{

/** Sets the home folder of this process: to the folder of the option --home, or without this option to an empty
    temporary folder, which the destructor deletes. */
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

/** Parses "id=value". The value is in the parameter's own unit, such as dB. For a parameter with a list of choices, it
    is the index or the text of a choice. */
Setting parseSetting (AmpProcessor&, const juce::String&);

/** Loads the state file of the option --state, if given. */
void loadState (AmpProcessor&, const Arguments&);
/** Writes the state to the file of the option --save-state, if given. */
void saveState (AmpProcessor&, const Arguments&);

/** Returns the values of all parameters by their identifiers. */
juce::var parametersOf (const AmpProcessor&);
/** Returns the text properties of the state. */
juce::var stateOf (const AmpProcessor&);

} // namespace wrenamp::probe
