#pragma once

#include <gmock/gmock.h>

#include <deque>

#include "sandbox/player/sandbox_player.h"
#include "sandbox/sandbox_servers.h"
#include "support/await.h"
#include "support/log_lines.h"
#include "support/session/jumping_clock.h"

namespace orvessa {

using support::Await;
using support::Thrown;

inline void WaitUntil(const std::function<bool()>& condition) { MainThread::RunUntil(condition, 60); }

inline std::string RoadName(const testing::TestParamInfo<SandboxRoad>& info) {
  return info.param == SandboxRoad::Direct ? "Direct" : "Tunnelled";
}
inline const auto BothRoads = testing::Values(SandboxRoad::Direct, SandboxRoad::Tunnelled);

// The servers and one player, on a clock that moves only when the test says so.
struct SandboxStage {
  explicit SandboxStage(SandboxRoad road = SandboxRoad::Direct, SandboxOptions options = {})
      : road(road), servers(OnClock(std::move(options))) {}

  SandboxPlayer NewPlayer() { return SandboxPlayer(servers.Transport(road), servers.Host(), servers.Port(road)); }

  void ReachLobby(SandboxPlayer& who) {
    Await(who.SignIn(servers.Login(), Secret(servers.Password())));
    Await(who.ChooseWorld(1));
  }
  void ReachWorld(std::string name = "Мирта") {
    ReachLobby(player);
    Await(player.Enter(std::move(name)));
  }

  // Advances the clock until `done` holds, but only in the world, and never faster than the player hears of it: a slow
  // machine causes no time-out.
  void LiveUntil(const std::function<bool()>& done) {
    WaitUntil([&] {
      if (done()) return true;
      if (!player.InWorld()) return false;
      clock.Advance(0.5);
      Await(player.CatchUp());
      return false;
    });
  }
  void Live(Task<> task) {
    LiveUntil([&] { return task.IsCompleted(); });
    task.Wait();
  }

  // A session's workers read its clock for a moment after its end, so the clocks are never destroyed.
  static support::JumpingClock& NewClock() {
    static std::deque<support::JumpingClock> clocks;
    return clocks.emplace_back();
  }
  SandboxOptions OnClock(SandboxOptions options) {
    options.clock = &clock;
    return options;
  }

  support::JumpingClock& clock = NewClock();
  support::LogLines log;
  const SandboxRoad road;
  SandboxServers servers;
  SandboxPlayer player = NewPlayer();
};

}  // namespace orvessa
