#pragma once

#include <string>

#include "engine/scene/scene_object.h"
#include "runtime/text.h"
#include "settings/base.h"

namespace orvessa {

// Records on a chunk's anchor which delivered file its geometry came from.
struct WorldGroundSource : Component {
  static constexpr int LongestPath = 320;

  // Does nothing for a file outside "maps/".
  static void Bind(Ref<SceneObject> anchor, std::string path, std::string geometryHash, std::string companionHash) {
    if (!anchor || !path.starts_with("maps/") || Length16(path) > LongestPath) return;
    auto* source = anchor->Find<WorldGroundSource>();
    if (!source) source = &anchor->Add<WorldGroundSource>();
    source->geometryPath = std::move(path);
    source->geometrySha256 = std::move(geometryHash);
    source->companionSha256 = std::move(companionHash);
  }

  std::string geometryPath, geometrySha256, companionSha256;
};

}  // namespace orvessa
