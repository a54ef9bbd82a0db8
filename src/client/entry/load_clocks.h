#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "host/world_host.h"
#include "session/client_state.h"

namespace orvessa {

// Measures how long the player waits: for a world that is complete and sharp, and for the body in the lobby. Each
// measurement ends with one line in the log and in the load profile.
class LoadClocks {
 public:
  static constexpr double WorldClockLimit = 120, SharpGrace = 30, CheckInterval = 0.25, FillBurstSeconds = 45;

  struct LobbyView {
    bool contentReady = false, creating = false, loading = false;
    std::string_view model;  // empty while the portrait has no model
  };

  LoadClocks(const ClientState& client, const WorldHost& world) : client(client), world(world) {}

  void BeginWorldClock(std::string kind, Vec3 at);
  // Does nothing if no world clock is running.
  void FinishWorldClock(std::string_view outcome);
  void BeginLobbyClock(std::string kind, std::string detail);

  // Call both once a frame.
  void ObserveWorldClock(int templateLoads);
  void ObserveLobbyClock(const LobbyView& lobby);

 private:
  struct LoadClock {
    using Milestone = std::optional<double>;  // seconds since the start

    std::string kind, detail;
    double started = 0, lastCheck = 0;
    Milestone ready, view, circle, actors, sharp, content;
    int checks = 0, frames = 0;
    int viewPeak = 0, circlePeak = 0, actorsPeak = 0;
  };

  LoadClock Start(std::string kind, std::string detail) const;
  bool FillBurstDue() const;
  void CheckMilestones(LoadClock& clock, int templateLoads, double elapsed) const;
  static void Write(const LoadClock& clock, std::string_view outcome, std::string_view figures);

  const ClientState& client;
  const WorldHost& world;
  std::optional<LoadClock> worldClock, lobbyClock;
  bool lobbyClockCreating = false;
};

}  // namespace orvessa
