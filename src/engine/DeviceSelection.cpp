#include "engine/DeviceSelection.h"

#include "capture/ToneControls.h"
#include "engine/ParameterLayout.h"
#include "platform/Utf8.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace wrenamp
{
namespace
{

using Pack = device::DeviceLibrary::Pack;

constexpr int settleTime = 150; // ticks, five seconds

bool same (float a, float b)
{
    return std::abs (a - b) < 1.0e-6f;
}

} // namespace

int findDevice (const juce::Array<Pack>& devices, const juce::String& name, const juce::String& identity)
{
    const auto text = name.toStdString();
    std::vector<const Pack*> namesakes;
    const Pack* identified = nullptr;
    for (const auto& pack : devices)
    {
        if (pack.nameOrAlias() == text)
            namesakes.push_back (&pack);
        else if (identified == nullptr && ! text.empty() && pack.rigId == text)
            identified = &pack;
    }

    if (! namesakes.empty())
    {
        // Checking the identity may read the file, so do it only when several devices have the name.
        const auto isMeant = [id = identity.toStdString()] (const auto* pack) { return pack->hasIdentity (id); };
        const auto meant = namesakes.size() > 1 && identity.isNotEmpty()
                               ? std::find_if (namesakes.begin(), namesakes.end(), isMeant)
                               : namesakes.end();
        identified = meant != namesakes.end() ? *meant : namesakes.front();
    }
    return identified == nullptr ? -1 : static_cast<int> (identified - devices.begin());
}

DeviceSelection::DeviceSelection (juce::AudioProcessorValueTreeState& tree,
                                  core::CapturedBlock& captures,
                                  Workspace& ws)
    : parameters (tree), block (captures), workspace (ws)
{
    stampValues();
}

int DeviceSelection::deviceIndex() const
{
    return juce::roundToInt (liveValue (parameters, ids::preampDevice));
}

float DeviceSelection::dialValue (int dial) const
{
    return liveValue (parameters, dialId (dial));
}

void DeviceSelection::stampValues()
{
    stampedDevice = liveValue (parameters, ids::preampDevice);
    for (int i = 0; i < dialCount; ++i)
        stampedDials[static_cast<std::size_t> (i)] = dialValue (i);
}

int DeviceSelection::storedDevice() const
{
    const auto& state = parameters.state;
    return findDevice (
        block.devices, state[properties::deviceName].toString(), state[properties::deviceIdentity].toString());
}

bool DeviceSelection::choose (int index, const std::function<void()>& setDials)
{
    followChoice();
    const auto isBroken = block.isBroken();
    if (! juce::isPositiveAndBelow (index, block.devices.size()) || (index == block.playingIndex() && ! isBroken))
        return false;

    workspace.beginGesture();
    block.forgetMissingDevice();

    auto* parameter = parameters.getParameter (ids::preampDevice);
    parameter->beginChangeGesture();
    parameter->setValueNotifyingHost (parameter->convertTo0to1 (static_cast<float> (deviceParameterFor (index))));
    parameter->endChangeGesture();
    if (block.currentIndex() != index || isBroken)
        block.select (index);

    if (setDials != nullptr)
        setDials();
    if (applyParameters != nullptr)
        applyParameters();

    stampDeviceSelection (true);
    settleTicks = 0;
    workspace.endGesture();
    return true;
}

/** Handles a change of the device parameter by the player or the host, which also ends the wait for a missing device.
    Returns false when the parameter has not changed. */
bool DeviceSelection::followChoice()
{
    if (same (liveValue (parameters, ids::preampDevice), stampedDevice))
        return false;

    block.forgetMissingDevice();
    if (deviceParameterFor (block.currentIndex()) != deviceIndex())
        block.select (deviceIndex());
    workspace.amend ([this] { stampDeviceSelection (true); });
    settleTicks = 0;
    return true;
}

/** Mutes the amplifier until the library has the device, instead of playing another one. */
void DeviceSelection::setMissingDevice (const juce::String& missingDevice)
{
    if (block.missingDeviceId == missingDevice && block.currentIndex() == deviceIndex())
        return;

    block.missingDeviceId = missingDevice;
    block.select (deviceIndex());
}

juce::String DeviceSelection::dialPositionName (int dial, float value) const
{
    const auto controls = block.rig.selectedControls();
    if (! juce::isPositiveAndBelow (dial, static_cast<int> (controls.size())))
        return {};

    const auto* position = mossgate::rigplayer::positionAt (controls[static_cast<std::size_t> (dial)], value);
    return position == nullptr ? juce::String() : platform::textOf (position->value);
}

void DeviceSelection::stamp (const juce::Identifier& property, const juce::String& text)
{
    if (text.isEmpty())
        parameters.state.removeProperty (property, nullptr);
    else
        parameters.state.setProperty (property, text, nullptr);
}

void DeviceSelection::stampIdentity()
{
    const auto& pack = block.selectedPack();
    stamp (properties::deviceIdentity, pack == nullptr ? juce::String() : platform::textOf (pack->identity()));
}

void DeviceSelection::stampDialPosition (int dial)
{
    const auto value = dialValue (dial);
    stamp (properties::dialPosition (dial), dialPositionName (dial, value));
    stampedDials[static_cast<std::size_t> (dial)] = value;
}

bool DeviceSelection::stampDeviceSelection (bool moveToEnd)
{
    if (deviceIndex() != deviceParameterFor (block.currentIndex()))
        return false;

    if (block.missingDeviceId.isNotEmpty())
    {
        // The names of its dial positions are unknown while the device is missing.
        stamp (properties::deviceName, block.missingDeviceId);
        stampValues();
        return true;
    }

    stamp (properties::deviceName, block.deviceName());
    stampIdentity();
    stampedDevice = liveValue (parameters, ids::preampDevice);

    for (int i = 0; i < dialCount; ++i)
    {
        if (moveToEnd)
            parameters.state.removeProperty (properties::dialPosition (i), nullptr);
        stampDialPosition (i);
    }

    return true;
}

void DeviceSelection::apply (const std::vector<Repair>& repairs)
{
    for (const auto& [id, value, stamped] : repairs)
    {
        auto* parameter = parameters.getParameter (id);
        parameter->setValueNotifyingHost (parameter->convertTo0to1 (value));
        stamped = liveValue (parameters, id);
    }
}

bool DeviceSelection::rescanDevices (juce::Array<Pack> devices)
{
    followChoice(); // a choice made since the last tick belongs to the old list

    const auto wasMissing = block.missingDeviceId.isNotEmpty();
    const auto name = wasMissing ? block.missingDeviceId : block.deviceName();
    const auto& state = parameters.state;
    const auto identity = state[properties::deviceName] == name ? state[properties::deviceIdentity].toString() : "";
    const auto index = deviceIndex();

    block.devices = std::move (devices);
    const auto found = name.isEmpty() ? -1 : findDevice (block.devices, name, identity);

    block.missingDeviceId = found >= 0 ? juce::String() : name; // the device plays again when it reappears
    block.selectAgain (found >= 0 ? found : index);

    if (found >= 0 && deviceParameterFor (found) != index)
    {
        workspace.beginEdit();
        apply ({ { ids::preampDevice, static_cast<float> (deviceParameterFor (found)), stampedDevice } });
        workspace.endEdit (Workspace::Edit::repair);
    }
    readDeviceSelection();

    const auto stored = storedDevice();
    return (wasMissing && found >= 0) || (stored >= 0 && stored != block.playingIndex());
}

void DeviceSelection::followState()
{
    settleTicks = settleTime;
    isNewState = true;
    stampValues();

    const auto name = parameters.state[properties::deviceName].toString();
    if (name.isNotEmpty() && storedDevice() < 0)
        setMissingDevice (name);
    else
        block.forgetMissingDevice();

    if (const auto found = storedDevice(); found >= 0 && (found != block.currentIndex() || block.isBroken()))
        block.select (found);
}

bool DeviceSelection::matchesParameter() const
{
    return deviceParameterFor (block.currentIndex()) == deviceIndex();
}

/** Selects the device that the state names. Returns false when it is missing. */
bool DeviceSelection::resolveDevice (std::vector<Repair>& repairs)
{
    const auto name = parameters.state[properties::deviceName].toString();
    if (name.isEmpty())
    {
        block.forgetMissingDevice();
        return true;
    }

    const auto found = storedDevice();
    if (found < 0)
    {
        setMissingDevice (name);
        return false;
    }

    if (block.currentIndex() != found)
        block.select (found);
    if (deviceParameterFor (found) != deviceIndex())
        repairs.push_back ({ ids::preampDevice, static_cast<float> (deviceParameterFor (found)), stampedDevice });
    return true;
}

/** Compares the dial with the name of its position in the state. Returns false while the device is not there yet. */
bool DeviceSelection::resolveDial (int dial, std::vector<Repair>& repairs)
{
    const auto name = parameters.state[properties::dialPosition (dial)].toString();
    if (name.isEmpty() || dialPositionName (dial, dialValue (dial)) == name)
        return true;

    const auto controls = block.rig.selectedControls();
    if (! juce::isPositiveAndBelow (dial, static_cast<int> (controls.size())))
        return block.rig.isActive();

    const auto slot = static_cast<std::size_t> (dial);
    if (const auto wanted = mossgate::rigplayer::dialFor (controls[slot], name.toStdString()))
        repairs.push_back ({ dialId (dial), static_cast<float> (*wanted), stampedDials[slot] });
    return true;
}

void DeviceSelection::syncDeviceParameters()
{
    if (followChoice() || settleTicks == 0)
        return;
    --settleTicks;

    std::vector<Repair> repairs;
    auto resolved = resolveDevice (repairs);

    // The names of the dial positions are unknown until the device is there.
    for (int i = 0; i < dialCount && resolved; ++i)
    {
        if (! same (dialValue (i), stampedDials[static_cast<std::size_t> (i)]))
            stampDialPosition (i);
        else
            resolved = resolveDial (i, repairs);
    }

    if (! repairs.empty())
    {
        workspace.beginEdit();
        apply (repairs);
        workspace.endEdit (Workspace::Edit::repair);
    }

    if (resolved)
        settleTicks = 0;
}

void DeviceSelection::readDeviceSelection()
{
    // Until a new state has settled, syncDeviceParameters() handles changes.
    if (followChoice() || settleTicks > 0)
        return;

    // The parameter's number alone would mean another device as soon as the library changes.
    if (! parameters.state.hasProperty (properties::deviceName) && block.deviceName().isNotEmpty())
        workspace.amend ([this] { stampDeviceSelection (false); });

    // States of older versions hold only the name. Add the identity: another device may get the same name later.
    if (std::exchange (isNewState, false) && ! parameters.state.hasProperty (properties::deviceIdentity))
        workspace.amend ([this] { stampIdentity(); });

    std::vector<int> turned;
    for (int i = 0; i < dialCount; ++i)
        if (! same (dialValue (i), stampedDials[static_cast<std::size_t> (i)]))
            turned.push_back (i);

    if (! turned.empty())
        workspace.amend (
            [&]
            {
                for (const auto dial : turned)
                    stampDialPosition (dial);
            });
}

} // namespace wrenamp
