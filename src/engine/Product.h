#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <memory>
#include <vector>

namespace wrenamp
{

class AmpProcessor;
enum class Stage;

/** Code that an edition adds to the processor, besides its parameters. Called on the message thread. */
class EditionExtension
{
public:
    virtual ~EditionExtension() = default;
    /** Called 30 times a second, before the processor's own work. */
    virtual void tick() = 0;
    /** Called after a saved state, a preset or a snapshot has become the live state. */
    virtual void stateApplied() = 0;
};

/** One edition of the amplifier. All editions share the engine and the panels; this program runs the first one in the
    product table. Must outlive the processor, which keeps a reference. */
struct Product
{
    enum class Kind
    {
        guitar,
        bass
    };

    using ParameterLayout = juce::AudioProcessorValueTreeState::ParameterLayout;

    const char* codeName; // key of the product table, of the settings and of the device library
    juce::AudioProcessorEditor* (*createEditor) (AmpProcessor&) = nullptr; // null: no window
    void (*addParameters) (ParameterLayout&) = nullptr;
    std::unique_ptr<EditionExtension> (*createExtension) (AmpProcessor&) = nullptr;
    const char* legacyInputOffsetKey = nullptr; // older states kept an input offset in dB under this name
    bool tunerHasSwitch = false;                // false: the tuner always runs, whatever tuner_on says
    Kind kind = Kind::guitar;

    std::vector<Stage> extraStages {}; // this edition's stages among those marked Editions::some in chainStages

    bool fullBandBlend = false; // the amplifier blend ignores its crossover frequency
    double lowestPitchHz = 40.0;
    bool litByGuitar = false; // default of the setting view_lit_by_guitar
    juce::String (*defaultCabDesign)() = nullptr;
    const char* version = nullptr; // null: no update check

    bool isBass() const noexcept { return kind == Kind::bass; }
};

} // namespace wrenamp
