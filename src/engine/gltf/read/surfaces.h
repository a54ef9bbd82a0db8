#pragma once

#include "engine/gltf/read/json_object.h"

namespace engine::gltf {

constexpr int UvSetCount = 4;
constexpr Sampling UsualSampling{.u = Wrap::Repeat, .v = Wrap::Repeat};

/// Fills the images, textures and materials of the document.
void ReadSurfaces(const JsonObject& root, std::size_t bufferViews, Document& document);

}  // namespace engine::gltf
