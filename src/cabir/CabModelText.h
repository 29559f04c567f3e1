#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

/** Renders the impulse responses of cabinets from a description of their box, speakers and microphones. */
namespace cabir::synth
{

using Keys = std::map<std::string, std::string, std::less<>>;

/** A section of a cabinet-model text: the name in brackets and the keys below it. Several sections can share a name. */
struct Section
{
    std::string name;
    Keys keys;
};

using Sections = std::vector<Section>;

/** Parses a cabinet-model text. The keys of a section "[option NAME: TARGET]" are merged into the section TARGET,
    unless `switchedOff` contains NAME. Invalid lines are skipped. */
Sections parseTable (std::string_view text, const std::vector<std::string>& switchedOff = {});

/** Copies all entries of `overrides` into the keys. They replace entries with the same key. */
void mergeKeys (Keys&, const Keys& overrides);

/** Returns the merged keys of all sections with this name. They replace the keys that the sections inherit. */
Keys resolveInherit (const Sections&, std::string_view name, int depth = 0);

/** Returns the built-in model text that defines the cabinet. Unknown cabinets get the text of the bass cabinets. */
const Sections& sectionsFor (std::string_view box);

} // namespace cabir::synth
