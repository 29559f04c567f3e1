#pragma once

#include "library/DeviceLibrary.h"
#include "library/JsonFields.h"

#include <stdexcept>

namespace wrenamp::device
{

/** Thrown while a manifest is read: it contradicts itself, and no part of it can be trusted. */
struct ManifestRefused : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

/** The tone knobs of a captured device. Knobs that are merely incomplete are left out. Throws ManifestRefused. */
std::vector<DeviceLibrary::ToneControl> readToneControls (const fields::Json& device);

/** The blend knobs of a captured device. Throws ManifestRefused. */
std::vector<DeviceLibrary::Blend> readBlends (const fields::Json& device);

} // namespace wrenamp::device
