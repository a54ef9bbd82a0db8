#pragma once

#include <optional>

#include "actors/mounts/actor_attachment_visual.h"
#include "actors/mounts/native_mount_bank.h"

namespace orvessa {

class ActorDresser;
class ActorTemplates;
class ContentHost;
struct ActorState;
struct ClientState;

// Keeps the mounts, agathions and cubics of all shown players up to date, and finds their models.
class ActorAttachments {
 public:
  ActorAttachments(const ClientState& client, ActorState& actors, const ContentHost& host, ActorTemplates& templates,
                   const ActorDresser& dresser);

  // Once a frame.
  void UpdateAttachments();
  // Called after the avatars have been removed.
  void ResetAttachments() { nativeMounts.reset(); }

  std::string ResolveMountModel(int npc) const;
  // Returns the delivered template or else the built-in one. Also used for ships.
  Task<Ref<SceneObject>> MountTemplate(std::string modelId, CancelToken token);

  AttachmentSources sources;  // `makeCubic` is for the effects to set

 private:
  const ClientState& client;
  ActorState& actors;
  const ContentHost& host;
  ActorTemplates& templates;
  std::optional<NativeMountBank> nativeMounts;
};

}  // namespace orvessa
