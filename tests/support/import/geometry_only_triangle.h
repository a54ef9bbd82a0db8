#pragma once

#include "support/import/textured_files.h"

namespace support {

// A file of plain geometry with its profile and its companion.
struct GeometryOnlyTriangle {
  GeometryOnlyTriangle();

  // One triangle below a turned node; three indices and two bytes of padding.
  static engine::gltf::GlbFile Glb();
  Files At(const std::string& path) const;

  runtime::Bytes glb;
  std::string hash, profile, version, metadata;
};

}  // namespace support
