#pragma once

#include "kit/ShowingTimer.h"

#include <functional>
#include <vector>

namespace wrenamp
{

/** What the player reads when a project needs a file that is not here. The kind is "device" or "cabinet". */
juce::String missingFileMessage (const juce::String& name, const juce::String& kind);

} // namespace wrenamp

namespace wrenamp::ui
{

/** A notice over the component that misses a file. It lets every click through and keeps off the controls around it,
    as far as there is room; a component with the property missingFileRoom offers it some. */
class MissingFileBanner final : public juce::Component, private juce::ComponentListener, private juce::AsyncUpdater
{
public:
    /** Gives the host a notice that lives as long as the host. It shows what the function returns, and hides while
        that is empty. */
    static void show (juce::Component& host, std::function<juce::String()> text);

    static constexpr auto roomProperty = "missingFileRoom";

    void paint (juce::Graphics&) override;

private:
    /** What it was placed by. */
    struct Surroundings
    {
        juce::Rectangle<int> host;
        std::vector<juce::Rectangle<int>> obstacles, rooms;

        bool operator== (const Surroundings&) const = default;
    };

    MissingFileBanner (juce::Component& host, std::function<juce::String()> text);

    void refresh();
    void place();

    void componentMovedOrResized (juce::Component&, bool, bool wasResized) override;
    void componentChildrenChanged (juce::Component&) override;
    void componentBeingDeleted (juce::Component&) override;
    void handleAsyncUpdate() override { place(); }

    juce::Component& host;
    const std::function<juce::String()> provider;
    Surroundings surroundings;
    ShowingTimer timer { host, 4, [this] { refresh(); } };
};

/** The best place for a notice within an area, clear of the obstacles; empty when nothing is free. */
juce::Rectangle<int> findFreeSlot (juce::Rectangle<int> area, const std::vector<juce::Rectangle<int>>& obstacles);

} // namespace wrenamp::ui
