#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/render/texture.h"
#include "settings/base.h"

namespace orvessa {

// A captured texture that was kept as a PNG file, so that it can be looked at.
struct CapturedImage {
  static constexpr int LargestSide = 256;
  static constexpr std::int64_t MaxBytes = 4 << 20;

  std::string package, sourceSha256, object, serializedSha256;  // identify the texture in its source
  std::string path, sha256;                                     // the file
  int exportIndex = 0, width = 0, height = 0, sourceMip = 0;
  std::int64_t bytes = 0;

  // Loads the PNG as a repeating texture. DataError with the text `refusal` when the file is damaged, too large or has
  // another size.
  static Owned<Texture> Load(ByteSpan png, std::string name, BitmapSize size, PictureOptions options,
                             const char* refusal);
};
void Fields(auto& json, CapturedImage& image) {
  json("package", image.package);
  json("source_sha256", image.sourceSha256);
  json("object", image.object);
  json("serialized_sha256", image.serializedSha256);
  json("path", image.path);
  json("sha256", image.sha256);
  json("export_index", image.exportIndex);
  json("width", image.width);
  json("height", image.height);
  json("source_mip", image.sourceMip);
  json("bytes", image.bytes);
}

// Contents of the "manifest.json" of a folder of captured images.
struct CapturedImageSet {
  int schemaVersion = 0;
  bool renderReady = true;
  std::vector<CapturedImage> textures;
};
void Fields(auto& json, CapturedImageSet& set) {
  json("schema_version", set.schemaVersion);
  json("render_ready", set.renderReady);
  json("textures", set.textures);
}

}  // namespace orvessa
