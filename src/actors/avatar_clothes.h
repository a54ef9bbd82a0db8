#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "actors/animation/clip_names.h"
#include "engine/scene/scene_object.h"
#include "runtime/task.h"
#include "settings/base.h"
#include "state/world/character_look.h"
#include "state/world/equipment_appearance.h"

namespace orvessa {

class ContentHost;

// Weapons, armour, hair and face on one body. Must be destroyed before the body.
class AvatarClothes {
 public:
  virtual ~AvatarClothes() = default;

  virtual void ObserveLook(CharacterLook look) = 0;
  virtual bool Loading() const = 0;
  // True when a part has failed and it is time to retry.
  virtual bool RetryDue() const = 0;
  // Message for the player about parts that could not be put on; empty when there is none.
  virtual std::string Error() const = 0;
  // Returns the idle clip for this weapon; empty when any idle clip will do. DataError when the clip is missing and has
  // no substitute.
  virtual std::string_view IdleClip(ClipNames names) = 0;
  virtual int WeaponCount() const = 0;
  virtual int ArmorPartCount() const = 0;

  // For the log.
  virtual std::string Describe() const { return {}; }
  virtual std::vector<Ref<SceneObject>> Weapons() const { return {}; }
};

struct DressingOrder {
  Ref<SceneObject> body;
  std::string profile;  // the body's id without its prefix
  EquipmentAppearance appearance;
  CharacterLook look;
  std::function<Task<Ref<SceneObject>>(std::string modelId, CancelToken)> loadPart;
};

// Function that begins to dress a body. Without it bodies keep the look of their models.
using DressAvatar = std::function<std::unique_ptr<AvatarClothes>(DressingOrder)>;

// Dresses a body as in the world, except that every part keeps its own renderer. `host` may be null.
std::unique_ptr<AvatarClothes> DressForPortrait(const ContentHost* host, Clock& clock, const DressingOrder& order);

}  // namespace orvessa
