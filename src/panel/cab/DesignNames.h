#pragma once

#include "cabir/CabSketchCatalogue.h"
#include "cabir/Presets.h"

namespace wrenamp
{

/** A place in one of the lists that designs are picked from. */
struct DesignPlace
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
    juce::String file; // of a user's design, whose place in the list may change

    bool operator== (const DesignPlace&) const = default;
};

/** Where a design is listed. Several lists may hold the same one: the place that it was picked from goes first. */
DesignPlace matchDesign (const cabir::State& design,
                         const DesignPlace& pickedFrom,
                         const cabir::presets::Library& library,
                         const cabir::presets::Designs& users);

/** What a design without a name is made of, such as "4x12 OPEN BRIGHT · SM57+U87". */
juce::String describeDesign (const cabir::State& design, const CabSketchCatalogue& catalogue);

} // namespace wrenamp
