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

// Textures by the index of an image or of a material.
using NamedTextures = std::map<int, NamedTexture>;

// Textures of the bank that the images of a GLB refer to in their extras.
struct TextureBankGeometryBindings {
  static constexpr std::size_t LargestGeometry = 64 << 20;

  // Parses no more of the file than its images and materials. Any thread.
  static TextureBankGeometryBindings Read(ByteSpan geometry, const CancelToken& token = {});

  // True when there are images and all of them are in the bank.
  bool Complete() const { return imageCount > 0 && std::ssize(images) == imageCount; }

  NamedTextures images;
  std::map<int, std::string> untexturedMaterials;  // names of materials without a texture
  int imageCount = 0;
  bool isYFlipped = false;
  std::int64_t retainedBytes = 64;  // approximate size in memory
};

}  // namespace orvessa
