#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "host/models/model_lookup.h"
#include "models/catalogs/world_npc_catalog.h"
#include "settings/base.h"

namespace orvessa {

// Finds the models for an NPC's items, and the joints to attach them to.
class NpcHands {
 public:
  struct Planned {
    int item;
    std::string modelId;
    Ref<SceneObject> anchor;
    float scale;
    bool left;
  };
  struct Plan {
    std::vector<Planned> parts;
    std::vector<std::string> problems;  // reasons for omitted items, each once
  };

  // `binding` may be null.
  NpcHands(SceneObject& rig, WeaponLookup lookup, const WorldNPCBinding* binding);

  Plan PlanFor(int rightItem, int leftItem) const;

 private:
  std::vector<Planned> PartsOf(const ExternalWeaponBinding& weapon, bool leftSlot) const;
  std::vector<SkinnedRenderer*> Skins() const;
  SceneObject* ShieldSocket() const;
  SceneObject& DefaultHand(bool left) const;
  SceneObject& MountedHand(const WorldNPCHandMount& mount, bool left) const;

  Ref<SceneObject> rig;
  WeaponLookup lookup;
  std::optional<WorldNPCHandMount> rightMount, leftMount;
  std::string where;  // end of a message: names the owner of the hands
};

}  // namespace orvessa
