#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace wrenamp
{

/** A point on a cabinet's front: metres from its centre, x to the right, y upwards. */
struct CabPoint
{
    float x = 0.0f;
    float y = 0.0f;
};

/** A built-in cabinet: its id, which designs store as State::box, and the layout of its front for the cabinet panel. */
struct CabSketchEntry
{
    std::string id;
    int family = 0; // 0 classic, 1 round, 2 plain, 3 neo, 4 light
    float width = 0.0f;
    float height = 0.0f;
    std::vector<CabPoint> speakerPlaces; // microphone positions are relative to the first speaker
    float speakerRadius = 0.0f;
    bool hasHorn = false;
    CabPoint horn;
    bool hasPort = false;
    CabPoint port;
    std::string mic;     // default microphone
    std::string speaker; // default speaker voicing
};

/** The built-in cabinets for bass or guitar, with the microphones, speakers and rooms that a design can choose. */
struct CabSketchCatalogue
{
    std::vector<CabSketchEntry> entries {};
    std::vector<std::string> mics {};
    std::vector<std::string> micLabels {}; // in the order of `mics`; the other labels likewise
    std::vector<std::string> closedBacks {};
    std::vector<std::string> openBacks {};
    std::vector<std::string> halfBacks {};
    std::vector<std::string> speakers {};
    std::vector<std::string> speakerLabels {};
    std::vector<std::string> rooms {};
    std::vector<std::string> roomLabels {};
    std::vector<std::vector<std::string>> groups {};
    float distanceScaleCm = 30.0f; // upper end of the logarithmic scale for the microphone distance
    std::string title;
};

/** The bass catalogue. */
const CabSketchCatalogue& cabSketchCatalogue();

/** Returns the cabinet's own back as a value of cabir::State::Back. A cabinet in none of the back lists is ported. */
int boxStyleOf (const CabSketchCatalogue&, std::string_view id);

} // namespace wrenamp

namespace cabir::presets
{

/** The guitar catalogue. */
const wrenamp::CabSketchCatalogue& builtinShapes();

bool containsName (const std::vector<wrenamp::CabSketchEntry>&, std::string_view id);

/** Returns the catalogue that contains the cabinet, or nullptr. */
const wrenamp::CabSketchCatalogue* catalogueOf (std::string_view id);

} // namespace cabir::presets
