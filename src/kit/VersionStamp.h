#pragma once

#include "kit/ChromeTheme.h"
#include "kit/ShowingTimer.h"
#include "update/UpdateChecker.h"

#include <functional>

namespace mossgate::appkit
{

/** The version in the header, with a dot while a newer release is known. */
class VersionStamp final : public juce::Component, public juce::SettableTooltipClient
{
public:
    /** The checker must outlive the stamp. The format is that of the plug-in, or "Standalone". */
    VersionStamp (const UpdateChecker&, const juce::String& format, const chrome::ChromeTheme&);

    /** Returns the width of the version without the format. */
    int preferredWidth() const;

    void paint (juce::Graphics&) override;
    void mouseUp (const juce::MouseEvent&) override;

    std::function<void()> onClick;

private:
    float textWidth (const juce::String&) const;
    void refresh();

    const UpdateChecker& checker;
    const chrome::ChromeTheme theme;
    juce::String shortText, fullText;
    bool isUpdateKnown;
    wrenamp::ShowingTimer timer { *this, 2, [this] { refresh(); } };
};

/** Returns a text such as "v1.0.0", or "v1.0.0+" if the version is not a release. */
juce::String stampText (const juce::String& runningVersion);

} // namespace mossgate::appkit
