#pragma once

#include <juce_core/juce_core.h>

#include <vector>

/** The software that a build is made of, as a table and as text for a report. */
namespace mossgate::appkit
{

struct BuildComponent
{
    juce::String name;
    juce::String describe;   // "v1.4.0-12-g3fa9c1e-dirty (local)", or only the version
    juce::String repository; // owner/name at the code-hosting service, or empty
    juce::String commit;     // in place of the described one
    juce::String note;       // in place of the described state
};

/** Five columns, and where two of them lead. */
struct BuildRow
{
    juce::String name, version, state, commit, date;
    juce::URL versionPage, commitPage;
};

BuildRow parseBuildStamp (const juce::String& describe);

/** A UTC time written as YYYYMMDDhhmmss, in the user's own time zone; what is no time stays a number. */
juce::String buildTimeText (juce::int64 utcTime);

std::vector<BuildRow> buildRows (const std::vector<BuildComponent>&);

/** Aligned columns, one row a line. */
juce::StringArray buildStampLines (const std::vector<BuildRow>&);

} // namespace mossgate::appkit
