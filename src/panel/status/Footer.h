#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** Load, latency and devices at a glance. */
class Footer final : public juce::Component
{
public:
    explicit Footer (AmpProcessor&);

    std::function<void()> onDevices;
};

} // namespace wrenamp
