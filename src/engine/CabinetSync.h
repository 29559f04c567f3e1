#pragma once

#include "cabir/CabRender.h"
#include "cabir/UserIrStore.h"
#include "engine/CabPlayer.h"
#include "engine/CabSection.h"
#include "engine/Product.h"
#include "engine/RenderTurns.h"
#include "engine/Workspace.h"
#include "platform/PoolWork.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace wrenamp
{

/** What the state says the cabinet is to play. */
struct CabIrChoice
{
    int factoryIndex = 0;
    const juce::MemoryBlock* userBytes = nullptr; // the user's own response; it wins
    juce::String userKey, name, from;             // of the user's own response
    juce::String missing;                         // the name of what cannot be had
    bool userIrMissing = false;                   // and that is the user's own response

    /** Two choices with one label sound the same. */
    juce::String label() const;
};

/** Keeps the cabinet in step with the state: finds the chosen response, renders drawn cabinets in the background.
    Message thread, but for prepare().
*/
class CabinetSync
{
public:
    CabinetSync (const Product&, juce::AudioProcessorValueTreeState&, Workspace&, CabSection&);
    ~CabinetSync();

    /** While no block runs, after the cabinet was prepared; any thread. */
    void prepare();

    /** Thirty times a second. */
    void applyParameters();

    /** A state has become the live one. */
    void afterStateReplaced();

    /** Looks again for a factory response that was not installed when the state asked for it. */
    void findMissingFactoryIr();

    /** Renders a design. A live one is a preview; another one becomes the state's response. */
    void requestCabSynth (const cabir::State& design, bool live);

    /** Makes a file the state's response. False when it holds none. */
    bool loadUserIrFile (const juce::File&);

    /** Gives a state the edition's default cabinet; its response follows when it has to be rendered first. */
    void applyDefaultCabinet (juce::ValueTree state);

    /** For bass editions: a state without a response takes the first one of the user's library. */
    void applyCabIrFromState (juce::ValueTree state);

    CabIrChoice readCabIrChoice() const;
    const InstalledIr& getInstalledIr() const noexcept { return player.getInstalled(); }
    bool isRendering() const { return isChoosing() || renders.isBusy() || player.isBusy(); }
    /** The state does not hold the chosen cabinet yet. */
    bool isChoosing() const { return choices.isBusy(); }

    UserIrStore userIrs;

    /** Told after something other than a parameter has changed by itself. */
    std::function<void()> onStateChanged;

private:
    using Reply = std::function<void (const CabJobRefs&)>;

    float value (const char* id) const;
    dsp::CabSettings readSettings() const;
    void install (const CabIrChoice&);
    bool holdsBytes (const juce::ValueTree& state) const;
    bool namesDesign (const juce::String& text) const;

    void drawNamedCabinet();
    void storeCabIrResult (juce::ValueTree state, const cabir::State& design, const CabJobRefs&);
    void storeRepair (const cabir::State& design, const CabJobRefs&);
    void render (platform::PoolWork&,
                 std::function<bool()> stillWanted,
                 const cabir::State& design,
                 bool fast,
                 juce::String cacheKey,
                 Reply);

    const Product& product;
    juce::AudioProcessorValueTreeState& parameters;
    Workspace& workspace;
    CabSection& cab;

    CabPlayer player;
    juce::String loadedLabel;   // of the state's choice that was installed last
    juce::String lastStoredKey; // the drawn cabinet that was stored last, and its parts
    std::shared_ptr<const CabParts> storedParts;
    int lastCabIr = -1;
    bool keepUserIr = true; // the next change of cab_ir came with the state
    bool reinstall = true;
    mutable std::pair<juce::String, bool> lastDesignTest;

    RenderTurns turns;
    int restoreEpoch = 0;                // a render belongs to the state that was live when it was asked for
    cabir::synth::PairRenderer renderer; // the pool thread's
    platform::PoolWork choices, renders;
    platform::PatientPool pool;
};

} // namespace wrenamp
