#pragma once

#include "kit/ShowingTimer.h"
#include "panel/amp/PanelTags.h"
#include "panel/scope/DeviceScope.h"

#include <array>
#include <functional>
#include <memory>

namespace wrenamp
{

class AmpProcessor;
class EqSection;
class ScopeTheater;

/** The display in the amplifier panel. It shows one of eight views, with small buttons (tags) that fade in under the
    mouse, and can show the same view in full screen. */
class ScopeViews final : public juce::Component, private juce::ValueTree::Listener
{
public:
    /** The index of the last view, which follows those of DeviceScope. */
    static constexpr int equaliser = DeviceScope::numViews;

    /** Makes the equaliser's curve a child of this component. */
    ScopeViews (AmpProcessor&, EqSection&);
    ~ScopeViews() override;

    void setView (int newView);
    int getView() const noexcept { return view; }
    DeviceScope& getScope (int scopeView) { return *scopes.at (static_cast<std::size_t> (scopeView)); }
    void showNextView();
    void showMenu (juce::Point<int> onScreen);

    void setFace (const DeviceFace&);

    /** Returns whether the view fills the whole block. */
    bool isEnlarged() const { return expandTag.getToggleState(); }
    void setEnlarged (bool);

    /** Closes the full-screen view. Returns false if there is none. */
    bool closeTheater();

    /** Sets the FFT order of the processor's spectra to what the current view needs. */
    void requestFftOrder();

    /** Keeps the tags visible without the mouse, for the web export. */
    void keepTagsShown (bool);

    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;

    std::function<void()> onEnlarge; // the view was enlarged or reduced: lay the block out again
    std::function<void()> onReset;   // the equaliser was reset: reset the device's own controls

    tags::HalfTag halfTag;
    tags::ExpandTag expandTag;
    tags::PageTag pageTag;

private:
    juce::String nameOfView() const;
    bool deviceViewShowsAll() const;
    void showScopes (bool visible);
    void openTheater();
    void chooseMode (int eqMode);
    void fadeTags();
    void valueTreeRedirected (juce::ValueTree& state) override;
    void parentHierarchyChanged() override { mouse.watch (getParentComponent()); }

    /** Tracks whether the mouse is over the view. It listens to the whole block, because the block's shield gets the
        mouse events while the block is off. */
    class MouseTracker final : private juce::MouseListener
    {
    public:
        explicit MouseTracker (juce::Component& component) : area (component) {}
        ~MouseTracker() override { watch (nullptr); }

        void watch (juce::Component* newBlock);
        bool isOver() const;

    private:
        void mouseMove (const juce::MouseEvent& event) override { update (event); }
        void mouseEnter (const juce::MouseEvent& event) override { update (event); }
        void mouseExit (const juce::MouseEvent& event) override { update (event); }
        void update (const juce::MouseEvent&);

        juce::Component& area;
        juce::Component::SafePointer<juce::Component> block;
        bool over = false;
    };

    AmpProcessor& amp;
    EqSection& eq;
    std::array<std::unique_ptr<DeviceScope>, DeviceScope::numViews> scopes;
    std::unique_ptr<ScopeTheater> theater;
    int view = equaliser;
    float tagLevel = 0.0f; // opacity
    bool tagsStayVisible = false;
    MouseTracker mouse { *this };
    ShowingTimer timer;
};

} // namespace wrenamp
