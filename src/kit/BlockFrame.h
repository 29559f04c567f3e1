#pragma once

#include "kit/OnFirst.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace wrenamp
{

class VoicingSelector;

/** The base class of all blocks on the faceplate: a panel with a title in its outline and a power switch at the right.
    While the block is off, it is dimmed and its controls can't be clicked. Subclasses place and draw the contents. */
class BlockFrame : public juce::Component, public onfirst::Owner
{
public:
    enum class Kind
    {
        device,
        effect
    };

    BlockFrame (const juce::String& title, Kind kind);
    ~BlockFrame() override;

    /** Connects the power switch to a parameter, which then decides whether the block is on. */
    void attachPower (juce::RangedAudioParameter& power);

    /** Dims a control while the parameter is not above 0. */
    void dimWhenIdle (juce::Component& target, juce::RangedAudioParameter& activity);

    /** Keeps a child undimmed and clickable while the block is off. */
    void keepLit (juce::Component& child);

    /** Registers an opaque child. The panel is not painted behind it, except at its edges, which may be rounded. */
    void addPicture (juce::Component& picture) { pictures.emplace_back (&picture); }

    /** Right-clicks anywhere on the block, children included, go to the handler instead of opening the power menu. */
    void setOnRightClick (std::function<void()> handler);

    /** Returns whether right-clicks on children go to the handler of setOnRightClick(). */
    bool takesRightClicks() const noexcept { return rightClicksInstalled && onRightClick; }

    /** Call for a right-click on a view in the block. Opens the block's menu, or `menuOfView` if the block has none. */
    void openViewMenu (const std::function<void()>& menuOfView) const;

    void setPowered (bool on, bool notify);
    bool isPowered() const noexcept { return powered; }
    void showPowerMenu (juce::Point<int> screenPosition);

    juce::Rectangle<int> titleBounds() const;

    /** The free part of the header row, between the title and the power switch. */
    juce::Rectangle<int> titleArea() const;

    /** Puts a selector into the free part of the title row, beside the title or in the middle, and cuts the outline
        behind it. */
    void placeInTitle (VoicingSelector&, bool centred = false);

    juce::RangedAudioParameter* powerParameter() override { return powerParam; }
    /** Returns the area of the title, wherever the block draws it. */
    virtual juce::Rectangle<int> headerArea() { return showTitle ? titleBounds() : juce::Rectangle<int>(); }

    void mouseDown (const juce::MouseEvent&) override;
    void childrenChanged() override;
    void paint (juce::Graphics&) override;
    void resized() override;

    std::function<void (bool)> onPowerChange;
    std::function<void()> onRightClick;
    juce::Rectangle<int> headerNotch; // bounds of a widget in the title row, behind which the outline is cut
    std::optional<juce::Colour> accent;
    float titleFontHeight = 14.0f;
    float outlineAlpha = 1.0f;
    int switchWidth = 42;
    int headerHeight = 22;
    bool showTitle = true;
    bool hasPowerSwitch = true;
    bool shieldWhenOff = true;

protected:
    /** The height that layoutTopStrip needs above the body. */
    virtual int topStripHeight() { return 0; }
    virtual void layoutTopStrip (juce::Rectangle<int>) {}
    virtual void layoutBody (juce::Rectangle<int>) {}
    virtual void paintContent (juce::Graphics&) {}
    virtual void powerChanged (bool) {}

    /** Hides the outline behind a widget in the title row. */
    void cutOutline (juce::Graphics&, juce::Rectangle<int> widget) const;

private:
    /** Covers the block while it is off, and receives all clicks except those on children passed to keepLit(). */
    struct OffShield final : juce::Component
    {
        explicit OffShield (BlockFrame& owner) : block (owner) {}
        bool hitTest (int x, int y) override;
        void mouseDown (const juce::MouseEvent&) override;
        BlockFrame& block;
    };

    struct RightClicks final : juce::MouseListener
    {
        explicit RightClicks (BlockFrame& owner) : block (owner) {}
        void mouseDown (const juce::MouseEvent&) override;
        BlockFrame& block;
    };

    bool isLit (const juce::Component& child) const;
    void dimChildren();
    void raiseShield();
    void toggleFromUser();
    juce::Rectangle<int> switchBounds() const;
    juce::Colour accentColour() const;
    bool isHiddenBy (const juce::Component* picture) const;
    void paintPanel (juce::Graphics&) const;
    void fillPanel (juce::Graphics&, juce::Rectangle<float> panel) const;
    void paintSwitch (juce::Graphics&) const;

    const juce::String title;
    const Kind kind;
    bool powered = true;
    bool idle = false;
    bool reordering = false;
    bool rightClicksInstalled = false;
    std::vector<SafePointer<juce::Component>> litChildren;
    std::vector<SafePointer<juce::Component>> pictures;
    SafePointer<juce::Component> idleTarget;
    OffShield offShield { *this };
    RightClicks rightClicks { *this };
    juce::RangedAudioParameter* powerParam = nullptr;
    std::unique_ptr<juce::ParameterAttachment> powerAttachment;
    std::unique_ptr<juce::ParameterAttachment> idleAttachment;
};

} // namespace wrenamp
