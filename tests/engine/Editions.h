#pragma once

#include "engine/ChainStages.h"
#include "engine/GuitarEdition.h"
#include "engine/ParameterIds.h"

/** Editions with the stages that the program's own one lacks. */
namespace wrenamp::editions
{

using Layout = Product::ParameterLayout;

inline void addSwitch (Layout& layout, const char* id)
{
    layout.add (std::make_unique<juce::AudioParameterBool> (juce::ParameterID (id, 1), id, false));
}

inline void addNumber (Layout& layout, const char* id, float most, float value)
{
    layout.add (std::make_unique<juce::AudioParameterFloat> (juce::ParameterID (id, 1), id, 0.0f, most, value));
}

inline void addOctave (Layout& layout)
{
    addNumber (layout, ids::octave, 1.0f, 0.0f);
    addNumber (layout, ids::octaveToneHz, 2000.0f, 120.0f);
}

inline Product bass()
{
    Product edition { "WrenBass" };
    edition.kind = Product::Kind::bass;
    edition.extraStages = { Stage::comp, Stage::octave, Stage::envelope, Stage::chorus };
    edition.addParameters = [] (Layout& layout)
    {
        addOctave (layout);
        addNumber (layout, ids::filter, 1.0f, 0.0f);
        addNumber (layout, ids::chorus, 1.0f, 0.0f);
        addNumber (layout, ids::cabMix, 100.0f, 100.0f);
        addSwitch (layout, ids::bassHpfOn);
        addNumber (layout, ids::bassHpfHz5, 100.0f, 60.0f);
        addSwitch (layout, ids::bassLpfOn);
        addNumber (layout, ids::bassLpfHzFingers, 10000.0f, 500.0f);
        addSwitch (layout, ids::reverbPresent);
    };
    return edition;
}

/** Every block has its parameters here, and can be left out. */
inline Product bassWithAllBlocks()
{
    auto edition = bass();
    edition.addParameters = [] (Layout& layout)
    {
        bass().addParameters (layout);
        guitarEdition().addParameters (layout); // the compressor's
        for (const auto* id : { ids::octaveOn,
                                ids::octavePresent,
                                ids::filterOn,
                                ids::filterPresent,
                                ids::filterKeepLows,
                                ids::chorusOn,
                                ids::chorusPresent,
                                ids::delayPresent })
            addSwitch (layout, id);
        addNumber (layout, ids::filterReleaseMs, 1000.0f, 200.0f);
        addNumber (layout, ids::chorusRateHz, 5.0f, 1.0f);
        addNumber (layout, ids::chorusCrossoverHz, 1000.0f, 200.0f);
    };
    return edition;
}

inline Product guitarWithAllPedals()
{
    auto edition = guitarEdition();
    edition.extraStages = { Stage::comp, Stage::octave, Stage::drive, Stage::phaser };
    edition.addParameters = [] (Layout& layout)
    {
        guitarEdition().addParameters (layout);
        addOctave (layout);
        addSwitch (layout, ids::phaserOn);
        addNumber (layout, ids::phaserMix, 100.0f, 100.0f);
        addSwitch (layout, ids::phaserPlace);
    };
    return edition;
}

} // namespace wrenamp::editions
