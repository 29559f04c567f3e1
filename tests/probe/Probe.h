#pragma once

#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_core/juce_core.h>

#include <optional>
#include <stdexcept>
#include <utility>
#include <vector>

/** Functions for all subcommands of wrenamp-probe: arguments, WAV files and the JSON output. */
namespace wrenamp::probe
{

/** Returns nothing unless the whole text is a number. */
std::optional<double> parseNumber (const juce::String&);

/** An exception that ends a subcommand. The program prints the message to standard error and exits with status 1. */
struct CommandError : std::runtime_error
{
    explicit CommandError (const juce::String& message) : std::runtime_error (message.toStdString()) {}
};

/** Returns a file relative to the working folder. Throws a CommandError if it is a device or a pipe: output files are
    replaced, and for root, this would delete a device such as /dev/null. */
juce::File fileAt (const juce::String& path);

/** The arguments of a subcommand: files in a fixed order, and options of the form "--name=value". The constructor and
    number() throw a CommandError when an argument is invalid. */
class Arguments
{
public:
    Arguments (const juce::StringArray& words, int numFiles, const juce::StringArray& knownOptions);

    juce::File file (int index) const;
    /** Returns the value of an option, or the fallback if the option is missing. If it was given several times, the
        last value counts. */
    juce::String option (const juce::String& name, const juce::String& fallback) const;
    /** Returns the value of an option, which must be a number in this range, or the fallback if the option is missing.
     */
    double number (const juce::String& name, double fallback, double lowest, double highest) const;
    /** Returns all values that were given for an option. */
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
/** Writes 32-bit floating-point samples. An existing file is replaced only when the new one is complete. */
void writeWav (const juce::File&, const Sound&);

/** Returns a JSON object. Numbers that are not finite become null. */
juce::var object (std::initializer_list<std::pair<const char*, juce::var>> properties);

// One function for each subcommand, in a file of its own. Main.cpp prints the JSON that they return.
juce::var runModel (const Arguments&);
juce::var runChain (const Arguments&);
juce::var runCab (const Arguments&);
juce::var runTuner (const Arguments&);
juce::var runWindow (const Arguments&);

} // namespace wrenamp::probe
