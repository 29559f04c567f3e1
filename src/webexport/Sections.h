#pragma once

#include "webexport/Json.h"

/** The sections of the layout file. */
namespace wrenamp
{

class WebFaceplate;

/** The page offers the factory impulse responses in this range of factoryIrNames. */
inline constexpr int firstOfferedIr = 21, lastOfferedIr = 30;

/** Positions of all controls. Also fills the export's lists `liveControls` and `posterPatches`. */
juce::var placesOf (WebFaceplate&);

/** Reference pictures of knobs, level meters and the equaliser's curve at low, middle and high values. */
juce::var referencesOf (WebFaceplate&);

/** Writes a picture of the faceplate without its live controls. */
void shootCabin (WebFaceplate&);

/** Writes a picture of the whole faceplate for each channel of the amplifier, and sprites of the device selector and
    the channel keys. */
juce::var shootPosters (WebFaceplate&);

/** Names of the device and its channels. Void if the device is missing. */
juce::var deviceOf (const WebFaceplate&);

/** Initial settings and rules that the page needs to behave like the program. */
juce::var lineupOf (const WebFaceplate&);

/** Colours and sizes of everything that the page draws itself. */
JsonObject lookOf();

/** Returns the name of a tone type: "clean", "edge", "crunch", "high-gain" or "modern". */
juce::String toneTypeText (int toneType);

} // namespace wrenamp
