#pragma once

#include <juce_data_structures/juce_data_structures.h>

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

namespace wrenamp
{

/** The live state, the compare snapshots beside it, and a history of undo steps for each of them. States are whole
    trees; the workspace compares them and never looks inside. Message thread only. */
class Workspace
{
public:
    static constexpr int slotCount = 4;
    static constexpr int historyLimit = 64;
    /** A change that no gesture brackets becomes an undo step once it has stood still for this many polls. */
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
        juce::ValueTree pending;              // what the last poll saw
        int pendingTicks = 0;
        int sound = 0;
    };

    /** The provider returns a copy of the live state; the applier makes a copy of a tree the live state. It hears
        whether an edit of the same sound is only undone or redone. */
    Workspace (std::function<juce::ValueTree()> liveProvider,
               std::function<void (const juce::ValueTree&, bool isEdit)> liveApplier);

    /** True when the live state may have changed since the last call. Without this hook it is copied each time. */
    std::function<bool()> takeLiveChange;

    /** Called after the change they tell of; an operation that they start is ignored. */
    std::function<void (Change)> onEvent;
    std::function<void()> onChange;
    /** A state with another number of snapshots was loaded: that number, then ours. */
    std::function<void (int, int)> onCountChanged;

    /** Around one edit by the user, which becomes one undo step. */
    void beginGesture (const juce::String& label = {});
    void endGesture();

    enum class Edit
    {
        change,
        repair // what was saved still counts as saved, and what was undone can still be redone
    };

    /** Around changes that the program makes by itself: they join the state that the next undo step returns to. */
    void beginEdit();
    void endEdit (Edit = Edit::change);

    /** For what is no edit of its own: a name for what was turned, the view that is open. It joins the last edit, or
        the one that is under way. */
    void amend (const std::function<void()>& change);

    /** Thirty times a second: finds edits that nobody bracketed. */
    void poll();

    void undo();
    void redo();
    void selectSnapshot (int index);
    void copySnapshot (int from, int to);
    /** Stores a state as one undo step; for the active snapshot it becomes the live state. */
    void applyTree (int index, const juce::ValueTree& state, const juce::String& label);

    /** Forgets all snapshots and steps; the live state stays. */
    void reset();

    juce::ValueTree writeWorkspaceTree() const;
    /** Takes a tree that writeWorkspaceTree made, or a live state alone, and starts with empty histories. False: it
        holds no live state, or the workspace is busy, and nothing has changed. */
    [[nodiscard]] bool load (const juce::ValueTree&);

    /** The state as it is now counts as saved. */
    void markSaved();
    bool isModified() const noexcept { return changeCount != loadedChangeCount; }

    /** Every change so far is part of a step: nobody is in the middle of an edit. */
    bool isSettled() const;

    /** Tells whole sounds apart: it stays the same while the live state is edited, is another one in each snapshot and
        whenever another state takes the place of the live one, and undo brings it back. */
    int getSound() const { return getHistory (active).sound; }

    /** One of the operations above is running. */
    bool isBusy() const noexcept { return busy; }

    int getActive() const noexcept { return active; }
    /** The active snapshot's place is empty: it is the live state. */
    const std::array<juce::ValueTree, slotCount>& getSnapshots() const noexcept { return snapshots; }
    const Slot& getHistory (int index) const { return histories.at (static_cast<std::size_t> (index)); }

private:
    /** The last copy for as long as nothing changes. The slots share it, so nobody writes into it. */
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
    juce::ValueTree baselineLive; // as they were when the outermost edit began
    std::array<juce::ValueTree, slotCount> baselineSnapshots;

    bool busy = false;
    std::uint64_t changeCount = 0;
    std::uint64_t loadedChangeCount = 0;
};

} // namespace wrenamp
