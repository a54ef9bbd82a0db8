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

// What the login server has promised an account, and the game server checks.
struct Admission {
  packets::KeyPair login, play;

  bool operator==(const Admission&) const = default;
};

struct Ticket {
  std::string value;
  std::int64_t expiresAt;  // in Unix seconds
};

// All that the two servers share. Whoever touches what is not constant holds the gate. Made with make_shared.
struct Realm : std::enable_shared_from_this<Realm> {
  explicit Realm(SandboxOptions options);

  // Lets time pass in the world while somebody is in it, and stops it otherwise. Call it when that has changed.
  void KeepTime();

  Clock& clock;
  const std::string tunnelWorld;

  std::mutex gate;
  bool stopped = false;
  std::vector<Visit*> visits;  // each is here while it runs
  FaultPlan faults;
  std::function<bool(ByteSpan)> intercept;  // may be empty
  std::vector<SandboxWorld> worlds;
  std::string loginNotice;
  Roster roster;
  // Both admit once, and an account has one of each at most.
  std::map<const Account*, Admission> admissions;
  std::map<const Account*, Ticket> tickets;
  World world;

 private:
  Subscription nextTick;
  int tickNumber = 0;
};

}  // namespace orvessa::sandbox
