#pragma once

#include "state/olympiad/observation_store.h"
#include "state/outstanding.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Tracks whether the player watches or fights in the arena, and how he leaves it. Receives each packet first.
class CombatWorld final : public WindowFeature {
 public:
  static constexpr double ExitSeconds = 5;

  using WindowFeature::WindowFeature;

  // Asks the server to end the observation.
  Task<> LeaveObservation();
  // Forgets the observation without waiting for the server.
  void DismissObservation();
  // To be called once a frame.
  void ObserveExit();

  const ObservationStore& Observation() const { return observation; }
  bool ExitPending() const { return exit.Pending(); }
  bool ExitFailed() const { return exitFailed; }

  int arena = -1;                 // number of the watched arena; -1: not known
  std::function<void()> changed;  // called when the player begins or ceases to watch or to fight
  std::function<bool(std::int32_t npcId, std::string_view html)> takePage;  // returns whether the arena took the page

 private:
  bool Apply(const WorldPacket& packet) override;
  void Teleported() override;
  void Reset() override { DismissObservation(); }
  bool ApplyPage(ByteSpan packet);

  ObservationStore observation;
  Outstanding<bool> exit{ExitSeconds};
  bool exitFailed = false;
};

}  // namespace orvessa
