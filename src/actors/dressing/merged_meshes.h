#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// Merged meshes, each shared by everybody who wears the same parts. There is one cache per scene, which is destroyed
// with it. Main thread.
class MergedMeshes {
 public:
  static constexpr int IdleMeshLimit = 64;

  struct Key {
    std::uint64_t meshes, layout;
    auto operator<=>(const Key&) const = default;
  };
  struct Outfit {
    Key key;
    Ref<Mesh> mesh;
    std::vector<Ref<SceneObject>> bones;
    std::vector<Ref<Material>> materials;  // one for all parts that are drawn alike
  };

  // Returns nothing when the parts' weights do not fit their bones or vertices. Each rented mesh must be returned once.
  static std::optional<Outfit> Rent(std::span<SkinnedRenderer* const> parts);
  static void Return(Key key);
  // Drops the meshes that nobody wears.
  static void TrimUnused();

  static int Count();
  static int IdleCount();
};

}  // namespace orvessa
