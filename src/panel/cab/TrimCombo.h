#pragma once

#include "kit/Menu.h"
#include "kit/ParameterLinks.h"
#include "panel/cab/IrWaveView.h"

namespace wrenamp
{

/** How much of the response is heard: all of it, a length that the next response keeps, or as much as the player leaves
    by hand. Says so, and shows it in the response's picture.
*/
class TrimCombo final : public juce::Component
{
public:
    TrimCombo (juce::AudioProcessorValueTreeState&, mossgate::appkit::IrWaveView& pictureOfResponse);

    /** The choices, with a tick at the one in force. */
    void addTo (Menu&);

    /** The response in the picture has changed, or what is known of it. One that the player took is trimmed to the
        length that was chosen before it.
    */
    void follow (bool isOther, bool wasTaken);

    /** Whether the response in the picture is the one that plays. Until it is, its length says nothing of the trim. */
    std::function<bool()> responsePlays;

    std::function<void()> onClick;

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    enum class Mode
    {
        off,
        fixed, // a length that the next response keeps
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
    bool choosing = false; // in the menu
    bool wasOn = false;    // as the picture shows it

    ParameterLinks links;
};

} // namespace wrenamp
