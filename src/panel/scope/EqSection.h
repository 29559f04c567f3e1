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

/** The amplifier's equaliser: its curve, its knobs and its cuts, which become children of the block that owns it. The
    block places them, or hands them on as the amplifier's panel does with the curve. */
class EqSection
{
public:
    EqSection (AmpProcessor&, BlockFrame& owner);
    ~EqSection();

    /** Shows the tone controls of the device or the equaliser's own bands, as the player and the device want it. Call
       it after either has changed. */
    void applyMode();

    /** The device's own controls are shown. */
    bool isDeviceTone() const noexcept { return response.isDeviceTone(); }

    /** The player can choose between the two. */
    bool offersBothModes() const noexcept { return bothModes; }

    void setBandsVisible (bool);

    /** Every setting back to its default. */
    void reset();

    void showResetMenu (juce::Point<int> onScreen);

    std::function<void()> onReset;                                     // from the section's own menu
    std::function<void (juce::Point<int> onScreen)> resetMenuOverride; // opens another menu in its place
    std::function<void()> onCurveClick;

    EqResponse response;
    EqCurve curve { response };
    EqBandRow bands;
    EqCutGroup highPass, lowPass;

    // For the bass, where the switches of a device leave the cuts no room: 4 or 5 strings, fingers or slap
    ToggleSwitch stringSwitch, styleSwitch;

private:
    /** The parameters behind a handle, held for as long as it is dragged. */
    class Grip;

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
    const std::atomic<bool>& showsSpectra;
    bool spectraShown = false;
    bool bothModes = false;
    std::array<int, 2> shownSlopes {};
    SpectrumFrames before, after;
    std::unique_ptr<Grip> grip;

    ParameterLinks links;
    ShowingTimer timer;
};

} // namespace wrenamp
