#pragma once

#include "panel/scope/DeviceFace.h"

#include <memory>

namespace wrenamp
{

class AmpProcessor;
class EqResponse;

/** What all views of a scope may look at. */
struct ScopeSource
{
    AmpProcessor& amp;
    EqResponse& response;
    DeviceFace face;
    int fftOrder;          // of the tone view
    bool halfView = false; // the wave view stands on the lower edge

    double sampleRate() const;
};

/** One way to show what the device does. The areas are those inside the scope's margin. */
class ScopeView
{
public:
    virtual ~ScopeView() = default;

    /** Sixty times a second while it can be seen. True when there is something new to draw. */
    virtual bool tick (juce::Rectangle<float>) { return false; }

    /** What stands still behind the picture. It is painted once for each size and half view, and may depend on nothing
        else. */
    virtual void paintGround (juce::Graphics&, juce::Rectangle<float>, [[maybe_unused]] bool halfView) const {}

    virtual void paint (juce::Graphics&, juce::Rectangle<float>) const = 0;

protected:
    /** Grids are labelled where there is room. */
    static bool hasLabels (juce::Rectangle<float> area)
    {
        return area.getWidth() >= 360.0f && area.getHeight() >= 120.0f;
    }
};

std::unique_ptr<ScopeView> makeShapeView (const ScopeSource&);
std::unique_ptr<ScopeView> makeEnvelopeView (const ScopeSource&);
std::unique_ptr<ScopeView> makeTransferView (const ScopeSource&);
std::unique_ptr<ScopeView> makeToneView (const ScopeSource&);
std::unique_ptr<ScopeView> makeWaveView (const ScopeSource&);
std::unique_ptr<ScopeView> makeFaceView (const ScopeSource&, bool photoAlone);

} // namespace wrenamp
