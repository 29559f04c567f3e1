#pragma once

#include "cabir/CabRender.h"
#include "cabir/UserIrStore.h"
#include "engine/CabPlayer.h"
#include "engine/CabSection.h"
#include "engine/Product.h"
#include "engine/RenderRequests.h"
#include "engine/Workspace.h"
#include "platform/PoolWork.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace wrenamp
{

/** The impulse response that the state selects for the cabinet. */
struct CabIrChoice
{
    int factoryIndex = 0;
    const juce::MemoryBlock* userBytes = nullptr; // the user's own response; used instead of the factory one
    juce::String userKey, name, from;             // of the user's own response
    juce::String missing;                         // name of the selected response if it was not found
    bool userIrMissing = false;                   // `missing` is the user's own response

    /** Identifies the response. Choices with the same label sound the same. */
    juce::String label() const;
};

/** Keeps the cabinet up to date with the state: loads the selected impulse response and renders cabinet designs in the
    background. A preview plays in place of the state's choice until something is chosen or another state is loaded.
    Message thread only, except prepare(). */
class CabinetSync
{
public:
    CabinetSync (const Product&, juce::AudioProcessorValueTreeState&, Workspace&, CabSection&);
    ~CabinetSync();

    /** Call only while audio is stopped, after the cabinet was prepared. Any thread. */
    void prepare();

    /** Call 30 times a second. */
    void applyParameters();

    /** Call after another state has become the live one. */
    void afterStateReplaced();

    /** Looks again for a factory response that was not installed when the state asked for it. */
    void findMissingFactoryIr();

    /** Renders a design in the background. With `live` the result plays as a preview, otherwise it is stored in the
        state. */
    void requestCabSynth (const cabir::State& design, bool live);

    /** Loads an impulse response from a file into the state. Returns false when the file holds none. */
    bool loadUserIrFile (const juce::File&);

    /** Selects the edition's default cabinet in a state. Its response is added later if it has to be rendered first. */
    void applyDefaultCabinet (juce::ValueTree state);

    /** For bass editions: a state without a response takes the first one of the user's library. */
    void applyCabIrFromState (juce::ValueTree state);

    CabIrChoice readCabIrChoice() const;
    const InstalledIr& getInstalledIr() const noexcept { return player.getInstalled(); }
    bool isRendering() const { return renders.isBusy() || player.isBusy(); }
    /** True while a chosen design is still being rendered, and so is not in the state yet. */
    bool isChoosing() const { return pendingChoice && requests.isNewest (*pendingChoice); }
    /** Returns whether the player has chosen the state's cabinet. False if it came with the state. */
    bool isPlayersChoice() const { return wasChosenByPlayer || hasNewFactoryChoice(); }

    UserIrStore userIrs;

    /** Called after the cabinet has changed in the state without a change of a parameter. */
    std::function<void()> onStateChanged;

private:
    float value (const char* id) const;
    dsp::CabSettings readSettings() const;
    int readFactoryIndex() const;
    bool hasNewFactoryChoice() const { return lastCabIr && *lastCabIr != readFactoryIndex(); }
    void applyFactoryChoice();
    void install (const CabIrChoice&);

    void renderNamedCabinet();
    CabJobRefs render (const cabir::State& design, bool fast = false);
    void storeCabIrResult (juce::ValueTree state, const cabir::State& design, const CabJobRefs&);
    void storeRepair (const cabir::State& design, const CabJobRefs&);

    const Product& product;
    juce::AudioProcessorValueTreeState& parameters;
    Workspace& workspace;
    CabSection& cab;

    CabPlayer player;

    /** Label of the state's choice that was installed last. Reset it to install the same choice again: a preview may
        have replaced it. */
    std::optional<juce::String> installedChoice;

    /** `cab_ir` at the last tick: if it changes, the player has chosen a factory response. Reset it when a state is
        loaded, because the state's value is no choice by the player. */
    std::optional<int> lastCabIr;

    bool wasChosenByPlayer = false; // the player has chosen a cabinet since the state was loaded

    RenderRequests requests;
    std::optional<int> pendingChoice;    // the last request for a chosen design, until it has been rendered
    cabir::synth::PairRenderer renderer; // only for the pool thread
    platform::PoolWork renders;
    platform::SingleThreadPool pool; // its jobs use the members above, so it must be destroyed first
};

} // namespace wrenamp
