#pragma once

#include <vector>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

struct CrowdSlot {
  Ref<SceneObject> bone;
  Mat4 bindPose;
};

// Everything that a template shows, as a single mesh with one part per look. Vertices keep their original coordinates,
// and Uv3 holds their two heaviest slots.
struct CrowdMesh {
  static constexpr int MaximumSlots = 1024;

  // DataError, with the reason, for a template that cannot be drawn so.
  static CrowdMesh Build(const SceneObject& original, Shader& shader);

  Owned<Mesh> mesh;
  std::vector<Owned<Material>> materials;
  std::vector<CrowdSlot> slots;
};

}  // namespace orvessa
