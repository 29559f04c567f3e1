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

/** Meter of the input or output level with peak hold and clip lamp, and a fader for the trim. A line marks the
    threshold of the gate or the ceiling of the limiter. */
class VolumeColumn final : public KeyControl<juce::Component>
{
public:
    enum class Side
    {
        input,
        output
    };

    static constexpr float floorDb = -80.0f;
    static constexpr float trimRangeDb = 24.0f;

    // How the level falls. The peak is held first.
    static constexpr int ticksPerSecond = 30;
    static constexpr float releaseDbPerTick = 1.4f;
    static constexpr int peakHoldTicks = 60;
    static constexpr float peakReleaseDbPerTick = 0.8f;

    // How the column is drawn
    static constexpr float corner = 5.0f;
    static constexpr float clipHeight = 3.0f;
    static constexpr float tagFontHeight = 11.0f;
    static constexpr float tagAlphaAtRest = 0.3f;

    VolumeColumn (AmpProcessor&, Side);

    /** Returns the area of the meter's bar. Its ends are at `floorDb` and 0 dB. */
    juce::Rectangle<float> barArea() const;
    /** Returns the y coordinate of a trim, from -trimRangeDb to trimRangeDb. */
    float trimY (float db) const;

    /** Sets the displayed level and peak until the next tick. */
    void showLevel (float newShownDb, float newPeakDb);
    float getShownDb() const noexcept { return shownDb; }
    float getPeakDb() const noexcept { return peakDb; }

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;

    std::function<void (bool)> onGesture;          // true when a drag of the trim starts, false when it ends
    std::function<void (juce::Point<int>)> onMenu; // with the position on the screen

private:
    void moveByKeys (int steps) override;
    void tick();
    void refreshTrim();

    bool isInput() const noexcept { return side == Side::input; }
    float levelY (float db) const;
    float trimTravel() const;
    float trimDb() const;

    void paintMarks (juce::Graphics&, juce::Rectangle<float> bar) const;
    void paintScale (juce::Graphics&, juce::Rectangle<float> bar) const;

    const Side side;
    std::atomic<float>& peakSinceTick;
    std::atomic<bool>& clipped;
    juce::RangedAudioParameter& trim;
    const char* const guardLevel; // parameter of the threshold or ceiling
    const char* const guardOn;    // parameter of the gate's or limiter's switch

    float shownDb = -90.0f;
    float peakDb = -90.0f;
    int ticksSincePeak = 0;
    float drawnLevelY = 0.0f, drawnPeakY = 0.0f;
    bool clipShown = false;

    bool dragging = false;
    bool ignoresMouse = false; // until the mouse button is released
    float trimAtDragStart = 0.0f;
    float peakAtDragStart = 0.0f;

    meterrail::GripEditor textField;
    ParameterLinks links;
    ShowingTimer timer;
};

} // namespace wrenamp
