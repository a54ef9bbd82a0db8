#pragma once

#include <string>
#include <string_view>

#include "engine/bitmap.h"
#include "runtime/bytes.h"

namespace engine::gltf {

/// A GLB file whose JSON a test may change before it is packed.
struct GlbFile {
  /// A flag from (1, 0) to (4, 2) in the space of files, which faces +z and is red and green above blue and white. Its
  /// left edge follows the bone "hip" at (1, 0, 0), its right edge that bone's child "tip" at (4, 0, 0). In the clip
  /// "wave" the tip rises 2 m in a second; in "turn" the hip turns by 120 degrees about z in two.
  static GlbFile Flag();
  /// The flag without indices, after `unseenVertices` vertices (a multiple of 3) of triangles without an area.
  static GlbFile LargeFlag(std::size_t unseenVertices);

  /// Replaces the first `from` in the JSON. The test fails when there is none.
  GlbFile With(std::string_view from, std::string_view to) const;
  GlbFile WithPicture(const Bitmap& picture) const;
  SharedBytes Pack() const;

  std::string json;
  Bytes binary{};
};

/// The flag's texture, as a PNG file.
Bytes FlagPicture();
std::string DataUri(ByteSpan bytes);

}  // namespace engine::gltf
