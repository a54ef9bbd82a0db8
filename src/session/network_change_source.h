#pragma once

#include <cstdint>

namespace orvessa {

// The device's network, for any thread.
class INetworkChangeSource {
 public:
  virtual ~INetworkChangeSource() = default;
  // Changes whenever the network does: a new one, a lost one, another one.
  virtual std::int64_t Generation() = 0;
  virtual bool Connected() = 0;
};

}  // namespace orvessa
