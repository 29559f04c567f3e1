#include "engine/DeviceSelection.h"

#include "capture/ToneControls.h"
#include "engine/ParameterLayout.h"
#include "library/DeviceLibrary.h"
#include "platform/Utf8.h"

#include <algorithm>

namespace wrenamp
{
namespace
{

using Pack = device::DeviceLibrary::Pack;

} // namespace

int findDevice (const juce::Array<Pack>& devices, const juce::String& name, const juce::String& identity)
{
    const auto text = name.toStdString();
    std::vector<const Pack*> withName;
    const Pack* found = nullptr;
    for (const auto& pack : devices)
    {
        if (pack.nameOrAlias() == text)
            withName.push_back (&pack);
        else if (found == nullptr && ! text.empty() && pack.rigId == text)
            found = &pack;
    }

    if (! withName.empty())
    {
        // Checking the identity may read the file, so do it only when several devices have the name.
        const auto hasIdentity = [id = identity.toStdString()] (const auto* pack) { return pack->hasIdentity (id); };
        const auto identified = withName.size() > 1 && identity.isNotEmpty()
                                    ? std::find_if (withName.begin(), withName.end(), hasIdentity)
                                    : withName.end();
        found = identified != withName.end() ? *identified : withName.front();
    }
    return found == nullptr ? -1 : static_cast<int> (found - devices.begin());
}

DeviceSelection::DeviceSelection (juce::AudioProcessorValueTreeState& tree,
                                  core::CapturedBlock& capturesToServe,
                                  Workspace& workspaceToUse)
    : parameters (tree), captures (capturesToServe), workspace (workspaceToUse)
{
}

// Selecting a device

int DeviceSelection::deviceParameter() const
{
    return juce::roundToInt (liveValue (parameters, ids::preampDevice));
}

/** Returns the index of the device that the state names, or -1 when the library lacks it. A state without a name means
    the device that the parameter asks for. */
int DeviceSelection::storedDevice() const
{
    const auto& state = parameters.state;
    const auto name = state[properties::deviceName].toString();
    return name.isEmpty() ? deviceParameter()
                          : findDevice (captures.devices, name, state[properties::deviceIdentity].toString());
}

/** Mutes the amplifier instead of playing another device than the one that the state names. */
void DeviceSelection::selectMissingDevice()
{
    captures.select (deviceParameter(), parameters.state[properties::deviceName].toString());
}

bool DeviceSelection::choose (int index, const std::function<void()>& setDials)
{
    readDeviceSelection(); // an earlier change of the parameters is not part of this undo step
    if (! juce::isPositiveAndBelow (index, captures.devices.size())
        || (index == captures.playingIndex() && ! captures.isBroken()))
        return false;

    auto* const parameter = parameters.getParameter (ids::preampDevice);
    workspace.beginGesture();
    parameter->beginChangeGesture();
    captures.select (index);
    setParameter (ids::preampDevice, static_cast<float> (deviceParameterFor (index)));
    parameter->endChangeGesture();
    if (setDials != nullptr)
        setDials();
    stampDeviceSelection();
    if (applyParameters != nullptr)
        applyParameters();
    workspace.endGesture();
    return true;
}

void DeviceSelection::rescanDevices (juce::Array<Pack> devices)
{
    readDeviceSelection(); // with the old list, to which the parameter still refers
    captures.devices = std::move (devices);

    if (const auto stored = storedDevice(); stored >= 0)
        captures.selectAgain (stored);
    else
        selectMissingDevice();
    updateParameters();
}

void DeviceSelection::syncDeviceParameters()
{
    if (const auto stored = storedDevice(); stored < 0)
        selectMissingDevice();
    else if (stored != captures.currentIndex() || captures.missingDeviceId.isNotEmpty() || captures.isBroken())
        captures.select (stored);
    updateParameters();
}

void DeviceSelection::readDeviceSelection()
{
    if (const auto wanted = deviceParameter(); wanted != deviceParameterFor (captures.currentIndex()))
    {
        captures.select (wanted);
        workspace.amend ([this] { stampDeviceSelection(); });
    }

    if (captures.missingDeviceId.isNotEmpty())
        return; // keep the names until the device is there

    for (int dial = 0; dial < dialCount; ++dial)
        if (liveValue (parameters, dialId (dial)) != stampedDials[static_cast<std::size_t> (dial)])
            workspace.amend ([this, dial] { stampDialPosition (dial); });
}

// From the names to the parameters

void DeviceSelection::setParameter (const juce::String& id, float value)
{
    auto* parameter = parameters.getParameter (id);
    parameter->setValueNotifyingHost (parameter->convertTo0to1 (value));
}

/** Returns the tone control of the device that the dial turns, or nullptr. */
const device::DeviceLibrary::ToneControl* DeviceSelection::findDial (int dial) const
{
    const auto& pack = captures.selectedPack();
    const auto* const device = pack == nullptr ? nullptr : device::findCaptured (pack->rig.chain);
    return device != nullptr && dial < static_cast<int> (device->tone.size())
               ? &device->tone[static_cast<std::size_t> (dial)]
               : nullptr;
}

/** Sets the parameters to the device that plays and to the dial positions that the state names. Adds names that are
    missing in the state. */
void DeviceSelection::updateParameters()
{
    if (captures.missingDeviceId.isNotEmpty())
        return;

    workspace.amend (
        [this]
        {
            setParameter (ids::preampDevice, static_cast<float> (deviceParameterFor (captures.currentIndex())));
            for (int dial = 0; dial < dialCount; ++dial)
            {
                const auto name = parameters.state[properties::dialPosition (dial)].toString();
                const auto* const control = findDial (dial);
                if (control != nullptr && name != dialPositionName (dial))
                    if (const auto value = mossgate::rigplayer::dialFor (*control, name.toStdString()))
                        setParameter (dialId (dial), static_cast<float> (*value));

                if (name.isEmpty())
                    stampDialPosition (dial);
                stampedDials[static_cast<std::size_t> (dial)] = liveValue (parameters, dialId (dial));
            }

            // The defaults have no names, and states of older versions have no identity.
            if (! parameters.state.hasProperty (properties::deviceIdentity))
                stampDevice();
        });
}

// From the parameters to the names

/** Returns the name of the position that the dial is at. Empty for a continuous dial. */
juce::String DeviceSelection::dialPositionName (int dial) const
{
    const auto* const control = findDial (dial);
    const auto* const position =
        control == nullptr ? nullptr
                           : mossgate::rigplayer::positionAt (*control, liveValue (parameters, dialId (dial)));
    return position == nullptr ? juce::String() : platform::textOf (position->value);
}

void DeviceSelection::stampDeviceSelection()
{
    stampDevice();
    for (int dial = 0; dial < dialCount; ++dial)
        stampDialPosition (dial);
}

void DeviceSelection::stampDevice()
{
    const auto& pack = captures.selectedPack();
    storeText (properties::deviceName, captures.deviceName());
    storeText (properties::deviceIdentity, pack == nullptr ? juce::String() : platform::textOf (pack->identity()));
}

void DeviceSelection::stampDialPosition (int dial)
{
    storeText (properties::dialPosition (dial), dialPositionName (dial));
    stampedDials[static_cast<std::size_t> (dial)] = liveValue (parameters, dialId (dial));
}

void DeviceSelection::storeText (const juce::Identifier& property, const juce::String& text)
{
    if (text.isEmpty())
        parameters.state.removeProperty (property, nullptr);
    else
        parameters.state.setProperty (property, text, nullptr);
}

} // namespace wrenamp
