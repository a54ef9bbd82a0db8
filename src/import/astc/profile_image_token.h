#pragma once

#include <string>

#include "engine/gltf/document.h"
#include "runtime/bytes.h"
#include "settings/base.h"

namespace orvessa {

// Placeholder for an image that an add-on provides, so that the importer neither copies nor decodes the file's own
// image.
struct ProfileImageToken {
  static constexpr std::string_view Magic = "OVASTCP1";
  static constexpr int Size = 12, MostImages = 32'768;

  static Bytes Encode(int imageIndex);
  static int Decode(ByteSpan bytes);
  static std::string DataURI(int imageIndex);
  static void ReplaceImages(gltf::Document& document);
};

}  // namespace orvessa
