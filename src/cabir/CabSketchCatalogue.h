#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace wrenamp
{

/** A place on a cabinet's front: metres from its centre, x to the right, y upwards. */
struct CabPoint
{
    float x = 0.0f;
    float y = 0.0f;
};

/** One built-in cabinet: what a design may name as its box, and the front that the cabinet panel draws. */
struct CabSketchEntry
{
    std::string id;
    int family = 0; // 0 classic, 1 round, 2 plain, 3 neo, 4 light
    float width = 0.0f;
    float height = 0.0f;
    std::vector<CabPoint> speakerPlaces; // the microphones stand before the first one
    float speakerRadius = 0.0f;
    bool hasHorn = false;
    CabPoint horn;
    bool hasPort = false;
    CabPoint port;
    std::string mic;     // the cabinet's own microphone
    std::string speaker; // and speaker voicing
};

/** The built-in cabinets of bass or guitar, and the parts that their designs may name. */
struct CabSketchCatalogue
{
    std::vector<CabSketchEntry> entries {};
    std::vector<std::string> mics {};
    std::vector<std::string> micLabels {}; // in the order of mics, as are the other labels
    std::vector<std::string> closedBacks {};
    std::vector<std::string> openBacks {};
    std::vector<std::string> halfBacks {};
    std::vector<std::string> speakers {};
    std::vector<std::string> speakerLabels {};
    std::vector<std::string> rooms {};
    std::vector<std::string> roomLabels {};
    std::vector<std::vector<std::string>> groups {};
    float distanceScaleCm = 30.0f; // top of the logarithmic scale of microphone distances
    std::string title;
};

/** The bass catalogue. */
const CabSketchCatalogue& cabSketchCatalogue();

/** A cabinet's own back, in the codes of cabir::State::back: ported when no list of backs names it. */
int boxStyleOf (const CabSketchCatalogue&, std::string_view id);

} // namespace wrenamp

namespace cabir::presets
{

/** The guitar catalogue. */
const wrenamp::CabSketchCatalogue& builtinShapes();

bool containsName (const std::vector<wrenamp::CabSketchEntry>&, std::string_view id);

/** The catalogue that knows the cabinet, null when none does. Bass is asked first. */
const wrenamp::CabSketchCatalogue* catalogueOf (std::string_view id);

} // namespace cabir::presets
