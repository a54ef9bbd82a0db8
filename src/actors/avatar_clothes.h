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

class AssetGallery;

// Weapons, armour, hair and face on one body. It ends before the body does.
class AvatarClothes {
 public:
  virtual ~AvatarClothes() = default;

  virtual void ObserveLook(CharacterLook look) = 0;
  virtual bool Loading() const = 0;
  // A part has failed, and it is time to try again.
  virtual bool RetryDue() const = 0;
  // What could not be put on, for the player. Empty: nothing.
  virtual std::string Error() const = 0;
  // The clip in which one waits with this weapon. Empty: any idle clip will do. DataError when none may stand in.
  virtual std::string_view IdleClip(ClipNames names) = 0;
  virtual int WeaponCount() const = 0;
  virtual int ArmorPartCount() const = 0;

  // For the log.
  virtual std::string Describe() const { return {}; }
  virtual std::vector<Ref<SceneObject>> Weapons() const { return {}; }
};

struct DressingOrder {
  Ref<SceneObject> body;
  std::string profile;  // the body's job without its prefix
  EquipmentAppearance appearance;
  CharacterLook look;
  std::function<Task<Ref<SceneObject>>(std::string job, CancelToken)> loadPart;
};

// Begins to dress a body. Where there is no such function, bodies stay as their models show them.
using DressAvatar = std::function<std::unique_ptr<AvatarClothes>(DressingOrder)>;

// As in the world, but every part keeps its own renderer. `host` may be null.
std::unique_ptr<AvatarClothes> DressForPortrait(const AssetGallery* host, Clock& clock, const DressingOrder& order);

}  // namespace orvessa
