#pragma once

#include <string>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/crypto.h"

namespace orvessa {

// Constants of the format for geometry without pictures, shared by its producers and the client.
struct GeometryOnlyFormat {
  static constexpr int MetadataSchema = 2;
  static constexpr std::string_view ContentMode = "geometry-only-v1";
  static constexpr std::string_view VersionTag{"ov-geometry-only-v1\0", 20};

  // The "version" of the companion of a source profile.
  static std::string VersionOf(ByteSpan profile) {
    Sha256 hash;
    hash.Add(AsBytes(VersionTag));
    hash.Add(profile);
    return Hex(hash.Finish());
  }
};

}  // namespace orvessa
