#pragma once

#include "engine/gltf/add_on.h"
#include "runtime/demand.h"
#include "settings/base.h"

namespace orvessa {

// Makes an import fail if it uses any picture.
class GeometryOnlyImportAddon final : public gltf::AddOn {
 public:
  void OnDocument(gltf::Import&, gltf::Document& document) override {
    Demand(document.images.empty(), "Geometry-only content cannot request images, textures or samplers");
  }

  std::optional<Task<gltf::LoadedImage>> LoadImage(gltf::ImageRequest) override {
    throw DataError("Geometry-only importer cannot request any image");
  }
};

}  // namespace orvessa
