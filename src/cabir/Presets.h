#pragma once

#include "cabir/State.h"

#include <juce_core/juce_core.h>

#include <optional>
#include <string_view>
#include <vector>

namespace wrenamp::device
{

struct Cabinets
{
    /** One design in a list. */
    struct Cabinet
    {
        juce::String name;
        cabir::State state;
        juce::String file;  // full path, for designs of the user
        juce::String style; // only in factoryEntries()
    };
};

} // namespace wrenamp::device

namespace cabir
{

/** A design that was read from a stored text. When that fails, `ok` is false and `state` is the default design. */
struct LoadedState
{
    State state;
    bool ok = false;
};

LoadedState stateFromToml (const juce::String& text);

namespace presets
{

using Designs = std::vector<wrenamp::device::Cabinets::Cabinet>;

/** The kinds of design library. Do not pass a Product::Kind, whose values differ. */
inline constexpr int bassKind = 1;
inline constexpr int guitarKind = 2;

/** Identifies a design library. */
struct Library
{
    int kind = 0;         // bassKind or guitarKind
    juce::String product; // code name; may be empty
};

/** Returns the library, which exists until the process ends. Thread-safe. */
const Library* userLibrary (int kind, const juce::String& product);

/** Returns the twelve numbered designs that the cabinet panel offers first. */
const Designs& factoryDesigns (const Library&);
/** Returns all factory designs of the library's kind, with their style. */
const Designs& factoryEntries (const Library&);

/** Returns the designs of the library's kind in a folder, sorted by name. Does not search subfolders. */
Designs scanFolder (const Library&, const juce::File& folder);
/** Returns the designs in the user's design folder, which is inside the documents folder. */
Designs userDesigns (const Library&);

/** Parses a design. Returns nothing when the text is invalid or its cabinet or microphones are not built in. */
std::optional<State> fromToml (std::string_view text);

} // namespace presets
} // namespace cabir
