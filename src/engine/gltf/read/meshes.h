#pragma once

#include "engine/gltf/read/source_file.h"
#include "engine/render/mesh.h"

namespace engine::gltf {

/// One mesh of the file, checked and in engine space, with a part for each primitive. The parts of points and lines
/// are empty. With a skin it has bones, if its vertices have weights. Blocks; DataError.
PreparedMesh UnpackMesh(const Layout& layout, int mesh, int skin, std::string name, Allowance& allowance);

}  // namespace engine::gltf
