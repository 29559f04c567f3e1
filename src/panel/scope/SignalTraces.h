#pragma once

#include "engine/ScopeRing.h"
#include "panel/scope/ScopeView.h"

namespace wrenamp
{

/** The device's latest input and output samples. The output is scaled to the energy of the input. */
struct SignalTraces
{
    static constexpr std::size_t size = std::tuple_size_v<TransferScope::Trace>;

    /** Reads the latest samples. Returns whether there are new ones. */
    bool update (const TransferScope&);

    static constexpr float lowestPeak = 0.02f;
    /** Returns the largest magnitude in a range, but at least lowestPeak: quiet signals are not drawn at full
        height. */
    float peak (std::size_t from, std::size_t to) const;

    bool isEmpty() const noexcept { return numWritten == 0; }
    /** Returns whether the signal is so quiet that every view shows a straight line. */
    bool isFlat() const;

    TransferScope::Trace input {}, output {}; // oldest first

private:
    std::uint64_t numWritten = 0;
};

/** The base of the views that draw SignalTraces. */
class TraceView : public ScopeView
{
public:
    explicit TraceView (const ScopeSource& sourceToShow) : source (sourceToShow) {}

    bool tick (juce::Rectangle<float>) override;
    void paint (juce::Graphics&, juce::Rectangle<float>) const final;

protected:
    /** Called only when there are samples. */
    virtual void paintTraces (juce::Graphics&, juce::Rectangle<float>) const = 0;

    SignalTraces traces;

private:
    const ScopeSource& source;
    bool flat = false;
};

} // namespace wrenamp
