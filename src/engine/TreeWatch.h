#pragma once

#include <juce_data_structures/juce_data_structures.h>

#include <atomic>

namespace wrenamp
{

/** Sets a flag on every change of a tree. */
class TreeWatch final : private juce::ValueTree::Listener
{
public:
    /** The ValueTree object must outlive the watch and stay where it is. It may be assigned another tree. */
    explicit TreeWatch (juce::ValueTree& treeToWatch) : tree (treeToWatch) { tree.addListener (this); }
    ~TreeWatch() override { tree.removeListener (this); }

    std::atomic<bool> changed { true };

private:
    void valueTreePropertyChanged (juce::ValueTree&, const juce::Identifier&) override { changed = true; }
    void valueTreeChildAdded (juce::ValueTree&, juce::ValueTree&) override { changed = true; }
    void valueTreeChildRemoved (juce::ValueTree&, juce::ValueTree&, int) override { changed = true; }
    void valueTreeChildOrderChanged (juce::ValueTree&, int, int) override { changed = true; }
    void valueTreeRedirected (juce::ValueTree&) override { changed = true; }

    juce::ValueTree& tree;
};

} // namespace wrenamp
