#pragma once

#include "engine/device/device_facts.h"
#include "settings/base.h"

namespace orvessa {

// How many pixels a unit of the interface has on this display.
float DisplayScale(const DeviceFacts& facts);

// The value of the player's interface scale that leaves the display's own scale unchanged.
float NeutralInterfaceScale(const DeviceFacts& facts);
// The highest value of the player's interface scale with which the HUD has enough room on this display, whose own scale
// is `displayScale`. May be outside the range of the setting.
float HighestInterfaceScale(const DeviceFacts& facts, float displayScale);

}  // namespace orvessa
