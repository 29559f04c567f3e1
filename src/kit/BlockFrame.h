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

/** The base of every block on the faceplate: a panel with its title set into the outline and a power switch at
    the right. While the block is off it is dimmed and shielded. Subclasses place and draw what is inside. */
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

    /** From now on the parameter alone decides whether the block is on. */
    void attachPower (juce::RangedAudioParameter& power);

    /** Dims a control while the parameter is not above 0. */
    void dimWhenIdle (juce::Component& target, juce::RangedAudioParameter& activity);

    /** This child stays bright and within reach while the block is off. */
    void keepLit (juce::Component& child);

    /** The panel is not painted behind this picture while it hides all but what lies in its round corners. */
    void addPicture (juce::Component& picture) { pictures.emplace_back (&picture); }

    /** Right-clicks anywhere on the block, children included, go to the handler instead of opening the power menu. */
    void setOnRightClick (std::function<void()> handler);

    /** Whether a right-click on a child belongs to the block. */
    bool takesRightClicks() const noexcept { return rightClicksInstalled && onRightClick; }

    /** A right-click on a picture opens the block's own menu; this one only where the block has none. */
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
    virtual juce::Rectangle<int> headerArea() { return showTitle ? titleBounds() : juce::Rectangle<int>(); }

    void mouseDown (const juce::MouseEvent&) override;
    void childrenChanged() override;
    void paint (juce::Graphics&) override;
    void resized() override;

    std::function<void (bool)> onPowerChange;
    std::function<void()> onRightClick;
    juce::Rectangle<int> headerNotch; // the outline is cut behind this header widget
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

    /** Makes room in the outline for something that stands in the title row. */
    void cutOutline (juce::Graphics&, juce::Rectangle<int> widget) const;

private:
    /** Lies over the block while it is off, and lets through only what stays lit. */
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
    std::vector<SafePointer<juce::Component>> liveWhenOff;
    std::vector<SafePointer<juce::Component>> pictures;
    SafePointer<juce::Component> idleTarget;
    OffShield offShield { *this };
    RightClicks rightClicks { *this };
    juce::RangedAudioParameter* powerParam = nullptr;
    std::unique_ptr<juce::ParameterAttachment> powerAttachment;
    std::unique_ptr<juce::ParameterAttachment> idleAttachment;
};

} // namespace wrenamp
