#include "kit/Drawing.h"
#include "panel/scope/SignalTraces.h"
#include "tables/Palette.h"

#include <algorithm>

namespace wrenamp
{
namespace
{

/** The latest waveform, triggered like an oscilloscope: each picture ends at a rising zero crossing of the input. */
class ShapeView final : public TraceView
{
public:
    using TraceView::TraceView;

    void paintTraces (juce::Graphics& g, juce::Rectangle<float> area) const override
    {
        const auto end = lastRise();
        const auto start = end - shownSamples;
        const auto gain = 0.92f / traces.peak (start, end);
        const auto line = [&] (const TransferScope::Trace& trace)
        {
            juce::Path path;
            path.preallocateSpace (3 * static_cast<int> (shownSamples));
            for (std::size_t i = 0; i < shownSamples; ++i)
            {
                const auto x = static_cast<float> (i) / static_cast<float> (shownSamples - 1);
                const auto y = std::clamp (trace[start + i] * gain, -1.0f, 1.0f);
                lineTo (path, area.getRelativePoint (x, (1.0f - y) / 2.0f), i == 0);
            }
            return path;
        };

        g.setColour (theme::lilac.withAlpha (0.75f));
        g.strokePath (line (traces.input), juce::PathStrokeType (1.0f));
        g.setColour (theme::orange);
        g.strokePath (line (traces.output), juce::PathStrokeType (1.6f));
    }

private:
    static constexpr std::size_t shownSamples = 600;

    std::size_t lastRise() const
    {
        for (auto i = SignalTraces::size - 2; i > SignalTraces::size / 2; --i)
            if (traces.input[i] <= 0.0f && traces.input[i + 1] > 0.0f)
                return i;
        return SignalTraces::size - 1;
    }
};

} // namespace

std::unique_ptr<ScopeView> makeShapeView (const ScopeSource& source)
{
    return std::make_unique<ShapeView> (source);
}

} // namespace wrenamp
