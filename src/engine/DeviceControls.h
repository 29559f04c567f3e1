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

    /** Thirty times a second: whatever has moved goes to the device, and the captures that it now needs are loaded. */
    void applyParameters (juce::ThreadPool& capturePool);

    /** Another state became the live one: nobody has turned the selectors that differ. */
    void followState() { applied.selectors.fill (-1); }

    /** Once the device is the one that the state means: a selector on an option that was never captured with the others
        goes to the one that plays. That belongs to the edit which led there. */
    void showWhatPlays (Workspace&);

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

    /** What was passed on last. */
    struct Applied
    {
        float gain = -1.0f;
        std::array<float, dialCount> dials { -1.0f, -1.0f, -1.0f, -1.0f, -1.0f, -1.0f };
        std::array<int, selectorCount> selectors { -1, -1 };
    };

    Applied applied;
    int selection = 0; // that it was passed on to
    bool universalEq = false;
    bool smooth = true;
    bool boosted = false;
};

} // namespace wrenamp
