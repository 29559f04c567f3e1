#pragma once

#include "library/DeviceLibrary.h"
#include "library/JsonFields.h"

#include <stdexcept>

namespace wrenamp::device
{

/** Thrown when a manifest contradicts itself. The whole manifest is rejected then. */
struct ManifestRefused : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

/** Reads the tone controls of a captured device. Incomplete controls are skipped. Throws ManifestRefused. */
std::vector<DeviceLibrary::ToneControl> readToneControls (const fields::Json& device);

/** Reads the blend knobs of a captured device. Throws ManifestRefused. */
std::vector<DeviceLibrary::Blend> readBlends (const fields::Json& device);

} // namespace wrenamp::device
