#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/scene/scene_object.h"
#include "runtime/task.h"
#include "settings/base.h"

// State of the components that dress an avatar.
namespace orvessa {

enum class AvatarAppearancePhase {
  Unknown,
  Empty,  // there is nothing to put on
  Lookup,
  ModelLoad,
  Bind,
  Ready,
  MissingBinding,  // the content has no model for an item
  MissingCatalog,
  Failed,
};

std::string_view NameOf(AvatarAppearancePhase phase);

// Returns false when the text has been reported before, or when `most` different ones have been. Process-wide; `topic`
// is a literal.
bool FirstTimeSaid(std::string_view topic, std::string text, std::size_t most);

// Gives the inactive template of a weapon, a piece of armor or a look.
using LoadPartTemplate = std::function<Task<Ref<SceneObject>>(std::string modelId, CancelToken)>;

// Interface of the components that hold weapons, for players and NPCs.
class IWeaponModels {
 public:
  // Changes whenever the models were taken away; new ones may follow.
  virtual int Generation() const = 0;
  // Returns null while that hand is empty or hidden.
  virtual SceneObject* WeaponModel(bool left) const = 0;

 protected:
  ~IWeaponModels() = default;
};

}  // namespace orvessa
