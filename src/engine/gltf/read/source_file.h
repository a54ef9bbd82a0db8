#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/gltf/add_on.h"
#include "engine/gltf/read/accessor.h"
#include "engine/render/mesh_data.h"

namespace engine::gltf {

/// The positions of a file's data, which its Document does not hold. Every index in it is valid.
struct Layout {
  struct Vertices {                              // accessors
    std::array<int, AttributeCount> attributes;  // by Attribute
    std::vector<std::pair<int, int>> jointsAndWeights;
    auto operator<=>(const Vertices&) const = default;
  };
  enum class Mode { Points, Lines, LineLoop, LineStrip, Triangles, TriangleStrip, TriangleFan };
  struct Primitive {
    Vertices vertices;
    int indices;
    Mode mode;
    auto operator<=>(const Primitive&) const = default;
  };
  struct Skin {
    std::vector<int> joints;
    int bindPoses, skeleton;
  };
  struct Channel {
    int node, times, values;
    AnimationSink::Target target;
    AnimationSink::Between between;
  };
  struct Animation {
    std::string name;
    std::vector<Channel> channels;
  };
  struct Node {
    int rank = 0;  // among its siblings
    bool isInScene = true;
  };

  std::shared_ptr<const Storage> storage;
  std::vector<Accessor> accessors;
  std::vector<std::vector<Primitive>> meshes;
  std::vector<Skin> skins;
  std::vector<Animation> animations;
  std::vector<Node> nodes;
};

struct SourceFile {
  std::shared_ptr<Document> document;
  std::shared_ptr<const Layout> layout;
};

/// Blocks. DataError for a broken file, NotSupportedError for one that needs what the importer does not have.
SourceFile ReadSourceFile(SharedBytes file);

}  // namespace engine::gltf
