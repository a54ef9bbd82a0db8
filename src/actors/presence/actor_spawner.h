#pragma once

#include <deque>
#include <map>
#include <set>
#include <string>

#include "actors/actor_state.h"
#include "actors/motion/avatar_grounding.h"
#include "import/pacing/visual_publication_scheduler.h"

namespace orvessa {

class ActorDresser;
class ActorFades;
class ActorMotion;
class ActorTemplates;
class ClipChoice;
class CrowdTier;
struct ClientState;

// Gives actors their avatars and takes them away, both within a budget for each frame. One that cannot be put together
// is taken apart again, and tried a second later.
class ActorSpawner {
 public:
  static constexpr int ActorRemovalsPerFrame = 8;
  static constexpr double RemovalSecondsPerFrame = 0.001, RetrySeconds = 1;

  struct Helpers {
    ActorTemplates& templates;
    const ActorDresser& dresser;
    GroundHeightCache& heights;
    ActorMotion& motion;
    ClipChoice& clips;
    ActorFades& fades;
    CrowdTier& crowd;
  };
  enum class Ground { Streamed, Prepared };  // the second while the world is being entered

  ActorSpawner(const ClientState& client, ActorState& actors, const Helpers& helpers)
      : client(client), actors(actors), with(helpers) {}

  // ---- Coming

  // Once a frame, before Present.
  void BeginFrame() { budget.Reset(); }
  // Makes, changes or keeps what stands for a chosen actor. Null unless that is an avatar that was there already.
  ShownActor* Present(WorldEntity& actor);
  // Outside any budget; throws what goes wrong. Does nothing without the template, or the own character's ground.
  void Spawn(WorldEntity& actor, std::string_view job, Ground ground = Ground::Streamed);
  // Tells its components what it wears, if that has changed.
  void ObserveActorAppearance(const WorldEntity& actor, ShownActor& shown);
  const ActorPublicationBudget& Budget() const { return budget; }
  // A player is shown with the model that is meant for him.
  Event<const WorldEntity&> BodyReady;

  // ---- Going

  void RemoveVisible(int id);
  void DeferRemoveVisible(int id);
  // Once a frame: the deferred ones, and all others whom the world no longer has.
  void DrainActorRemovals();
  int PendingRemovals() const { return int(pendingRemovals.size()); }
  void ResetNpcLogicalAnchors();
  // Without fades.
  void RemoveAll();

 private:
  struct PendingRemoval {
    int id;
    Ref<SceneObject> avatar;
  };

  void PresentNpcLogicalAnchor(const WorldEntity& npc, std::string_view reason);
  bool PublishActor(WorldEntity& actor, std::string_view job);
  void Assemble(WorldEntity& actor, SceneObject& original, ShownActor& shown);
  void RetireAvatar(ShownActor shown);
  bool StillPending(const PendingRemoval& removal) const;
  template <class F>
  void RemoveWhere(F unwanted);
  void WarnOnce(std::string text);

  const ClientState& client;
  ActorState& actors;
  const Helpers with;
  ActorPublicationBudget budget;
  SoleCache soles;
  std::deque<PendingRemoval> pendingRemovals;
  std::map<int, double> retryAt;
  std::set<std::string> warned;
};

}  // namespace orvessa
