#pragma once

#include "engine/StateTree.h"
#include "engine/TreeWatch.h"
#include "engine/Workspace.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <array>
#include <atomic>
#include <utility>

namespace wrenamp
{

/** Keeps a serialised copy of the whole state, so that a host can get it from any thread at any time. */
class StateBlock final
{
public:
    StateBlock (const Product&,
                juce::AudioProcessorValueTreeState&,
                const Workspace&,
                const UserIrStore&,
                const std::atomic<int>& inputChoice);

    /** Message thread only. Serialises the state again. Without `force` this happens at most three times a second, and
        only after a change. No-op while a restore is pending. */
    void refresh (bool force);
    /** Returns whether the state has changed since the last call. */
    bool takeChanged() noexcept { return std::exchange (hasChanged, false); }

    /** Message thread only. Returns the whole state as text. */
    std::string writeText() { return writer.write (makeTree()).join(); }

    /** Copies the state in the binary format of sessions. Thread-safe. */
    void copyTo (juce::MemoryBlock& destination) const;
    /** Returns the text in such a binary block, or an empty text when the data has another format. */
    static std::string_view readText (const void* data, std::size_t size);
    /** Returns the state in such a binary block, or an invalid tree when the edition cannot play it. */
    static juce::ValueTree readTree (const void* data, std::size_t size, const Product&);

    /** Call beginRestore() before and endRestore() after applying a state from the host. In between, copyTo() returns
        that state. Thread-safe. */
    void beginRestore (const void* data, std::size_t size);
    void endRestore() noexcept { --pendingRestores; }
    bool isRestorePending() const noexcept { return pendingRestores.load() > 0; }

private:
    juce::ValueTree makeTree() const;

    const Product& product;
    juce::AudioProcessorValueTreeState& parameters;
    const Workspace& workspace;
    const std::atomic<int>& inputChoice;
    StateWriter writer;
    TreeWatch live;

    juce::CriticalSection lock;
    StateText text;
    juce::MemoryBlock received; // data from the host, until `text` is up to date
    std::atomic<int> pendingRestores { 0 };

    bool hasChanged = false;
    int ticksSinceWrite = 0;
    int writtenActive = -1;
    int writtenInput = -1;
    std::array<juce::ValueTree, Workspace::slotCount> writtenSnapshots; // compared by identity
};

} // namespace wrenamp
