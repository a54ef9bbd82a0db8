#pragma once

#include <string>
#include <vector>

#include "engine/gltf/read/source_file.h"

namespace engine::gltf {

/// The nodes of an instance. Numbers of nodes are those of the document.
struct Tree {
  struct Node {
    std::string name;  // no sibling has the same; empty: it is not in the scene
    int parent = None;
    int shape = None;  // in `shapes`
    Pose rest;
  };
  /// One mesh of the engine. Bind poses belong to it, so a mesh of the file becomes one for each skin that it is used
  /// with; meshes of the file that differ only in their materials share one.
  struct Geometry {
    int mesh, skin;
  };
  struct Shape {
    int mesh, skin, geometry;
    std::vector<int> materials;
  };

  Tree() = default;
  /// DataError for an invalid index, a cycle of nodes, or a tree that is too deep.
  Tree(const Document& document, const Layout& layout, Allowance& allowance);

  bool Shows(int node) const { return node >= 0 && node < std::ssize(nodes) && !nodes[node].name.empty(); }
  /// The path from the root of an instance to a node of the scene.
  std::string PathOf(int node) const;

  std::vector<Node> nodes;
  std::vector<int> order;  // nodes of the scene: parents first, siblings in their order
  std::vector<Shape> shapes;
  std::vector<Geometry> geometries;
  std::vector<Layout::Skin> skins;
};

/// Makes names unique by appending " 2", " 3" … to repeated ones.
void MakeDistinct(std::span<std::string* const> names);

}  // namespace engine::gltf
