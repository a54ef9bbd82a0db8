#pragma once

#include "engine/device/device_facts.h"
#include "settings/base.h"

namespace orvessa {

// How many pixels a unit of the interface has on this display.
float DisplayScale(const DeviceFacts& facts);

}  // namespace orvessa
