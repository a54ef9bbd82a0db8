#pragma once

#include <string>
#include <string_view>

#include "engine/render/texture.h"
#include "models/material_graphs/material_texture_catalog.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Chooses the bank of material textures that a device supports.
struct MaterialTextureCompatibility {
  // The arguments tell whether the device supports ASTC 6 × 6 and ETC2 with alpha. NotSupportedError, in the player's
  // language, when it has neither.
  static std::string_view Preferred(bool astc, bool etc2);
  static void Require(std::string_view encoding, bool astc, bool etc2);
};

// Makes a texture of the verified files of a record.
struct MaterialTextureLoader {
  // `root` is a root of local assets that contains the record's files. `linear` is for textures without colours. Main
  // thread. The picture's top row comes first.
  static Task<Owned<Texture>> Load(std::string root, MaterialTextureRecord source, bool linear, Wrap wrap,
                                   CancelToken token);
};

}  // namespace orvessa
