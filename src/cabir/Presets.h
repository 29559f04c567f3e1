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
        juce::String style; // for the full factory lists
    };
};

} // namespace wrenamp::device

namespace cabir
{

/** What a stored design text holds: the default design and not ok when it is none that this program knows. */
struct LoadedState
{
    State state;
    bool ok = false;
};

LoadedState stateFromToml (const juce::String& text);

namespace presets
{

using Designs = std::vector<wrenamp::device::Cabinets::Cabinet>;

/** The kinds of design library. An edition's kind is another number. */
inline constexpr int bassKind = 1;
inline constexpr int guitarKind = 2;

/** Says whose designs are meant. Libraries live until the process ends, so callers keep the pointer. */
struct Library
{
    int kind = 0;         // bassKind or guitarKind
    juce::String product; // code name; may be empty
};

const Library* userLibrary (int kind, const juce::String& product);

/** The twelve designs that the cabinet panel offers first, numbered. */
const Designs& factoryDesigns (const Library&);
/** Every design of the kind that ships with the program, with its style. */
const Designs& factoryEntries (const Library&);

/** The library's kind of designs among the files directly in the folder, by name. */
Designs scanFolder (const Library&, const juce::File& folder);
/** Those in the user's design folder below the documents. */
Designs userDesigns (const Library&);

/** A design whose cabinet and microphones are built in. */
std::optional<State> fromToml (std::string_view text);

} // namespace presets
} // namespace cabir
