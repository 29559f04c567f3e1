#pragma once

#include "webexport/Json.h"

/** The sections of the layout file. */
namespace wrenamp
{

class WebFaceplate;

/** The factory responses that the page offers. */
inline constexpr int firstShownIr = 21, lastShownIr = 30;

/** Where everything stands. Tells the export which controls are live and what is painted over the posters. */
juce::var placesOf (WebFaceplate&);

/** Knobs, level columns and the equaliser's curve at the ends of their ranges and between. */
juce::var referencesOf (WebFaceplate&);

/** The faceplate without its live controls. */
void shootCabin (WebFaceplate&);

/** A picture of the whole faceplate for every channel of the amplifier, with its selector and keys. */
juce::var shootPosters (WebFaceplate&);

juce::var deviceOf (const WebFaceplate&);

/** What the page has to know to behave like the program. */
juce::var lineupOf (const WebFaceplate&);

/** Colours and measures of what the page draws by itself. */
JsonObject lookOf();

/** "clean" to "modern" */
juce::String toneTypeText (int toneType);

} // namespace wrenamp
