#pragma once

#include <string_view>

#include "engine/device/device.h"
#include "session/client_state.h"
#include "ui/base.h"

namespace orvessa {

// Adds the diagnosis of the last failed transfer, if that explains the error which the player is shown.
void BuildNetworkCard(const Ref<Element>& parent, std::string_view error);

// Once a frame: what the diagnosis knows of the game connection and of the device's network.
void PublishNetworkState(const ClientState& client, const Device& device);

}  // namespace orvessa
