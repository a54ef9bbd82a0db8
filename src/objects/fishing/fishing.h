#pragma once

#include "controls/control_context.h"
#include "objects/fishing/fishing_line_pool.h"
#include "session/drain/packet_chain.h"
#include "state/fishing/fishing_store.h"

namespace engine {
class ClipState;
}

namespace orvessa {

class CombatInteraction;

// Asks the server to fish for the player, or to stop that, and shows everybody who fishes with his clips and his line.
class Fishing final : public MainTasks {
 public:
  Fishing(const ControlContext& context, const CombatInteraction& combat)
      : store(context.client.clock), c(context), combat(combat) {}
  ~Fishing() { StopTasks(); }

  bool ApplyFishingPacket(const WorldPacket& packet);
  Task<> RequestFishing(bool start);

  // Returns whether a fishing clip was chosen for the actor.
  bool TryAnimateFishing(const WorldEntity& actor, ShownActor& shown);
  // Call once a frame, after the bones have been posed.
  void UpdateFishingVisuals();
  void ForgetFishingActor(int id);
  // Call when the region changes.
  void InvalidateFishingWater();
  void Reset();

  // ---- For the panel
  bool MayAsk() const { return c.client.InWorld() && !c.Halted() && c.LivingPlayer(); }
  const FishingActor* Own() const { return store.Actor(c.client.stores.world.PlayerId()); }
  bool Observed() const { return Own() && Own()->sessionObserved; }
  bool Asking() const { return sending || awaitedSince; }
  std::string Status() const;
  int LinesDrawn() const { return lines ? lines->ActiveRenderers() : 0; }

  FishingStore store;

 private:
  struct Playing {
    Ref<ClipState> clip;
    std::int64_t revision = 0;
  };

  void WatchRequest();

  const ControlContext c;
  const CombatInteraction& combat;
  bool sending = false;
  std::optional<double> awaitedSince;
  const char* notice = nullptr;
  std::map<int, Playing> playing;
  std::optional<FishingLinePool> lines;
};

}  // namespace orvessa
