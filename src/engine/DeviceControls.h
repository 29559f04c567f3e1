#pragma once

#include "capture/CapturedBlock.h"
#include "engine/SignalChain.h"

namespace wrenamp
{

class Workspace;

/** Passes the parameters of the amplifier on to the device that plays. */
class DeviceControls
{
public:
    DeviceControls (const Product&, const juce::AudioProcessorValueTreeState&, core::CapturedBlock&, SignalChain&);

    /** Call 30 times a second. Passes changed parameters on to the device and loads the captures that it now needs. */
    void applyParameters (juce::ThreadPool& capturePool);

    /** Call after another state has become the live one. The next applyParameters() then passes on all selectors, and
        none of them counts as turned by the player. */
    void reapplySelectors() { applied.selectors.fill (-1); }

    /** Call after applyParameters(). If no capture has the chosen combination of options, moves the selectors to
        the options of the capture that plays. The correction becomes part of the last edit. */
    void correctSelectors (Workspace&);

private:
    float value (const juce::String& id) const;
    int optionOf (int selector, const core::SelectorChoice&) const;
    bool applySelectors();
    void applyGain (bool shouldBoost);
    void applyDials();
    void applyBlend();

    const Product& product;
    const juce::AudioProcessorValueTreeState& parameters;
    core::CapturedBlock& captures;
    SignalChain& chain;

    /** The values that were last passed on to the device. After a reset to a negative value, the parameter is passed on
        again. */
    struct Applied
    {
        float gain = -1.0f;
        std::array<float, dialCount> dials { -1.0f, -1.0f, -1.0f, -1.0f, -1.0f, -1.0f };
        std::array<int, selectorCount> selectors { -1, -1 };
    };

    Applied applied;
    int selectionCount = 0; // CapturedBlock::getSelectionCount() when `applied` was passed on
    bool universalEq = false;
    bool smooth = true;
    bool boosted = false;
};

} // namespace wrenamp
