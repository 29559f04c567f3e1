#pragma once

#include "cabir/CabSketchCatalogue.h"
#include "cabir/State.h"
#include "kit/StillPicture.h"
#include "panel/cab/MicGlyphs.h"
#include "panel/cab/SketchGraphics.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** A small drawing of a cabinet design: the cabinet's front with its microphones. */
class CabinetSketch final : public juce::Component
{
public:
    explicit CabinetSketch (const CabSketchCatalogue&);

    /** Pass nullptr for a response that was not made from a design: nothing is drawn. */
    void setDesign (const cabir::State*);

    /** Returns the width that the compact drawing leaves free on its left. */
    int freeWidth() const;

    void paint (juce::Graphics&) override;

    bool compact = false; // only the front; otherwise also the first speaker, enlarged, with the microphones

private:
    struct Sketch
    {
        const CabSketchCatalogue* catalogue;
        const CabSketchEntry* cabinet;
        cabir::State design;
        bool compact;

        bool operator== (const Sketch&) const = default;
    };

    static void paintSketch (juce::Graphics&, juce::Rectangle<float> area, const Sketch&);

    const CabSketchCatalogue& catalogue;
    const CabSketchEntry* cabinet = nullptr; // in the catalogue
    cabir::State design;
    StillPicture<Sketch> picture;
    juce::SharedResourcePointer<cabir::MicGlyphs> glyphs; // keeps the shared glyphs loaded between paints
};

/** Returns the index of a cabinet in the catalogue, or -1. */
int cabinetIndexOf (const CabSketchCatalogue&, std::string_view id);

/** Returns the largest width and the largest height of all cabinets, in metres. */
CabPoint maxCabinetSize (const CabSketchCatalogue&);

/** Maps a microphone's distance in metres to a logarithmic scale: 0 at 1 cm, 1 at the catalogue's largest distance. */
float micDistanceNorm (const CabSketchCatalogue&, double distance);

/** Draws the front of a cabinet into a box of the same proportions, with a dot for each microphone that is on.
    `ownBack` is the cabinet's default back, from boxStyleOf(). */
void drawCabinetFront (cabir::ui::Graphics&,
                       const cabir::ui::Look&,
                       const CabSketchEntry&,
                       int ownBack,
                       const cabir::State& design,
                       cabir::ui::Area box,
                       float dotDiameter);

} // namespace wrenamp
