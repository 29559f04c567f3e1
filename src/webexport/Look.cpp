#include "kit/Drawing.h"
#include "tables/Palette.h"
#include "webexport/Sections.h"

namespace wrenamp
{
namespace
{

// Numbers are floats, as in the program, so that the page gets exactly the same values.

using juce::Colour;

juce::var colour (Colour value)
{
    return hexColour (value);
}

juce::var colour (Colour value, float alpha)
{
    return hexColour (value.withAlpha (alpha));
}

const Colour black = juce::Colours::black, white = juce::Colours::white;

JsonObject themeLook()
{
    juce::Array<juce::var> bands;
    for (const auto& band : theme::eqNode)
        bands.add (colour (band));

    return { { "orange", colour (theme::orange) },
             { "violet", colour (theme::violet) },
             { "lilac", colour (theme::lilac) },
             { "tx", colour (theme::tx) },
             { "txDim", colour (theme::txDim) },
             { "txFaint", colour (theme::txFaint) },
             { "panel", colour (theme::panel) },
             { "panel2", colour (theme::panel2) },
             { "bezel", colour (theme::bezel) },
             { "ground", colour (theme::ground) },
             { "hair", colour (theme::hair) },
             { "hair2", colour (theme::hair2) },
             { "capTop", colour (theme::capTop) },
             { "capBottom", colour (theme::capBottom) },
             { "spectrum", colour (theme::spectrum) },
             { "eqNode", bands },
             { "offAlpha", 0.33f } };
}

JsonObject knobLook()
{
    static const auto ramp = []
    {
        juce::Array<juce::var> colours;
        for (int i = 0; i <= 8; ++i)
            colours.add (colour (levelGradient (static_cast<float> (i) * 0.125f)));
        return colours;
    }();

    return { { "startAngle", juce::MathConstants<float>::pi * 1.25f },
             { "endAngle", juce::MathConstants<float>::pi * 2.75f },
             { "ring", 0.42f },
             { "ringStroke", 0.055f },
             { "track", colour (theme::hair2) },
             { "notchOffset", 0.045f },
             { "notchLength", 0.05f },
             { "notchWidth", 0.018f },
             { "notchLitAlpha", 0.75f },
             { "body", 0.33f },
             { "bodyTop", colour (theme::knobTop) },
             { "bodyBottom", colour (theme::knobBottom) },
             { "bodyRim", colour (theme::hair2) },
             { "pointerFrom", 0.55f },
             { "pointerTo", 0.94f },
             { "pointerWidth", 0.035f },
             { "pointerBrighter", 0.3f },
             { "valuePx", 0.19f },
             { "valueTracking", 0.01f },
             { "value", colour (theme::knobValue) },
             { "labelColour", colour (theme::txDim) },
             { "labelTracking", 0.15f },
             { "heatRamp", ramp },
             { "heatPieces", 72 } };
}

JsonObject curveLook()
{
    const auto stroke = [] (float width, const juce::var& drawnIn) {
        return JsonObject { { "width", width }, { "colour", drawnIn } };
    };

    return { { "well", colour (theme::bezel) },
             { "radius", 9.0f },
             { "rim", colour (theme::hair2) },
             { "gridMajor", colour (theme::violet, 0.2f) },
             { "gridMinor", colour (theme::violet, 0.07f) },
             { "labels", colour (theme::txFaint) },
             { "labelPx", 12.0f },
             { "fill", colour (theme::violet, 0.4f) },
             { "curve",
               juce::Array<juce::var> { stroke (5.0f, colour (theme::orange, 0.12f)),
                                        stroke (2.5f, colour (theme::orange, 0.22f)),
                                        stroke (1.5f, colour (theme::orange)) } },
             { "markerRadius", 3.0f },
             { "markerHalo", 1.2f } };
}

JsonObject columnLook()
{
    const auto stop = [] (float at, const juce::var& reached) {
        return JsonObject { { "at", at }, { "colour", reached } };
    };

    return { { "well", colour (theme::bezel) },
             { "radius", 5.0f },
             { "fill", "meterrail::paintFill, heat: the thermometer from the floor to 0 dBFS" },
             { "fillStops",
               juce::Array<juce::var> { stop (0.0f, colour (theme::heatFloor, 0.55f)),
                                        stop (0.4f, colour (theme::violet, 0.6f)),
                                        stop (0.52f, colour (theme::heatGreen, 0.75f)),
                                        stop (0.7f, colour (theme::heatGreen, 0.78f)),
                                        stop (0.8f, colour (theme::heatYellow, 0.85f)),
                                        stop (0.88f, colour (theme::orange)),
                                        stop (1.0f, colour (theme::heatRed)) } },
             { "grip", colour (theme::orange) },
             { "gripAlphaAtRest", 0.3f },
             { "gripSeat", colour (black, 0.45f) },
             { "gripPx", 11.0f },
             { "clipCap", colour (theme::clip) },
             { "clipCapIdle", colour (white, 0.06f) },
             { "clipCapH", 3.0f },
             { "ticksPerSecond", 30 },
             { "releaseDbPerTick", 1.4f },
             { "holdTicks", 60 },
             { "holdReleaseDbPerTick", 0.8f },
             { "floorDb", -80.0f } };
}

JsonObject shapeLook()
{
    return { { "dry", JsonObject { { "colour", colour (theme::lilac, 0.75f) }, { "width", 1.0f } } },
             { "wet", JsonObject { { "colour", colour (theme::orange) }, { "width", 1.6f } } },
             { "samples", 600 },
             { "fill", 0.92f },
             { "peakFloor", 0.02f } };
}

JsonObject tunerLook()
{
    return { { "panel", colour (theme::panel) },
             { "radius", 9.0f },
             { "note", colour (theme::tx) },
             { "inTune", colour (theme::inTune) },
             { "quiet", colour (theme::txDim) },
             { "idle", colour (theme::txFaint) },
             { "tick", colour (theme::orange, 0.5f) },
             { "majorTick", colour (theme::orange, 0.9f) },
             { "centreTick", colour (theme::lilac) },
             { "needleWarmsToOrangeByCents", 25.0f },
             { "notePx", 24.0f },
             { "smallPx", 13.0f } };
}

} // namespace

JsonObject lookOf()
{
    return { { "theme", themeLook() },
             { "fonts",
               JsonObject {
                   { "face", makeUiFont (10.0f).getTypefaceName() },
                   { "tracking", "each glyph advanced by trackingEm x the font's height (theme::drawTracked)" } } },
             { "knob", knobLook() },
             { "eqCurve", curveLook() },
             { "column", columnLook() },
             { "shape", shapeLook() },
             { "tuner", tunerLook() } };
}

} // namespace wrenamp
