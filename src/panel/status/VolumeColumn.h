#pragma once

#include "kit/GripEditor.h"
#include "kit/KeyControl.h"
#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"

#include <atomic>
#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** A level with its peak and clip lamp, the threshold of the effect that guards it, and the trim that sets it. */
class VolumeColumn final : public KeyControl<juce::Component>
{
public:
    enum class Side
    {
        input,
        output
    };

    VolumeColumn (AmpProcessor&, Side);

    /** What the meter shows until the next tick. */
    void showLevel (float newShownDb, float newPeakDb);
    float getShownDb() const noexcept { return shownDb; }
    float getPeakDb() const noexcept { return peakDb; }

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;

    std::function<void (bool)> onGesture;          // the trim is being dragged, or no longer
    std::function<void (juce::Point<int>)> onMenu; // at a place on the screen

private:
    void moveByKeys (int steps) override;
    void tick();
    void refreshTrim();

    bool isInput() const noexcept { return side == Side::input; }
    juce::Rectangle<float> barArea() const;
    float levelY (float db) const;
    float trimTravel() const;
    float trimY (float db) const;
    float trimDb() const;

    void paintMarks (juce::Graphics&, juce::Rectangle<float> bar) const;
    void paintScale (juce::Graphics&, juce::Rectangle<float> bar) const;

    const Side side;
    std::atomic<float>& loudest;
    std::atomic<bool>& clipped;
    juce::RangedAudioParameter& trim;
    const char* const guardLevel;
    const char* const guardOn;

    float shownDb = -90.0f;
    float peakDb = -90.0f;
    int ticksSincePeak = 0;
    float drawnLevelY = 0.0f, drawnPeakY = 0.0f;
    bool clipShown = false;

    bool dragging = false;
    bool ignoresMouse = false; // until the button goes up
    float trimAtDragStart = 0.0f;
    float peakAtDragStart = 0.0f;

    meterrail::GripTyping typing;
    ParameterLinks links;
    ShowingTimer timer;
};

} // namespace wrenamp
