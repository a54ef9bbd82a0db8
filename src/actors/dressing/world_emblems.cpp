/*
 * Puts clan emblems into one material slot of NPC bodies and takes them out again. Register
 * records a view of the body under the actor's id, and RefreshEmblem then picks the emblem
 * material or the remembered original. Observe feeds emblem chunks to the cache and refreshes a
 * view on NpcInfo, while EmblemReady refreshes the views with the crest that arrived. Both drop a
 * view when they find that its actor or body is no longer shown.
 */
#include "actors/dressing/world_emblems.h"

#include "actors/presence/actor_fades.h"
#include "session/client_state.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

// `emblems` is declared before `ready`, so it exists when the subscription is made and outlives
// it.
WorldEmblems::WorldEmblems(const ClientState& client, const ActorState& actors, ActorFades& fades)
    : client(client),
      actors(actors),
      fades(fades),
      emblems([this](std::int32_t crestId) { return EmblemInUse(crestId); }),
      ready(emblems.Ready.Subscribe([this](std::int32_t crestId) { EmblemReady(crestId); })) {}

void WorldEmblems::Register(const WorldEntity& npc, SceneObject& body, int slot) {
  Renderer* renderer = slot < 0 ? nullptr : EmblemRenderer(body, std::size_t(slot));
  if (!renderer) {
    views.erase(npc.objectId);
    return;
  }
  const Ref<Material> current = renderer->materials[std::size_t(slot)];
  if (!sources.contains(renderer)) {
    // Entries of destroyed renderers are removed before a new one is added, so that the map does
    // not keep growing as bodies go.
    std::erase_if(sources, [](const auto& entry) { return !entry.first; });
    sources.emplace(renderer, current);
  }
  // `applied` starts as the material now on the renderer, not as the source: on a reused body that
  // still shows an emblem the two differ, so RefreshEmblem puts the original back.
  EmblemView& view = views[npc.objectId] = {body, renderer, sources[renderer], current, std::size_t(slot)};
  RefreshEmblem(npc, view);
}

Renderer* WorldEmblems::EmblemRenderer(const SceneObject& model, std::size_t slot) {
  std::vector<Renderer*> renderers;
  model.Collect(renderers, engine::Include::Everything);
  for (Renderer* renderer : renderers) {
    if (slot < renderer->materials.size() && renderer->materials[slot]) return renderer;
  }
  return nullptr;
}

void WorldEmblems::RefreshEmblem(const WorldEntity& npc, EmblemView& view) {
  Ref<Material> material = view.source;
  if (npc.npcLargeCrestId > 0 && view.source) {
    emblems.Begin(client.session, client.selectedAccountWorld);
    if (emblems.Get(npc.npcLargeCrestId, npc.npcPledgeId, client.clock.Now())) {
      if (Material* copy = emblems.MaterialFor(npc.npcLargeCrestId, view.source)) material = copy;
    }
  }
  // Without a change of material, a running fade is left alone.
  if (!material || material == view.applied) return;
  // A running fade would restore the old material at its end.
  if (const SceneObject* avatar = view.model->Parent()) fades.Cancel(*avatar);
  if (view.slot >= view.renderer->materials.size()) return;
  view.renderer->materials[view.slot] = view.applied = material;
}

bool WorldEmblems::EmblemLive(int id, const EmblemView& view) const {
  const ShownActor* shown = actors.Find(id);
  // The actor may have received another body since Register, so its current one is compared.
  return view.model && view.renderer && shown && shown->body == view.model;
}

void WorldEmblems::EmblemReady(std::int32_t crestId) {
  for (auto entry = views.begin(); entry != views.end();) {
    auto& [id, view] = *entry;
    const WorldEntity* npc = client.stores.world.Find(id);
    if (!npc || !EmblemLive(id, view)) {
      entry = views.erase(entry);
      continue;
    }
    if (npc->npcLargeCrestId == crestId) RefreshEmblem(*npc, view);
    ++entry;
  }
}

bool WorldEmblems::EmblemInUse(std::int32_t crestId) const {
  return std::ranges::any_of(views, [&](const auto& entry) {
    const WorldEntity* npc = client.stores.world.Find(entry.first);
    return npc && npc->npcLargeCrestId == crestId && EmblemLive(entry.first, entry.second);
  });
}

void WorldEmblems::Observe(ByteSpan packet) {
  // The id takes bytes 1 to 4, so at least five bytes are needed.
  if (packet.size() <= 4) return;
  if (PledgeEmblemAssembler::IsChunk(packet)) {
    emblems.Begin(client.session, client.selectedAccountWorld);
    emblems.Accept(packet);
    return;
  }
  if (WirePacket::Opcode(packet) != WorldOpcode::NpcInfo) return;
  const auto found = views.find(WirePacket::Int32At(packet, 1));
  if (found == views.end()) return;
  const WorldEntity* npc = client.stores.world.Find(found->first);
  if (npc && EmblemLive(found->first, found->second)) {
    RefreshEmblem(*npc, found->second);
  } else {
    views.erase(found);
  }
}

}  // namespace orvessa
