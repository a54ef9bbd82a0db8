#include "actors/mounts/actor_attachments.h"

#include "actors/dressing/actor_dresser.h"
#include "actors/templates/actor_templates.h"
#include "host/asset_gallery.h"
#include "session/client_state.h"

namespace orvessa {

ActorAttachments::ActorAttachments(const ClientState& client, ActorState& actors, const AssetGallery& host,
                                   ActorTemplates& templates, const ActorDresser& dresser)
    : client(client), actors(actors), host(host), templates(templates) {
  sources.job = std::bind_front(&ActorAttachments::ResolveMountJob, this);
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

std::string ActorAttachments::ResolveMountJob(int npc) const {
  const std::string_view builtIn = NativeMountBank::Job(npc);
  return builtIn.empty() ? host.Lookup().NetworkNPCModel(npc).value_or("") : std::string(builtIn);
}

Task<Ref<SceneObject>> ActorAttachments::MountTemplate(std::string job, CancelToken token) {
  if (host.HasNetworkModel(job)) return templates.EquipmentTemplate(std::move(job), std::move(token));
  if (!nativeMounts) nativeMounts.emplace(*actors.avatars);
  return nativeMounts->Load(std::move(job), std::move(token));
}

}  // namespace orvessa
