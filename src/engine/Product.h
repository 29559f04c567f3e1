#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <memory>
#include <vector>

namespace wrenamp
{

class AmpProcessor;
enum class Stage;

/** What an edition adds to the processor beyond parameters. Called on the message thread. */
class EditionExtension
{
public:
    virtual ~EditionExtension() = default;
    /** Thirty times a second, before the processor does anything else. */
    virtual void tick() = 0;
    /** A saved state, a preset or a snapshot became the live state. */
    virtual void stateApplied() = 0;
};

/** One edition of the amplifier. They share the engine and the panels; this program runs the first of the product
   table. The processor keeps a reference to its edition for life. */
struct Product
{
    enum class Kind
    {
        guitar,
        bass
    };

    using ParameterLayout = juce::AudioProcessorValueTreeState::ParameterLayout;

    const char* codeName; // key of the product table, of the settings and of the device library
    juce::AudioProcessorEditor* (*createEditor) (AmpProcessor&) = nullptr; // none: it runs without a window
    void (*addParameters) (ParameterLayout&) = nullptr;
    std::unique_ptr<EditionExtension> (*createExtension) (AmpProcessor&) = nullptr;
    const char* legacyInputOffsetKey = nullptr; // older states kept an input offset in dB under this name
    bool tunerHasSwitch = false;                // otherwise the tuner listens whatever tuner_on says
    Kind kind = Kind::guitar;

    std::vector<Stage> extraStages {}; // those of the chain that only some editions have, as far as this one has them

    bool fullBandBlend = false; // the amplifier blend ignores its crossover frequency
    double lowestPitchHz = 40.0;
    bool litByGuitar = false; // what view_lit_by_guitar means while the settings do not say
    juce::String (*defaultCabDesign)() = nullptr;
    const char* version = nullptr; // none: updates are not checked

    bool isBass() const noexcept { return kind == Kind::bass; }
};

} // namespace wrenamp
