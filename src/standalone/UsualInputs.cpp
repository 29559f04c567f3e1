#include "standalone/UsualInputs.h"

#include <algorithm>
#include <utility>

namespace wrenamp
{
namespace
{

constexpr auto usualKey = "usualInputs"; // a line each
constexpr auto standInKey = "standInIsMuted";

} // namespace

UsualInputs::UsualInputs (juce::PropertySet& settingsToUse, const juce::Value& muted)
    : settings (settingsToUse), isMuted (muted)
{
}

void UsualInputs::look (const InputWatch::Inputs& inputs)
{
    const auto isHeard = ! static_cast<bool> (isMuted.getValue());
    if (isHeard)
        settings.removeValue (standInKey); // if it was one, the player wants to hear it
    if (inputs.current.isEmpty())
        return;

    auto usual = juce::StringArray::fromLines (settings.getValue (usualKey));
    const auto isThere = [&] (const juce::String& name) { return inputs.existing.contains (name); };
    if (std::exchange (isAtStart, false) && isHeard && ! usual.isEmpty()
        && std::none_of (usual.begin(), usual.end(), isThere))
    {
        settings.setValue (standInKey, true);
        mute (true);
    }
    else if (isHeard)
    {
        // Those that are there as well are not wanted, such as a microphone that was tried out once.
        usual.strings.removeIf (isThere);
        usual.add (inputs.current);
        settings.setValue (usualKey, usual.joinIntoString ("\n"));
    }
    else if (settings.getBoolValue (standInKey) && usual.contains (inputs.current))
        mute (false);
}

/** At once, as the device may be about to play. */
void UsualInputs::mute (bool shouldBeMuted)
{
    isMuted = shouldBeMuted;
    isMuted.getValueSource().sendChangeMessage (true);
}

} // namespace wrenamp
