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

// The listening ports. Each connection that comes in becomes a Visit. Made with make_shared.
class Doors final : public WorkerTasks {
 public:
  explicit Doors(std::shared_ptr<Realm> realm) : realm(std::move(realm)) {}

  // The same ports at every call, also after Close. DisposedError for a road that was not opened before that.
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
