#pragma once

#include "engine/ScopeRing.h"
#include "panel/scope/ScopeView.h"

namespace wrenamp
{

/** The newest samples that went into the device and came out of it, the output as loud as the input. */
struct SignalTraces
{
    static constexpr std::size_t size = std::tuple_size_v<TransferScope::Trace>;

    /** True when there are new samples. */
    bool update (const TransferScope&);

    /** The largest sample of a part, at least that of a whisper. */
    float peak (std::size_t from, std::size_t to) const;

    bool isEmpty() const noexcept { return written == 0; }
    /** So quiet that every picture is a straight line. */
    bool isFlat() const;

    TransferScope::Trace input {}, output {}; // oldest first

private:
    std::uint64_t written = 0;
};

/** A view of these samples. */
class TraceView : public ScopeView
{
public:
    explicit TraceView (const ScopeSource& sourceToShow) : source (sourceToShow) {}

    bool tick (juce::Rectangle<float>) override;
    void paint (juce::Graphics&, juce::Rectangle<float>) const final;

protected:
    /** Once there are any. */
    virtual void paintTraces (juce::Graphics&, juce::Rectangle<float>) const = 0;

    SignalTraces traces;

private:
    const ScopeSource& source;
    bool flat = false;
};

} // namespace wrenamp
