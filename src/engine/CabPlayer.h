#pragma once

#include "dsp/CabResponse.h"
#include "engine/IrDecoding.h"
#include "platform/PoolWork.h"

#include <juce_core/juce_core.h>

#include <memory>
#include <optional>

namespace wrenamp
{

/** The impulse response that the cabinet plays. */
struct InstalledIr
{
    std::shared_ptr<const juce::MemoryBlock> bytes = nullptr; // of a WAV or AIFF file; null for silence
    bool fromState = false;                                   // false: a preview, which is not in the state
};

/** Loads impulse responses into the cabinet's convolver and keeps track of the one that plays. A thread pool prepares
    them, because long ones take time. Message thread only, except prepare(). */
class CabPlayer
{
public:
    /** The pool must finish its jobs before the CabPlayer is destroyed. */
    CabPlayer (dsp::CabConvolver&, juce::ThreadPool&, bool isBass);

    /** Call only while audio is stopped, after the convolver was prepared. Any thread. */
    void prepare (const dsp::CabSettings&);

    void setSettings (const dsp::CabSettings&);

    /** Installs an impulse response. No-op when its bytes cannot be decoded. */
    void install (InstalledIr);

    /** Call regularly: lets the convolver take over a pending response as soon as it can. */
    void commit();

    const InstalledIr& getInstalled() const noexcept { return installed; }
    /** True until the convolver has received the installed response. */
    bool isBusy() const noexcept { return work.isBusy(); }

private:
    /** The response and the settings that the pool has to apply next. */
    struct Request
    {
        std::optional<DecodedIr> response; // empty: keep the present one
        dsp::CabSettings settings;
        bool queued = false; // a pool job that will apply this request is waiting
    };

    void queueWork();
    void applyRequest();

    dsp::CabConvolver& convolver;
    juce::ThreadPool& pool;
    InstalledIr installed;

    juce::CriticalSection requestLock; // never held for long
    Request request;

    juce::CriticalSection responseLock; // for the pool job and prepare(), which may run on the sound device's thread
    dsp::CabResponse response;
    platform::PoolWork work;
};

} // namespace wrenamp
