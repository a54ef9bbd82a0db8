/*
 * Each frame the code here looks up the world entity of the shown actors that have an attachment
 * visual, and passes it to that visual, first to Observe and then to Step. The visuals fetch
 * models through the callbacks bound in the constructor, which prefer a built-in id but load a
 * delivered model when the host has one.
 */
#include "actors/mounts/actor_attachments.h"

#include "actors/dressing/actor_dresser.h"
#include "actors/templates/actor_templates.h"
#include "host/content_host.h"
#include "session/client_state.h"

namespace orvessa {

ActorAttachments::ActorAttachments(const ClientState& client, ActorState& actors, const ContentHost& host,
                                   ActorTemplates& templates, const ActorDresser& dresser)
    : client(client), actors(actors), host(host), templates(templates) {
  // The callbacks keep the addresses of this object and the dresser, so neither may move while
  // they are in use.
  sources.modelId = std::bind_front(&ActorAttachments::ResolveMountModel, this);
  sources.load = std::bind_front(&ActorAttachments::MountTemplate, this);
  sources.scale = std::bind_front(&ActorDresser::NpcScale, &dresser);
}

void ActorAttachments::UpdateAttachments() {
  const double now = client.clock.Now();
  for (auto& [id, shown] : actors.visible) {
    ActorAttachmentVisual* visual = shown.view.attachments.Get();
    const WorldEntity* actor = visual ? client.stores.world.Find(id) : nullptr;
    if (!actor) continue;
    visual->Observe(*actor, sources, now);
    visual->Step(now);
  }
}

std::string ActorAttachments::ResolveMountModel(int npc) const {
  const std::string_view builtIn = NativeMountBank::ModelId(npc);
  return builtIn.empty() ? host.Lookup().NetworkNPCModel(npc).value_or("") : std::string(builtIn);
}

Task<Ref<SceneObject>> ActorAttachments::MountTemplate(std::string modelId, CancelToken token) {
  if (host.HasNetworkModel(modelId)) return templates.EquipmentTemplate(std::move(modelId), std::move(token));
  // Created at the first built-in request, also after a reset.
  if (!nativeMounts) nativeMounts.emplace(*actors.avatars);
  return nativeMounts->Load(std::move(modelId), std::move(token));
}

}  // namespace orvessa
