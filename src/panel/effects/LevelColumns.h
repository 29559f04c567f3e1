#pragma once

#include "kit/KeyControl.h"
#include "kit/ShowingTimer.h"

#include <functional>

namespace wrenamp
{

/** Meters of the drive pedal's input and output levels. Marks show the level range that the amplifier's captures were
    trained in. The orange handle on the output meter sets the volume. */
class LevelColumns final : public KeyControl<juce::Component>, public juce::TooltipClient
{
public:
    /** `inLevel` and `outLevel` return the linear peak since their last call. */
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
    void paintHandle (juce::Graphics&) const;

    juce::RangedAudioParameter& volume;
    const std::function<float()> inLevel, outLevel;
    const std::function<juce::Range<float>()> trainedWindow;
    juce::ParameterAttachment volumeLink;

    float shownInDb = silenceDb, shownOutDb = silenceDb;
    juce::Range<float> shownWindow;
    bool isOverOutput = false;
    bool dragging = false;
    float volumeAtPress = 0.0f;
    float wheelTravel = 0.0f; // movement of a smooth wheel since the last step
    ShowingTimer timer { *this, 30, [this] { tick(); } };
};

} // namespace wrenamp
