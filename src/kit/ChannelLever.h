#pragma once

#include "kit/DetentLever.h"

#include <vector>

namespace wrenamp
{

/** A lever that requests a channel of a device. Unless the owner confirms the channel, the handle springs back. */
class ChannelLever final : public face::DetentLever, public juce::SettableTooltipClient
{
public:
    explicit ChannelLever (int numChannels);

    void setLabels (const juce::StringArray& newLabels);
    const juce::StringArray& getLabels() const noexcept { return labels; }

    /** Returns the width for the widest label. */
    int preferredWidth() const;

    /** Call when a channel was applied, from within onSelect or at any other time. -1 stands for none. */
    void confirm (int channel);

    /** Returns the clickable area of each channel's label. */
    const std::vector<juce::Rectangle<float>>& getSlots() const noexcept { return slots; }

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void resized() override;

    /** Called when the user requests a channel. */
    std::function<void (int)> onSelect;

private:
    float detentToPixel (float detent) const override;
    float pixelToDetent (float pixel) const override;
    float cellHeight() const { return (float) getHeight() / (float) getDetents(); }
    int slotAt (juce::Point<float> point) const;
    void propose (int channel);
    void paintLabel (juce::Graphics&, int channel) const;

    juce::StringArray labels;
    std::vector<juce::Rectangle<float>> slots;
    int confirmed = -1;
    int hover = -1;
};

} // namespace wrenamp
