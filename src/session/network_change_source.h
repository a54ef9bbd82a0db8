#pragma once

#include <cstdint>

namespace orvessa {

// The state of the device's network. Can be used from any thread.
class INetworkChangeSource {
 public:
  virtual ~INetworkChangeSource() = default;
  // Returns a number that changes whenever the network appears, disappears or is replaced.
  virtual std::int64_t Generation() = 0;
  virtual bool Connected() = 0;
};

}  // namespace orvessa
