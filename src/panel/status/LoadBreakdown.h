#pragma once

#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"

#include <vector>

namespace wrenamp
{

class AmpProcessor;

/** How much of each block's time every stage takes, with the last twelve seconds as a picture. Shown in a call-out. */
class LoadBreakdown final : public juce::Component
{
public:
    explicit LoadBreakdown (AmpProcessor&);
    ~LoadBreakdown() override;

    /** The player closed it and has the keyboard in no window now. */
    std::function<void()> onKeyboardLeft;

    /** Takes the call-out away; from now on the processor may go as well. */
    void close();

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    struct Row
    {
        std::size_t slot;
        juce::String name;
        const char* onParameter; // null for what always runs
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
    int copiedTicks = 0;
    bool closed = false;
    bool hasKeyboard = false;
    ShowingTimer timer { *this, 15, [this] { tick(); } };
};

} // namespace wrenamp
