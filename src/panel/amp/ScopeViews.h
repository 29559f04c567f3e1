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

/** The picture of the amplifier: one of eight views, the tags that appear under the mouse to change it, and the same
    view over the whole screen. */
class ScopeViews final : public juce::Component, private juce::ValueTree::Listener
{
public:
    /** The last view, after those of the scopes. */
    static constexpr int equaliser = DeviceScope::numViews;

    /** Takes the equaliser's curve in. */
    ScopeViews (AmpProcessor&, EqSection&);
    ~ScopeViews() override;

    void setView (int newView);
    int getView() const noexcept { return view; }
    DeviceScope& getScope (int scopeView) { return *scopes.at (static_cast<std::size_t> (scopeView)); }
    void showNextView();
    void showMenu (juce::Point<int> onScreen);

    void setFace (const DeviceFace&);

    /** Whether the view takes the whole block. */
    bool isEnlarged() const { return expandTag.getToggleState(); }
    void setEnlarged (bool);

    /** Ends the view over the whole screen. False when there was none. */
    bool closeTheater();

    /** Asks the amplifier for the spectra that the view on show wants. */
    void requestOrder();

    /** The tags stay in sight without the mouse. */
    void keepTagsShown (bool);

    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;

    std::function<void()> onEnlarge; // or the opposite: the block lays itself out anew
    std::function<void()> onReset;   // of the device's own controls, after the equaliser's

    tags::HalfTag halfTag;
    tags::ExpandTag expandTag;
    tags::PageTag pageTag;

private:
    juce::String nameOfView() const;
    bool showsWholeFace() const;
    void showScopes (bool visible);
    void openTheater();
    void chooseMode (int eqMode);
    void fadeTags();
    void valueTreeRedirected (juce::ValueTree& state) override;
    void parentHierarchyChanged() override { pointer.watch (getParentComponent()); }

    /** Hears of the pointer from the block, whose shield has it while the block is off. */
    class Pointer final : private juce::MouseListener
    {
    public:
        explicit Pointer (juce::Component& component) : area (component) {}
        ~Pointer() override { watch (nullptr); }

        void watch (juce::Component* newBlock);
        bool isOver() const;

    private:
        void mouseMove (const juce::MouseEvent& event) override { follow (event); }
        void mouseEnter (const juce::MouseEvent& event) override { follow (event); }
        void mouseExit (const juce::MouseEvent& event) override { follow (event); }
        void follow (const juce::MouseEvent&);

        juce::Component& area;
        juce::Component::SafePointer<juce::Component> block;
        bool over = false;
    };

    AmpProcessor& amp;
    EqSection& eq;
    std::array<std::unique_ptr<DeviceScope>, DeviceScope::numViews> scopes;
    std::unique_ptr<ScopeTheater> theater;
    int view = equaliser;
    float tagLevel = 0.0f; // 0: out of sight
    bool tagsKept = false;
    Pointer pointer { *this };
    ShowingTimer timer;
};

} // namespace wrenamp
