#pragma once

#include "cabir/CabRender.h"
#include "dsp/CabResponse.h"

#include <juce_core/juce_core.h>

#include <memory>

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

/** Hands impulse responses to the cabinet's convolver and keeps account of them. Message thread, but for prepare(). */
class CabPlayer
{
public:
    CabPlayer (dsp::CabConvolver&, bool isBass);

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

private:
    void load (std::vector<float> samples, double sampleRate, InstalledIr);

    dsp::CabConvolver& convolver;
    juce::CriticalSection lock; // prepare() may come from the device's thread
    dsp::CabResponse response;
    InstalledIr installed;
};

} // namespace wrenamp
