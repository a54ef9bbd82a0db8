#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "runtime/socket.h"
#include "sandbox/sandbox_servers.h"

namespace orvessa::sandbox {

struct Ports {
  int login = 0, game = 0;
};

// The listening ports. Each incoming connection becomes a Visit. Create it with make_shared.
class Doors final : public WorkerTasks {
 public:
  explicit Doors(std::shared_ptr<Realm> realm) : realm(std::move(realm)) {}

  // Returns the same ports at every call. After Close, throws DisposedError for a road that was never opened.
  Ports Open(SandboxRoad road);
  void Close();

 private:
  std::shared_ptr<Listener> Listen(SandboxRoad road);
  template <class Kind, class... Extra>
  Task<> Welcome(std::shared_ptr<Listener> listener, SandboxRoad road, Extra... extra);

  const std::shared_ptr<Realm> realm;
  std::mutex gate;
  std::map<SandboxRoad, Ports> ports;
  std::vector<std::shared_ptr<Listener>> listeners;
  bool closed = false;
};

}  // namespace orvessa::sandbox
