#pragma once

#include <map>

#include "actors/actor_state.h"
#include "engine/render/renderer.h"
#include "ui/crests/pledge_emblem_cache.h"

namespace orvessa {

class ActorFades;
struct ClientState;
struct WorldEntity;

// Clan emblems on the bodies of NPCs that serve a clan. NpcMeshPlacement tells which material of a body shows the
// emblem; it keeps its own picture until the emblem has arrived, and when there is none. Main thread.
class WorldEmblems {
 public:
  WorldEmblems(const ClientState& client, const ActorState& actors, ActorFades& fades);

  // Registers a new body. `slot` is that of the material, or -1.
  void Register(const WorldEntity& npc, SceneObject& body, int slot);
  // Called after a store has taken the packet.
  void Observe(ByteSpan packet);
  // Discards all fetched emblems. The world must be empty.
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
  // Original materials of the renderers, because a body from the pool may still show an emblem.
  std::map<Ref<Renderer>, Ref<Material>> sources;
  PledgeEmblemCache emblems;
  Subscription ready;
};

}  // namespace orvessa
