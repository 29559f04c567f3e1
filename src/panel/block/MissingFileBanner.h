#pragma once

#include "kit/ShowingTimer.h"

#include <functional>
#include <vector>

namespace wrenamp
{

/** Returns the message for a project that needs a missing file. The kind is "device" or "cabinet". */
juce::String missingFileMessage (const juce::String& name, const juce::String& kind);

} // namespace wrenamp

namespace wrenamp::ui
{

/** A notice over a component whose file is missing. Mouse clicks pass through it. If possible, it covers no controls
    and lies in a component that is marked with `roomProperty`. */
class MissingFileBanner final : public juce::Component, private juce::ComponentListener, private juce::AsyncUpdater
{
public:
    /** Adds a notice to the host, which then owns it. `text` returns its text, or an empty string to hide it. */
    static void show (juce::Component& host, std::function<juce::String()> text);

    static constexpr auto roomProperty = "missingFileRoom";

    void paint (juce::Graphics&) override;

private:
    /** The layout that the current position was chosen for. */
    struct Surroundings
    {
        juce::Rectangle<int> host;
        std::vector<juce::Rectangle<int>> obstacles, rooms;

        bool operator== (const Surroundings&) const = default;
    };

    MissingFileBanner (juce::Component& host, std::function<juce::String()> text);

    void refresh();
    void updateBounds();

    void componentMovedOrResized (juce::Component&, bool, bool wasResized) override;
    void componentChildrenChanged (juce::Component&) override;
    void componentBeingDeleted (juce::Component&) override;
    void handleAsyncUpdate() override { updateBounds(); }

    juce::Component& host;
    const std::function<juce::String()> textSource;
    Surroundings surroundings;
    ShowingTimer timer { host, 4, [this] { refresh(); } };
};

/** Returns the best area for a notice that covers no obstacle, or an empty area if there is none. */
juce::Rectangle<int> findFreeSlot (juce::Rectangle<int> area, const std::vector<juce::Rectangle<int>>& obstacles);

} // namespace wrenamp::ui
