#pragma once

#include <map>

#include "actors/actor_state.h"
#include "engine/render/renderer.h"
#include "ui/crests/pledge_emblem_cache.h"

namespace orvessa {

class ActorFades;
struct ClientState;
struct WorldEntity;

// The emblems of clans on the bodies of those who serve them. Which material of a body shows one stands in
// NpcMeshPlacement; until the emblem has come, and without one, that keeps its own picture. Main thread.
class WorldEmblems {
 public:
  WorldEmblems(const ClientState& client, const ActorState& actors, ActorFades& fades);

  // A new body. `slot` is the material's, or -1.
  void Register(const WorldEntity& npc, SceneObject& body, int slot);
  // Once a store has taken the packet.
  void Observe(ByteSpan packet);
  // All that were fetched. Nobody may be in the world.
  void Forget() { emblems.Begin({}, 0); }

 private:
  struct EmblemView {
    Ref<SceneObject> model;
    Ref<Renderer> renderer;
    Ref<Material> source, applied;
    std::size_t slot = 0;
  };

  static Renderer* EmblemRenderer(const SceneObject& model, std::size_t slot);
  bool EmblemLive(int id, const EmblemView& view) const;
  void RefreshEmblem(const WorldEntity& npc, EmblemView& view);
  void EmblemReady(std::int32_t crestId);
  bool EmblemInUse(std::int32_t crestId) const;

  const ClientState& client;
  const ActorState& actors;
  ActorFades& fades;
  std::map<int, EmblemView> views;  // by the actor's id
  // What a renderer had before it showed an emblem: a body from the pool may still wear one.
  std::map<Ref<Renderer>, Ref<Material>> sources;
  PledgeEmblemCache emblems;
  Subscription ready;
};

}  // namespace orvessa
