#pragma once

#include <optional>

#include "content/cache/delivered_file.h"
#include "content/release/game_release_capabilities.h"
#include "runtime/cancel.h"

namespace orvessa {

// A mesh job without pictures, whose companion, profile and GLB have been verified to belong together. Any thread.
class GeometryOnlyContent {
 public:
  // Whether a companion is of this kind.
  static bool IsSchema2(ByteSpan metadata);

  GeometryOnlyContent(ByteSpan metadata, ByteSpan profile, const DeclaredFile& geometry,
                      const DeclaredFile& sourceProfile, const std::optional<GameReleaseCapabilities>& capabilities);

  const std::string& GeometryHash() const { return geometry.sha256; }
  std::int64_t GeometryBytes() const { return geometry.bytes; }
  const std::string& ProfileHash() const { return profileHash; }

  // Validates the GLB; blocks.
  void ValidateGeometry(ByteSpan glb, const CancelToken& token) const;

 private:
  DeclaredFile geometry;
  std::string profileHash;
};

}  // namespace orvessa
