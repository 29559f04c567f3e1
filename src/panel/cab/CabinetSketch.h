#pragma once

#include "cabir/CabSketchCatalogue.h"
#include "cabir/State.h"
#include "kit/StillPicture.h"
#include "panel/cab/MicGlyphs.h"
#include "panel/cab/SketchGraphics.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** A cabinet design as a small drawing: the cabinet's front with its microphones. */
class CabinetSketch final : public juce::Component
{
public:
    explicit CabinetSketch (const CabSketchCatalogue&);

    /** Null for a response that no design made. */
    void setDesign (const cabir::State*);

    /** The room that the compact drawing leaves on its left. */
    int freeWidth() const;

    void paint (juce::Graphics&) override;

    bool compact = false; // otherwise the first speaker is shown beside the front, with the microphones over it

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
    juce::SharedResourcePointer<cabir::MicGlyphs> glyphs; // so that they stay read between two paints
};

/** Where the catalogue has the cabinet, or -1. */
int cabinetIndexOf (const CabSketchCatalogue&, std::string_view id);

/** The width and height that any of the cabinets needs. */
CabPoint maxCabinetSize (const CabSketchCatalogue&);

/** A microphone's distance in metres on the catalogue's logarithmic scale: 0 at 1 cm, 1 at its end. */
float micDistanceNorm (const CabSketchCatalogue&, double distance);

/** The front of a cabinet over the whole box, with a dot for each microphone that is on. */
void drawCabinetFront (cabir::ui::Graphics&,
                       const cabir::ui::Look&,
                       const CabSketchEntry&,
                       int ownBack,
                       const cabir::State& design,
                       cabir::ui::Area box,
                       float dotDiameter);

} // namespace wrenamp
