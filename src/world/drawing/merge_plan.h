#pragma once

#include <map>
#include <string_view>
#include <vector>

#include "engine/render/renderer.h"
#include "settings/base.h"

namespace orvessa {

// Groups of renderers below a root that can be drawn together: same material or atlas, and the same cell of the ground.
class MergePlan {
 public:
  static constexpr float CellSize = 8, DenseRadius = 4;
  static constexpr int DenseTriangles = 1500;
  static constexpr std::string_view PackShaderName = "OrvessaAndroid/PackObject", AtlasKeyword = "_PACK_ATLAS";

  struct Part {
    Ref<Mesh> mesh;
    std::size_t slot;
    Mat4 place;  // in the root's space
    Ref<Material> material;
    bool mirrored;
  };
  struct Group {
    Ref<Material> material;
    bool atlas;  // the material stands for all that differ from it in slice and tint only
    int layer;
    bool castsShadows, receivesShadows;
    std::vector<Part> parts;
  };

  explicit MergePlan(const SceneObject& root);

  std::vector<Group> groups;
  std::vector<Ref<MeshRenderer>> sources;
  std::vector<Ref<MeshRenderer>> mixed;  // the sources that also have blended slots
  int primitives = 0;

 private:
  using GroupKey = std::tuple<const Material*, bool, int, bool, bool, float, float>;

  std::string_view Rejection(const MeshRenderer& renderer) const;
  bool Collect(MeshRenderer& renderer, bool joinOnly);
  Material* AtlasOf(Material& material);

  const Mat4 toRoot;
  const bool atlasMode;
  const Material* hidden;
  std::map<GroupKey, std::size_t> groupOf;
  std::map<const Material*, Material*> atlasOf;
  std::vector<Material*> atlases;
};

bool IsBlended(const Ref<Material>& material);

}  // namespace orvessa
