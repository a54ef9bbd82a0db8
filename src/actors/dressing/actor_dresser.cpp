/*
 * Adds the equipment components to a new avatar and hands them the lookups that turn items into
 * models. Players and NPCs take separate paths. Where the host offers no weapon lookup, NPCs fall
 * back on the local bindings, and an NPC's body is also scaled, turned and offered to the emblem
 * callback.
 */
#include "actors/dressing/actor_dresser.h"

#include "actors/dressing/avatar_armor.h"
#include "actors/dressing/avatar_equipment.h"
#include "actors/dressing/npc_equipment.h"
#include "actors/dressing/npc_mesh_placement.h"
#include "host/content_host.h"
#include "models/catalogs/world_npc_catalog.h"
#include "state/world/world_entity.h"

namespace orvessa {

ActorDresser::ActorDresser(const ContentHost& host, Clock& clock, LoadPartTemplate playerParts,
                           LoadPartTemplate npcParts)
    : host(host), clock(clock), playerParts(std::move(playerParts)), npcParts(std::move(npcParts)) {}

void ActorDresser::DressPlayer(SceneObject& avatar, SceneObject& body, std::string_view profile) const {
  AddPlayerDressing(avatar, body, {&host, clock, profile, playerParts});
}

void ActorDresser::DressNpc(SceneObject& avatar, SceneObject& body, const WorldEntity& npc) const {
  const ModelLookup& models = host.Lookup();
  const WorldNPCBinding* binding = models.NetworkNPCAppearance(npc.templateId);
  WeaponLookup weapons = models.WeaponBindingLookup();
  if (!weapons) {
    // Copies the local binding into the optional; an unknown item gives an empty one.
    weapons = [](int item) {
      const ExternalWeaponBinding* local = AvatarEquipment::LocalWeaponBinding(item);
      return local ? std::optional(*local) : std::nullopt;
    };
  }
  // Remembers the content identity at the time of dressing, so a later call tells whether the
  // content has changed since. The lookup is held by reference and must outlive this function
  // object.
  const auto sameContent = [&models, identity = models.ActiveGameContentIdentity()] {
    return models.ActiveGameContentIdentity() == identity;
  };
  avatar.Add<NpcEquipment>(clock).Initialize(body, npcParts, std::move(weapons), binding, sameContent);

  const std::string_view mesh = binding ? std::string_view(binding->meshReference) : "";
  // Multiplies the present scale, so a body of scale 2 with a draw scale of 1.5 ends at 3, and
  // dressing it twice would scale it twice. Without a binding the scale is 0, and the size stays
  // as it is.
  if (const float scale = NpcScale(npc.templateId); scale > 0) body.SetLocalScale(body.LocalScale() * scale);
  // The correction is multiplied from the left, so it turns the body about its parent's vertical
  // axis, after the body's own rotation.
  if (const float yaw = NpcMeshPlacement::YawCorrection(mesh); yaw != 0)
    body.SetLocalRotation(TurnAbout({0, 1, 0}, yaw) * body.LocalRotation());
  if (showEmblem) showEmblem(npc, body, NpcMeshPlacement::EmblemSlot(mesh));
}

float ActorDresser::NpcScale(int templateId) const {
  const WorldNPCBinding* binding = host.Lookup().NetworkNPCAppearance(templateId);
  return binding ? binding->effectiveDrawScale : 0;
}

void AddPlayerDressing(SceneObject& avatar, SceneObject& body, const PlayerDressing& how) {
  const ContentHost* host = how.host;
  avatar.Add<AvatarEquipment>(how.clock).Initialize(body, how.loadPart,
                                                    host ? host->Lookup().WeaponBindingLookup() : WeaponLookup());
  AvatarArmor& armor = avatar.Add<AvatarArmor>(how.clock);
  armor.mergeSkins = how.mergeSkins;
  armor.Initialize(body, std::string(how.profile), how.loadPart,
                   host ? host->Lookup().ArmorBindingLookup() : ArmorLookup());
  // The callback keeps the pointer to the host, which therefore has to outlive the armour.
  if (host) armor.ConfigureLooks([host](std::string_view modelId) { return host->HasNetworkModel(modelId); });
}

}  // namespace orvessa
