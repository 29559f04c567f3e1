#pragma once

#include "capture/CapturedBlock.h"
#include "engine/SignalChain.h"

namespace wrenamp
{

/** Passes the parameters of the amplifier on to the device that plays. */
class DeviceControls
{
public:
    DeviceControls (const Product&, const juce::AudioProcessorValueTreeState&, core::CapturedBlock&, SignalChain&);

    /** Thirty times a second: whatever has moved goes to the device, and the captures that it now needs are loaded. */
    void applyParameters (juce::ThreadPool& capturePool);

private:
    float value (const juce::String& id) const;
    bool applySelectors();
    void applyLevel (bool shouldBoost);
    void applyDials();
    void applyBlend();

    const Product& product;
    const juce::AudioProcessorValueTreeState& parameters;
    core::CapturedBlock& captures;
    SignalChain& chain;

    bool universalEq = false;
    bool smooth = true;
    bool boosted = false;
};

} // namespace wrenamp
