#pragma once

#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"

#include <vector>

namespace wrenamp
{

class AmpProcessor;

/** Content of a call-out box: the DSP load of each stage, and a graph of the last twelve seconds. */
class LoadBreakdown final : public juce::Component
{
public:
    explicit LoadBreakdown (AmpProcessor&);
    ~LoadBreakdown() override;

    /** Called when the player closes the box while it has the keyboard focus, which the owner should then take. */
    std::function<void()> onClosedWithFocus;

    /** Closes the call-out box. Afterwards the processor may be destroyed, even before this component. */
    void close();

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    struct Row
    {
        std::size_t slot;
        juce::String name;
        const char* onParameter; // nullptr for stages that always run
    };

    void tick();
    juce::String report() const;
    juce::Colour colourOf (const Row&) const;
    void paintHistory (juce::Graphics&, juce::Rectangle<float>) const;
    void paintRow (juce::Graphics&, juce::Rectangle<float>, const Row&) const;
    juce::Rectangle<int> resetArea() const { return { 12, getHeight() - 32, 78, 24 }; }
    juce::Rectangle<int> copyArea() const { return { 98, getHeight() - 32, 78, 24 }; }

    AmpProcessor& processor;
    ParameterLinks links;
    std::vector<Row> rows;
    int copiedTicks = 0; // while above 0, the copy button says "COPIED"
    bool closed = false;
    bool hadKeyboardFocus = false;
    ShowingTimer timer { *this, 15, [this] { tick(); } };
};

} // namespace wrenamp
