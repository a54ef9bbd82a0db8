#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/gltf/read/tree.h"
#include "engine/render/material.h"
#include "engine/render/mesh.h"

namespace engine::gltf {

/// The objects and data of an import.
struct Model {
  /// A texture of the document becomes two where it serves as colour and as data.
  struct TextureForms {
    LoadedImage color, data;
    LoadedImage& As(bool linear) { return linear ? data : color; }
  };

  std::string label;
  std::shared_ptr<const Document> document;  // shared with workers
  Tree tree;
  std::vector<Owned<Texture>> ownTextures;
  std::vector<TextureForms> textures;
  std::vector<Owned<Material>> materials;  // the standard one, if it is there, is the last
  std::vector<Owned<Mesh>> meshes;         // for each geometry of the tree
  std::vector<Owned<Clip>> clips;
};

}  // namespace engine::gltf
