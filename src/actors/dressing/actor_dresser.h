#pragma once

#include <functional>
#include <string_view>

#include "actors/dressing/avatar_appearance.h"

namespace orvessa {

class AssetGallery;
struct WorldEntity;

struct PlayerDressing {
  const AssetGallery* host;  // without one, the built-in bindings hold
  Clock& clock;
  std::string_view profile;
  LoadPartTemplate loadPart;
  bool mergeSkins = true;
};

// Adds AvatarEquipment and AvatarArmor: for the world and for the portrait alike.
void AddPlayerDressing(SceneObject& avatar, SceneObject& body, const PlayerDressing& how);

// Gives a new avatar the components that dress it, with the bindings of the content that is bound now. Whoever shows
// the avatar then tells them what to wear. It outlives the avatars.
class ActorDresser {
 public:
  ActorDresser(const AssetGallery& host, Clock& clock, LoadPartTemplate playerParts, LoadPartTemplate npcParts);

  // Adds AvatarEquipment, AvatarArmor and AvatarSkinMerge. InvalidOperationError while the bindings are still loading.
  void DressPlayer(SceneObject& avatar, SceneObject& body, std::string_view profile) const;
  // Adds NpcEquipment, and gives the body the size and the turn that its binding asks for.
  void DressNpc(SceneObject& avatar, SceneObject& body, const WorldEntity& npc) const;
  // How large the model of an NPC template is drawn; 0 without a binding.
  float NpcScale(int templateId) const;

  // Told of every NPC's body, with the slot of the material that shows its clan's emblem, or -1. Without it no emblem
  // is shown.
  std::function<void(const WorldEntity& npc, SceneObject& body, int slot)> showEmblem;

 private:
  const AssetGallery& host;
  Clock& clock;
  LoadPartTemplate playerParts, npcParts;
};

}  // namespace orvessa
