#pragma once

#include <memory>
#include <string_view>

#include "engine/device/network_watch.h"
#include "session/client_state.h"
#include "ui/base.h"

namespace orvessa {

// Adds the diagnosis of the last failed transfer, if that explains the error shown to the player.
void BuildNetworkCard(const Ref<Element>& parent, std::string_view error);

// Provides the diagnosis with the device's network and the state of the game connection, for as long as it lives.
class NetworkStatePublisher {
 public:
  // Without a watch the network counts as a local one.
  explicit NetworkStatePublisher(std::shared_ptr<NetworkWatch> network);
  NetworkStatePublisher(const NetworkStatePublisher&) = delete;
  ~NetworkStatePublisher();

  // Once a frame.
  void Publish(const ClientState& client) const;
};

}  // namespace orvessa
