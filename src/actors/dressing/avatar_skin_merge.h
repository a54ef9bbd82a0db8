#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "actors/dressing/merged_meshes.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "runtime/event.h"

namespace orvessa {

// Draws the body and all that it wears with one renderer, and with one draw for each material.
class AvatarSkinMerge final : public Component {
 public:
  static constexpr int MinimumParts = 2;

  // Changes whenever the renderers of any avatar change.
  static int Revision() { return revision; }
  // Why a skin cannot be merged. Empty: it can.
  static std::string_view Reason(const SkinnedRenderer& skin);

  // Merges everything drawn below `model`, and repeats this whenever the avatar becomes active again.
  void Apply(SceneObject& model);
  // Undoes the merge, so that the parts are drawn separately again.
  void Restore();
  // While held, because other code needs the parts' own renderers, Apply is postponed.
  void Hold(bool held);
  // True when the part is disabled only because it is merged.
  bool Hides(const SkinnedRenderer& part) const;

  // Raised when the renderers of this avatar have changed.
  Event<> changed;

  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  bool Merge();
  void Show(std::span<SkinnedRenderer* const> parts, MergedMeshes::Outfit outfit);
  bool Undo();
  void RefreshConsumers();

  static inline int revision = 0;

  Ref<SceneObject> rig;
  Ref<SkinnedRenderer> merged;
  std::vector<Ref<SkinnedRenderer>> hidden;
  std::optional<MergedMeshes::Key> meshKey;
  bool wanted = false, held = false;
};

}  // namespace orvessa
