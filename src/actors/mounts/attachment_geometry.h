#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Simple coloured shapes for objects without a model. It owns their meshes and materials, and must outlive them.
class AttachmentGeometry {
 public:
  enum class Primitive { Cube, Capsule, Sphere };
  struct Fallback {
    SceneObject &mount, &seat;
  };

  SceneObject& Part(SceneObject& parent, Primitive shape, std::string name, Vec3 scale, Color color);
  Fallback Mount(SceneObject& parent, bool flying);
  static Color CubicColor(int id);

 private:
  Ref<Material> MaterialOf(Color color);

  std::array<Owned<Mesh>, 3> meshes;
  std::vector<std::pair<Color, Owned<Material>>> materials;
};

}  // namespace orvessa
