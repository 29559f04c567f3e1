#pragma once

#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_core/juce_core.h>

#include <optional>
#include <stdexcept>
#include <utility>
#include <vector>

/** What the subcommands of wrenamp-probe share: arguments, sound files and the one JSON answer. */
namespace wrenamp::probe
{

/** The whole text as a number, or nothing. */
std::optional<double> parseNumber (const juce::String&);

/** Ends a subcommand: the message goes to standard error as it is and the exit status is 1. */
struct Refusal : std::runtime_error
{
    explicit Refusal (const juce::String& message) : std::runtime_error (message.toStdString()) {}
};

/** A subcommand's words: files in their order, options as "--name=value" in theirs. */
class Arguments
{
public:
    Arguments (const juce::StringArray& words, int numFiles, const juce::StringArray& knownOptions);

    juce::File file (int index) const;
    /** The last value given, or the fallback. */
    juce::String option (const juce::String& name, const juce::String& fallback) const;
    /** As option, for a number in the given range; anything else is refused. */
    double number (const juce::String& name, double fallback, double lowest, double highest) const;
    /** Every value given under the name, in order. */
    juce::StringArray all (const juce::String& name) const;

private:
    juce::StringArray files;
    std::vector<std::pair<juce::String, juce::String>> options;
};

struct Sound
{
    juce::AudioBuffer<float> samples;
    double sampleRate = 0.0;
};

Sound readWav (const juce::File&);
/** 32-bit float; the file appears only once it is complete. */
void writeWav (const juce::File&, const Sound&);

/** Makes a JSON object of names and values; a number that is not finite becomes null. */
juce::var object (std::initializer_list<std::pair<const char*, juce::var>> properties);

// One function a subcommand, each in a file of its own; the answer is printed by the caller.
juce::var runModel (const Arguments&);
juce::var runChain (const Arguments&);
juce::var runCab (const Arguments&);
juce::var runTuner (const Arguments&);
juce::var runWindow (const Arguments&);

} // namespace wrenamp::probe
