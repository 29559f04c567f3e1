#pragma once

#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"
#include "kit/ToggleSwitch.h"
#include "panel/block/SpectrumFrames.h"
#include "panel/scope/EqBandRow.h"
#include "panel/scope/EqCurve.h"
#include "panel/scope/EqCutGroup.h"
#include "panel/scope/EqResponse.h"

#include <atomic>

namespace wrenamp
{

class AmpProcessor;
class BlockFrame;
struct Menu;

/** The amplifier's equaliser: its curve, its knobs and its high-pass and low-pass. These components become children of
    the owning block, which lays them out. The amplifier's panel then moves the curve into its ScopeViews. */
class EqSection
{
public:
    EqSection (AmpProcessor&, BlockFrame& owner);
    ~EqSection();

    /** Shows the device's tone controls or the equaliser's own bands. Call after the device or the player's choice
        between the two has changed. */
    void applyMode();

    /** Returns whether the device's own controls are shown. */
    bool isDeviceTone() const noexcept { return response.isDeviceTone(); }

    /** Returns whether the player can choose between the device's controls and the equaliser's bands. */
    bool offersBothModes() const noexcept { return bothModes; }

    void setBandsVisible (bool);

    /** Resets all settings to their defaults. */
    void reset();

    void showResetMenu (juce::Point<int> onScreen);

    std::function<void()> onReset;                                     // called after a reset from this section's menu
    std::function<void (juce::Point<int> onScreen)> resetMenuOverride; // shows another menu instead of this section's
    std::function<void()> onCurveClick;

    EqResponse response;
    EqCurve curve { response };
    EqBandRow bands;
    EqCutGroup highPass, lowPass;

    // Bass editions: 4 or 5 strings, fingers or slap. Shown in place of highPass and lowPass when the device's own
    // switches need the room.
    ToggleSwitch stringSwitch, styleSwitch;

private:
    /** Keeps the change gestures of a handle's parameters open while it is dragged. */
    class HandleGesture;

    void linkCurve();
    void linkCuts();
    void tick();
    void showCuts();
    void showHandles();
    void showMarkers();
    void paintSpectra (juce::Graphics&, juce::Rectangle<float>) const;

    void drag (int handle, double hz, double gainDb);
    void turnWheel (int handle, float delta);
    void stepSlope (int handle, int steps);
    void addNotch (double hz);

    using BassItems = void (*) (Menu&, juce::PopupMenu&, juce::AudioProcessorValueTreeState&);
    void linkBassCuts (BlockFrame& owner);
    void showBassCuts();
    void showBassMenu (juce::Component& target, const char* onId, BassItems, const char* settings);

    AmpProcessor& amp;
    const bool isBass;
    const std::atomic<bool>& spectraSetting;
    bool spectraShown = false;
    bool bothModes = false;
    std::array<int, 2> shownSlopes {};
    SpectrumFrames framesBefore, framesAfter; // of the signals before and after the equaliser
    std::unique_ptr<HandleGesture> handleGesture;

    ParameterLinks links;
    ShowingTimer timer;
};

} // namespace wrenamp
