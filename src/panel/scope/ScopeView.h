#pragma once

#include "panel/scope/DeviceFace.h"

#include <memory>

namespace wrenamp
{

class AmpProcessor;
class EqResponse;

/** The data that the views of a scope can show. */
struct ScopeSource
{
    AmpProcessor& amp;
    EqResponse& response;
    DeviceFace face;
    int fftOrder;          // of the tone view, see DeviceScope::setFftOrder()
    bool halfView = false; // of the wave view, see DeviceScope::setHalfView()

    double sampleRate() const;
};

/** The base of the scope's views. The rectangles that are passed to its functions exclude the margin. */
class ScopeView
{
public:
    virtual ~ScopeView() = default;

    /** Called 60 times a second while the scope is visible. Returns whether it has to be repainted. */
    virtual bool tick (juce::Rectangle<float>) { return false; }

    /** Paints the static background. It is cached, so it may depend on nothing but the size and `halfView`. */
    virtual void paintBackground (juce::Graphics&, juce::Rectangle<float>, [[maybe_unused]] bool halfView) const {}

    virtual void paint (juce::Graphics&, juce::Rectangle<float>) const = 0;

protected:
    /** Returns whether the area has room for labels on its grid. */
    static bool hasLabels (juce::Rectangle<float> area)
    {
        return area.getWidth() >= 360.0f && area.getHeight() >= 120.0f;
    }
};

/** How the shape view draws the input and output. */
struct ShapeTraces
{
    static constexpr std::size_t numSamples = 600;
    static constexpr float height = 0.92f; // of the highest peak, as a fraction of half the area's height
    static constexpr float inputAlpha = 0.75f, inputWidth = 1.0f;
    static constexpr float outputWidth = 1.6f;
};

std::unique_ptr<ScopeView> makeShapeView (const ScopeSource&);
std::unique_ptr<ScopeView> makeEnvelopeView (const ScopeSource&);
std::unique_ptr<ScopeView> makeTransferView (const ScopeSource&);
std::unique_ptr<ScopeView> makeToneView (const ScopeSource&);
std::unique_ptr<ScopeView> makeWaveView (const ScopeSource&);
std::unique_ptr<ScopeView> makeFaceView (const ScopeSource&, bool photoAlone);

} // namespace wrenamp
