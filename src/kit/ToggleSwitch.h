#pragma once

#include "kit/KeyControl.h"

#include <functional>

namespace wrenamp
{

/** A switch with a few options, drawn as a pill between the first and the last option's label, or as a slide switch. */
class ToggleSwitch final : public KeyControl<juce::Component>, public juce::SettableTooltipClient
{
public:
    ToggleSwitch();

    void setOptions (const juce::StringArray& newOptions);
    void setCaption (const juce::String& newCaption);

    /** Shows an option without calling onChange. */
    void setIndex (int newIndex);

    const juce::StringArray& getOptions() const noexcept { return options; }
    int getIndex() const noexcept { return index; }

    /** Returns the width of the texts to the left of the track in the slide style. */
    float preferredWidth() const;
    float optionWidth (int option) const;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

    std::function<void (int)> onChange;
    std::function<void()> onRightClick;
    juce::Colour colour;
    bool captionLeft = false; // beside the pill and not above it
    bool slideStyle = false;
    float widthOverride = -1.0f; // replaces preferredWidth() unless negative

private:
    void moveByKeys (int steps) override;
    juce::String shownCaption() const;
    juce::String shownOption (int option) const;
    bool isOff() const;
    juce::Rectangle<float> pillTrack() const;
    juce::Rectangle<float> slideTrack() const;
    float thumbPosition() const;
    float thumbCentre() const;
    void choose (int option);
    void paintPill (juce::Graphics&) const;
    void paintSlide (juce::Graphics&) const;

    juce::String caption;
    juce::StringArray options;
    int index = 0;
    bool dragged = false;
    bool rightClickHandled = false;
};

/** Returns the width of a text beside a pill. */
float switchTextWidth (const juce::String& text);

juce::Font switchLabelFont();

} // namespace wrenamp
