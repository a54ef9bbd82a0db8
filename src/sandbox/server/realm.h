#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "sandbox/packets/handshake_packets.h"
#include "sandbox/server/fault_plan.h"
#include "sandbox/server/roster.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {

class Visit;

// The keys that the login server has given to an account, and that the game server checks.
struct Admission {
  packets::KeyPair login, play;

  bool operator==(const Admission&) const = default;
};

struct Ticket {
  std::string value;
  std::int64_t expiresAt;  // in Unix seconds
};

// The state that both servers share. Everything that is not constant is guarded by `gate`. Create it with make_shared.
struct Realm : std::enable_shared_from_this<Realm> {
  explicit Realm(SandboxOptions options);

  // Runs the world's clock while somebody is in it. To be called when the first enters or the last leaves.
  void KeepTime();

  Clock& clock;
  const std::string tunnelWorld;

  std::mutex gate;
  bool stopped = false;
  std::vector<Visit*> visits;  // the running visits
  FaultPlan faults;
  std::function<bool(ByteSpan)> intercept;  // may be empty
  std::vector<SandboxWorld> worlds;
  std::string loginNotice;
  Roster roster;
  // Each admits a player once. An account has at most one of each.
  std::map<const Account*, Admission> admissions;
  std::map<const Account*, Ticket> tickets;
  World world;

 private:
  Subscription nextTick;
  int tickNumber = 0;
};

}  // namespace orvessa::sandbox
