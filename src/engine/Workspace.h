#pragma once

#include <juce_data_structures/juce_data_structures.h>

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

namespace wrenamp
{

/** The live state, the snapshots for comparison, and an undo history for each snapshot. A state is a whole ValueTree,
    which the workspace compares but never interprets. Message thread only. */
class Workspace
{
public:
    static constexpr int slotCount = 4;
    static constexpr int historyLimit = 64;
    /** A change outside a gesture becomes an undo step when the state has not changed again for this many polls. */
    static constexpr int settleTicks = 12;

    enum class Change
    {
        edit,
        snapshotSwitch,
        undo,
        redo,
        store,
        load,
        gesture
    };

    struct HistoryEntry
    {
        juce::ValueTree tree; // the state before the step
        juce::String label;
        Change kind;
        int sound; // see getSound
    };

    struct Slot
    {
        std::vector<HistoryEntry> undo, redo; // newest last
        juce::ValueTree committed;            // what the next undo step returns to
        juce::ValueTree pending;              // the state at the last poll
        int pendingTicks = 0;
        int sound = 0;
    };

    /** `liveProvider` returns a copy of the live state. `liveApplier` replaces the live state by a copy of the given
        tree; `isEdit` is true when an edit of the same sound is undone or redone. */
    Workspace (std::function<juce::ValueTree()> liveProvider,
               std::function<void (const juce::ValueTree&, bool isEdit)> liveApplier);

    /** Returns whether the live state may have changed since the last call. Without this hook every poll copies it. */
    std::function<bool()> takeLiveChange;

    /** Called after a change. The callbacks must not call operations of the workspace, which ignores them until the
        callbacks have returned. */
    std::function<void (Change)> onEvent;
    std::function<void()> onChange;
    /** Called after a state with another number of snapshots was loaded, with that number and `slotCount`. */
    std::function<void (int, int)> onCountChanged;

    /** Call before and after an edit by the user, which then becomes one undo step. */
    void beginGesture (const juce::String& label = {});
    void endGesture();

    enum class Edit
    {
        change,
        repair // does not mark the state as modified and keeps the redo steps
    };

    /** Call before and after a change that the program makes by itself. It does not become an undo step, and undoing
        the next step does not revert it. */
    void beginEdit();
    void endEdit (Edit = Edit::change);

    /** Makes a change that is not an edit of its own, such as the name of a dial's position or the open view. It
        becomes part of the last edit, or of the one under way. */
    void amend (const std::function<void()>& change);

    /** Call 30 times a second. Detects edits outside a gesture. */
    void poll();

    void undo();
    void redo();
    void selectSnapshot (int index);
    void copySnapshot (int from, int to);
    /** Stores a state in a snapshot as one undo step. In the active snapshot it becomes the live state. */
    void applyTree (int index, const juce::ValueTree& state, const juce::String& label);

    /** Clears all snapshots and undo steps, but not the live state. */
    void reset();

    juce::ValueTree writeWorkspaceTree() const;
    /** Loads a tree from writeWorkspaceTree(), or a single state, and clears the undo steps. Returns false and changes
        nothing when the tree has no live state or the workspace is busy. */
    [[nodiscard]] bool load (const juce::ValueTree&);

    /** Marks the current state as saved. */
    void markSaved();
    bool isModified() const noexcept { return changeCount != loadedChangeCount; }

    /** True when every change so far belongs to an undo step, so that no edit is under way. */
    bool isSettled() const;

    /** Returns a number that identifies the current sound. Edits of the live state keep it. Each snapshot and each
        state that replaces the live one gets a new number. Undo restores the old one. */
    int getSound() const { return getHistory (active).sound; }

    int getActive() const noexcept { return active; }
    /** The element of the active snapshot is invalid: that snapshot is the live state. */
    const std::array<juce::ValueTree, slotCount>& getSnapshots() const noexcept { return snapshots; }
    const Slot& getHistory (int index) const { return histories.at (static_cast<std::size_t> (index)); }

private:
    /** Returns a copy of the live state, the same one until the state changes. The slots share it: never modify it. */
    juce::ValueTree copyLive() const;
    Slot& history() noexcept { return histories[static_cast<std::size_t> (active)]; }
    void commit (const juce::ValueTree& state);
    void commitLive();
    void commitChanges (const juce::ValueTree& live, Change, const juce::String& label = {});
    void commitIfChanged();
    void commitGesture();
    void closeGesture();
    void startHistories();
    static void pushHistory (Slot&, HistoryEntry);
    void step (std::vector<HistoryEntry> Slot::*from, std::vector<HistoryEntry> Slot::*to, Change);
    void store (int index, const juce::ValueTree& state, const juce::String& label);
    void countChange();
    void countChange (Change);

    std::function<juce::ValueTree()> liveProvider;
    std::function<void (const juce::ValueTree&, bool isEdit)> liveApplier;
    mutable juce::ValueTree lastCopy;

    std::array<juce::ValueTree, slotCount> snapshots;
    std::array<Slot, slotCount> histories;
    int active = 0;
    int lastSound = 0;

    int gestureDepth = 0;
    int editDepth = 0;
    juce::String gestureLabel;
    juce::ValueTree baselineLive; // the live state and the snapshots when the outermost edit began
    std::array<juce::ValueTree, slotCount> baselineSnapshots;

    bool busy = false;
    std::uint64_t changeCount = 0;
    std::uint64_t loadedChangeCount = 0;
};

} // namespace wrenamp
