#pragma once

#include "cabir/CabRender.h"
#include "dsp/CabResponse.h"
#include "engine/IrDecoding.h"
#include "platform/PoolWork.h"

#include <juce_core/juce_core.h>

#include <memory>
#include <optional>

namespace wrenamp
{

/** What the cabinet plays, for the interface. */
struct InstalledIr
{
    std::shared_ptr<const juce::MemoryBlock> bytes; // null for silence
    std::shared_ptr<const CabParts> parts;          // what each microphone adds, for a drawn cabinet of two
    juce::String label;
    bool fromState = false; // false: a preview that the state does not know
    int changes = 0;
};

/** Hands impulse responses to the cabinet's convolver and keeps account of them. Long ones take their time to prepare,
    which a pool does. Message thread, but for prepare(). */
class CabPlayer
{
public:
    /** The pool finishes its jobs before this goes. */
    CabPlayer (dsp::CabConvolver&, juce::ThreadPool&, bool isBass);

    /** While no block runs, after the convolver was prepared; any thread. */
    void prepare (const dsp::CabSettings&);

    void setSettings (const dsp::CabSettings&);

    /** Plays the response in a file's bytes. Nothing changes when they hold none. */
    void play (std::shared_ptr<const juce::MemoryBlock> bytes,
               std::shared_ptr<const CabParts> parts,
               const juce::String& label,
               bool fromState);
    void playSilence (const juce::String& label);

    /** Regularly: the convolver takes over what was prepared for it, as soon as it can. */
    void commit();

    const InstalledIr& getInstalled() const noexcept { return installed; }
    /** The convolver does not have the installed response yet. */
    bool isBusy() const noexcept { return work.isBusy(); }

private:
    /** What the response is to become. */
    struct Request
    {
        std::optional<DecodedIr> response; // nothing: it stays as it is
        dsp::CabSettings settings;
        bool queued = false; // the pool will look at it
    };

    void install (InstalledIr, DecodedIr);
    void queueWork();
    void fulfil();

    dsp::CabConvolver& convolver;
    juce::ThreadPool& pool;
    InstalledIr installed;

    juce::CriticalSection requestLock; // never held for long
    Request request;

    juce::CriticalSection responseLock; // the pool's work and prepare(), which may come from the device's thread
    dsp::CabResponse response;
    platform::PoolWork work;
};

} // namespace wrenamp
