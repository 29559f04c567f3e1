#pragma once

#include "kit/Menu.h"
#include "kit/ParameterLinks.h"
#include "panel/cab/IrWaveView.h"

namespace wrenamp
{

/** Selects how the impulse response is trimmed: not at all, to a fixed length that also applies to the next response,
    or to a length that the player sets by dragging. Shows the trim as text, and in the response's picture. */
class TrimCombo final : public juce::Component
{
public:
    TrimCombo (juce::AudioProcessorValueTreeState&, mossgate::appkit::IrWaveView& pictureOfResponse);

    /** Adds the trim options to a menu, with a tick beside the current one. */
    void addTo (Menu&);

    /** Call when the picture shows another response. If the player chose this response, it is trimmed to the current
        fixed length. A response from a preset or an undo step keeps its own trim. */
    void responseChanged (bool isPlayersChoice);

    /** Returns whether the displayed response is the one that is playing. Until then, the trim in milliseconds cannot
        be calculated from its length. */
    std::function<bool()> isResponsePlaying;

    std::function<void()> onClick;

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    enum class Mode
    {
        off,
        fixed, // a length in ms that also applies to the next response
        manual
    };

    void choose (Mode, double lengthMs = 0.0);
    void sync();
    void readMode (double trimmedMs);
    float fixedFraction() const;
    juce::String text() const;

    mossgate::appkit::IrWaveView& picture;
    Mode mode = Mode::off;
    double lengthMs = 0.0; // of a fixed trim
    bool choosing = false; // a menu item is being applied
    bool wasOn = false;    // whether the trim was on at the last sync()

    ParameterLinks links;
};

} // namespace wrenamp
