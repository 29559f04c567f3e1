#include "standalone/UsualInputs.h"

#include <algorithm>
#include <utility>

namespace wrenamp
{
namespace
{

constexpr auto usualKey = "usualInputs";        // one name per line
constexpr auto autoMutedKey = "standInIsMuted"; // set while this class mutes an input that is not a usual one

} // namespace

UsualInputs::UsualInputs (juce::PropertySet& settingsToUse, const juce::Value& muted)
    : settings (settingsToUse), isMuted (muted)
{
}

void UsualInputs::update (const InputWatch::Inputs& inputs)
{
    const auto isUnmuted = ! static_cast<bool> (isMuted.getValue());
    if (isUnmuted)
        settings.removeValue (autoMutedKey); // the player has unmuted the input
    if (inputs.current.isEmpty())
        return;

    auto usual = juce::StringArray::fromLines (settings.getValue (usualKey));
    const auto isConnected = [&] (const juce::String& name) { return inputs.existing.contains (name); };
    if (std::exchange (isAtStart, false) && isUnmuted && ! usual.isEmpty()
        && std::none_of (usual.begin(), usual.end(), isConnected))
    {
        settings.setValue (autoMutedKey, true);
        mute (true);
    }
    else if (isUnmuted)
    {
        // Forget other inputs that are connected but not used, such as a microphone that was tried out once.
        usual.strings.removeIf (isConnected);
        usual.add (inputs.current);
        settings.setValue (usualKey, usual.joinIntoString ("\n"));
    }
    else if (settings.getBoolValue (autoMutedKey) && usual.contains (inputs.current))
        mute (false);
}

/** Notifies the listeners synchronously, because the device may be about to play. */
void UsualInputs::mute (bool shouldBeMuted)
{
    isMuted = shouldBeMuted;
    isMuted.getValueSource().sendChangeMessage (true);
}

} // namespace wrenamp
