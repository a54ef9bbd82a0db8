#pragma once

#include "state/olympiad/observation_state.h"
#include "state/outstanding.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Whether the player watches or fights in the arena, and how he gets out of it. It sees each packet first.
class CombatWorld final : public WindowFeature {
 public:
  static constexpr double ExitSeconds = 5;

  using WindowFeature::WindowFeature;

  // Asks the server to bring him back.
  Task<> LeaveObservation();
  // Forgets the observation, whatever the server says.
  void DismissObservation();
  // Once a frame.
  void ObserveExit();

  const MainObservationState& Observation() const { return observation; }
  bool ExitPending() const { return exit.Pending(); }
  bool ExitFailed() const { return exitFailed; }

  int arena = -1;                 // that he watches; -1: not known
  std::function<void()> changed;  // he has begun or ceased to watch or to fight
  std::function<bool(std::int32_t npcId, std::string_view html)> takePage;  // whether a page was the arena's

 private:
  bool Apply(const WorldPacket& packet) override;
  void Teleported() override;
  void Reset() override { DismissObservation(); }
  bool ApplyPage(ByteSpan packet);

  MainObservationState observation;
  Outstanding<bool> exit{ExitSeconds};
  bool exitFailed = false;
};

}  // namespace orvessa
