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

  // Changes whenever any avatar is drawn by other renderers than before.
  static int Revision() { return revision; }
  // Why a skin cannot be merged. Empty: it can.
  static std::string_view Reason(const SkinnedRenderer& skin);

  // Merges what is drawn below `model` now, and again whenever the avatar comes back after it was inactive.
  void Apply(SceneObject& model);
  // The parts draw themselves again.
  void Restore();
  // While something else needs the parts' own renderers, Apply is only remembered, and carried out afterwards.
  void Hold(bool held);
  // The part is switched off only because it is merged.
  bool Hides(const SkinnedRenderer& part) const;

  // This avatar is drawn by other renderers than before.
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
