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

/** A ready-made copy of the whole state as bytes, so that a host may ask for it from any thread at any time. */
class StateBlock final
{
public:
    StateBlock (const Product&,
                juce::AudioProcessorValueTreeState&,
                const Workspace&,
                const UserIrStore&,
                const std::atomic<int>& inputChoice);

    /** Message thread. Without force it writes at most three times a second, and only what has changed. Nothing is
        written while a restore is pending. */
    void refresh (bool force);
    /** Whether it has changed since the last call. */
    bool takeNews() noexcept { return std::exchange (hasNews, false); }

    /** The text of the whole state, as sessions store it in their block. Message thread. */
    std::string writeText() { return writer.write (makeTree()).join(); }

    /** The state as sessions store it. Any thread. */
    void copyTo (juce::MemoryBlock& destination) const;
    /** The text in such a block; empty when it is none. */
    static std::string_view readText (const void* data, std::size_t size);
    /** The state in such a block; no tree when it holds none that the edition plays. */
    static juce::ValueTree readTree (const void* data, std::size_t size, const Product&);

    /** Any thread: what the host has set is what it gets back, also before it was applied. */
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
    juce::MemoryBlock received; // what a host has set, until the text has followed
    std::atomic<int> pendingRestores { 0 };

    bool hasNews = false;
    int ticksSinceWrite = 0;
    int writtenActive = -1;
    int writtenInput = -1;
    std::array<juce::ValueTree, Workspace::slotCount> writtenSnapshots; // compared by identity
};

} // namespace wrenamp
