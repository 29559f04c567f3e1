#pragma once

#include <juce_core/juce_core.h>

#include <vector>

/** The versions of the software in a build, as a table and as text for bug reports. */
namespace mossgate::appkit
{

struct BuildComponent
{
    juce::String name;
    juce::String describe;   // "v1.4.0-12-g3fa9c1e-dirty (local)", or only the version
    juce::String repository; // owner/name at the code-hosting service, or empty
    juce::String commit;     // replaces the commit from `describe`
    juce::String note;       // replaces the state from `describe`
};

/** A row of the table: five columns, and the links of two of them. */
struct BuildRow
{
    juce::String name, version, state, commit, date;
    juce::URL versionPage, commitPage;
};

BuildRow parseBuildStamp (const juce::String& describe);

/** Converts a UTC time, given as the number YYYYMMDDhhmmss, to local time. Returns an invalid time as it is. */
juce::String buildTimeText (juce::int64 utcTime);

std::vector<BuildRow> buildRows (const std::vector<BuildComponent>&);

/** Returns one line of text for each row, with aligned columns. */
juce::StringArray buildStampLines (const std::vector<BuildRow>&);

} // namespace mossgate::appkit
