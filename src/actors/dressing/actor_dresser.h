#pragma once

#include <functional>
#include <string_view>

#include "actors/dressing/avatar_appearance.h"

namespace orvessa {

class ContentHost;
struct WorldEntity;

struct PlayerDressing {
  const ContentHost* host;  // without a host the built-in bindings are used
  Clock& clock;
  std::string_view profile;
  LoadPartTemplate loadPart;
  bool mergeSkins = true;
};

// Adds AvatarEquipment and AvatarArmor: for the world and for the portrait alike.
void AddPlayerDressing(SceneObject& avatar, SceneObject& body, const PlayerDressing& how);

// Adds the components that dress a new avatar, with the bindings of the current content. The caller then tells them
// what to wear. Must outlive the avatars.
class ActorDresser {
 public:
  ActorDresser(const ContentHost& host, Clock& clock, LoadPartTemplate playerParts, LoadPartTemplate npcParts);

  // Adds AvatarEquipment, AvatarArmor and AvatarSkinMerge. InvalidOperationError while the bindings are still loading.
  void DressPlayer(SceneObject& avatar, SceneObject& body, std::string_view profile) const;
  // Adds NpcEquipment, and applies the size and rotation from the NPC's binding.
  void DressNpc(SceneObject& avatar, SceneObject& body, const WorldEntity& npc) const;
  // Scale of the model of an NPC template; 0 without a binding.
  float NpcScale(int templateId) const;

  // Called for every NPC's body with the slot of the material that shows its clan's emblem, or -1. Without this
  // callback no emblems are shown.
  std::function<void(const WorldEntity& npc, SceneObject& body, int slot)> showEmblem;

 private:
  const ContentHost& host;
  Clock& clock;
  LoadPartTemplate playerParts, npcParts;
};

}  // namespace orvessa
