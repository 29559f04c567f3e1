#pragma once

#include "cabir/CabSketchCatalogue.h"
#include "cabir/Presets.h"

namespace wrenamp
{

/** The position of a design in one of the lists that designs are selected from. */
struct DesignPosition
{
    enum class List
    {
        none,
        typical,
        factory,
        user
    };

    List list = List::none;
    int index = -1;
    juce::String file; // identifies a user's design, whose index may change

    bool operator== (const DesignPosition&) const = default;
};

/** Finds a design in the lists. It can be in several of them: `pickedFrom`, the position at which the player has last
    selected a design, then takes precedence. */
DesignPosition matchDesign (const cabir::State& design,
                            const DesignPosition& pickedFrom,
                            const cabir::presets::Library& library,
                            const cabir::presets::Designs& userDesigns);

/** Describes a design without a name by its parts, such as "4x12 OPEN BRIGHT · SM57+U87". */
juce::String describeDesign (const cabir::State& design, const CabSketchCatalogue& catalogue);

} // namespace wrenamp
