/*
 * Replaces pose-following bounds of skins with a fixed, enlarged box taken from the current pose.
 * Skins already fixed or without a mesh stay as they are.
 */
#include "models/templates/avatar_skin_bounds.h"

#include <algorithm>
#include <vector>

#include "engine/render/renderer.h"

namespace orvessa::AvatarSkinBounds {

void Freeze(SceneObject& original) {
  constexpr float LeastSquaredSize = 1e-10f;
  std::vector<SkinnedRenderer*> skins;
  original.Collect(skins, Include::Everything);
  for (SkinnedRenderer* skin : skins) {
    if (!skin->boundsFollowPose || !skin->mesh) continue;
    const Bounds posed = skin->PosedBounds();
    // Compares the squared diagonal. The negated form also rejects NaN, which would fail every
    // comparison.
    if (!(4 * glm::dot(posed.extents, posed.extents) >= LeastSquaredSize)) continue;
    const SceneObject& space = skin->rootBone ? *skin->rootBone : skin->Owner();
    Bounds box = posed.Under(space.WorldToLocal());
    box.Grow(Margin * std::max({box.extents.x, box.extents.y, box.extents.z}));
    skin->localBounds = box;
    skin->boundsFollowPose = false;
  }
}

}  // namespace orvessa::AvatarSkinBounds
