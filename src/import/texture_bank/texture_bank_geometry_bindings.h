#pragma once

#include <map>
#include <string>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/cancel.h"

namespace orvessa {

struct NamedTexture {
  std::string id;
  std::string sourcePackage{};  // empty: any

  auto operator<=>(const NamedTexture&) const = default;
};

// By the index of an image or of a material.
using NamedTextures = std::map<int, NamedTexture>;

// Which textures of the bank the images of a GLB name in their extras.
struct TextureBankGeometryBindings {
  static constexpr std::size_t LargestGeometry = 64 << 20;

  // Parses no more of the file than its images and materials. Any thread.
  static TextureBankGeometryBindings Read(ByteSpan geometry, const CancelToken& token = {});

  // It has images, and all are the bank's.
  bool Complete() const { return imageCount > 0 && std::ssize(images) == imageCount; }

  NamedTextures images;
  std::map<int, std::string> untexturedMaterials;  // their names
  int imageCount = 0;
  bool isYFlipped = false;
  std::int64_t retainedBytes = 64;  // about what it takes in memory
};

}  // namespace orvessa
