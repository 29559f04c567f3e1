#pragma once

#include "kit/LinkButton.h"
#include "update/UpdateChecker.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit
{

/** The part of the About panel that checks for updates, with a button and a switch for the daily check. */
class AboutUpdates final : public juce::Component
{
public:
    static constexpr int height = 68;

    /** The checker must outlive this component. `runsRelease` is false for development builds, which announce
        a newer release as "Latest release" and not as "Update available". */
    AboutUpdates (UpdateChecker&, bool runsRelease, juce::Colour tick, juce::Colour download);

    void resized() override;

private:
    void setUpSwitch (const juce::String& details, juce::Colour tick);
    void runCheck();
    void showResult (const UpdateChecker::Result&);
    void showRelease (const juce::String& version, const juce::String& page);
    void showStatus (const juce::String&, juce::Colour);

    UpdateChecker& checker;
    const bool isRelease;
    const juce::String releasesPage;

    juce::TextButton checkButton;
    juce::ToggleButton autoCheck;
    juce::Label noteLabel, statusLabel;
    LinkButton downloadLink;
    juce::String latestVersion, latestPage;
};

} // namespace mossgate::appkit
