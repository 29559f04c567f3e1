#pragma once

#include "kit/KeyControl.h"
#include "kit/ShowingTimer.h"

#include <functional>

namespace wrenamp
{

/** What comes into the pedal and what it hands to the amplifier, beside the window that the amplifier's captures were
    trained in. An orange hand on the second column sets the volume. */
class LevelColumns final : public KeyControl<juce::Component>, public juce::TooltipClient
{
public:
    /** The levels are linear, the largest since they were last asked for. */
    LevelColumns (juce::RangedAudioParameter& volume,
                  std::function<float()> inLevel,
                  std::function<float()> outLevel,
                  std::function<juce::Range<float>()> trainedWindow);

    void paint (juce::Graphics&) override;
    juce::String getTooltip() override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    static constexpr float silenceDb = -48.0f;

    void moveByKeys (int steps) override;
    void tick();
    float yOf (float db) const;
    float pixelsPerDb() const;
    float volumeDb() const;
    void paintColumn (juce::Graphics&, float x, float levelDb) const;
    void paintHand (juce::Graphics&) const;

    juce::RangedAudioParameter& volume;
    const std::function<float()> inLevel, outLevel;
    const std::function<juce::Range<float>()> trainedWindow;
    juce::ParameterAttachment volumeLink;

    float shownInDb = silenceDb, shownOutDb = silenceDb;
    juce::Range<float> shownWindow;
    bool pointsAtOut = false;
    bool dragging = false;
    float volumeAtPress = 0.0f;
    float wheelTravel = 0.0f; // of a smooth wheel, on its way to the next step
    ShowingTimer timer { *this, 30, [this] { tick(); } };
};

} // namespace wrenamp
