#pragma once

#include <memory>

#include "settings/base.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

// What a loader gives: the meshes, materials, textures and clips of one file. They go with its last holder, so destroy
// the scene objects first. Main thread.
using LoadedImport = std::shared_ptr<engine::gltf::Import>;

}  // namespace orvessa
