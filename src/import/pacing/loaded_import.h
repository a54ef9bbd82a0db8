#pragma once

#include <memory>

#include "settings/base.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

// Result of a loader: the meshes, materials, textures and clips of one file. They are destroyed with its last owner, so
// destroy the scene objects first. Main thread.
using LoadedImport = std::shared_ptr<engine::gltf::Import>;

}  // namespace orvessa
