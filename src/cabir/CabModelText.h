#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

/** Renders cabinets from a description of their box, speakers and microphones. */
namespace cabir::synth
{

using Keys = std::map<std::string, std::string, std::less<>>;

/** One named part of a cabinet-model text. Names may repeat. */
struct Section
{
    std::string name;
    Keys keys;
};

using Sections = std::vector<Section>;

/**
 * Reads a cabinet-model text and lays its options over the sections that they name, except those switched off. What
 * cannot be read is skipped.
 */
Sections parseTable (std::string_view text, const std::vector<std::string>& switchedOff = {});

/** Adds the upper keys, which replace those of the same name. */
void layOver (Keys&, const Keys& upper);

/** The keys of all sections of the name, over those that they inherit. */
Keys resolveInherit (const Sections&, std::string_view name, int depth = 0);

/** The built-in text that describes the cabinet; the bass one for a cabinet that nobody knows. */
const Sections& sectionsFor (std::string_view box);

} // namespace cabir::synth
