#pragma once

#include <map>
#include <set>

#include "engine/gltf/read/tree.h"
#include "engine/render/mesh.h"

namespace engine::gltf {

/// Makes the meshes of one file. Vertices shared by several meshes are decoded once, and each mesh takes only those
/// that its triangles use.
class MeshUnpacker {
 public:
  MeshUnpacker(const Layout& layout, std::span<const Tree::Geometry> all, Allowance& allowance);

  /// Makes a mesh in engine space, with a part for each primitive, and checks it. The parts of points and lines are
  /// empty. With a skin the mesh has bones, if its vertices have weights. Blocks; DataError.
  PreparedMesh Unpack(Tree::Geometry geometry, std::string name);

 private:
  class Joiner;
  template <class T>
  using Decoded = std::map<std::pair<const Accessor*, int>, std::vector<T>>;  // with the number of components

  const Layout& layout;
  Allowance& allowance;
  std::set<int> sharedPositions;  // accessors of positions that several meshes use
  Decoded<float> floats;
  Decoded<std::uint32_t> integers;
};

}  // namespace engine::gltf
