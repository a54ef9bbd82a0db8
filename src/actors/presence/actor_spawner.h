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

// Creates and removes avatars, both within a budget per frame. An avatar that cannot be completed is removed again, and
// retried a second later.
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
  enum class Ground { Streamed, Prepared };  // Prepared: while the player is entering the world

  ActorSpawner(const ClientState& client, ActorState& actors, const Helpers& helpers)
      : client(client), actors(actors), with(helpers) {}

  // ---- Creating

  // Once a frame, before Present.
  void BeginFrame() { budget.Reset(); }
  // Creates, changes or keeps the avatar or placeholder of a chosen actor. Returns null unless the avatar already
  // existed.
  ShownActor* Present(WorldEntity& actor);
  // Creates the avatar regardless of the budget, and throws on failure. Creates nothing without the template. Without
  // ground under the own character it creates nothing either, and blocks the player's movement.
  void Spawn(WorldEntity& actor, std::string_view modelId, Ground ground = Ground::Streamed);
  // Passes the actor's equipment to its components, if it has changed.
  void ObserveActorAppearance(const WorldEntity& actor, ShownActor& shown);
  const ActorPublicationBudget& Budget() const { return budget; }
  // Raised when a player is shown with his proper model.
  Event<const WorldEntity&> BodyReady;

  // ---- Removing

  void RemoveVisible(int id);
  void DeferRemoveVisible(int id);
  // Called once a frame: removes the deferred avatars, and those of actors that have left the world.
  void DrainActorRemovals();
  int PendingRemovals() const { return int(pendingRemovals.size()); }
  void ResetNpcLogicalAnchors();
  // Removes all avatars without fading.
  void RemoveAll();

 private:
  struct PendingRemoval {
    int id;
    Ref<SceneObject> avatar;
  };

  void PresentNpcLogicalAnchor(const WorldEntity& npc, std::string_view reason);
  bool ShowActor(WorldEntity& actor, std::string_view modelId);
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
