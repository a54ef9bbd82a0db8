#pragma once

#include <functional>
#include <memory>

#include "engine/render/mesh.h"

// What keeps meshes small of which there are hundreds. Main thread.
namespace engine {

// For a mesh whose place in the picture another one has taken: once it has not been drawn for a while it leaves the
// GPU, and the next draw brings it back from its data. It stays when that was not kept.
void LeaveGpuWhenIdle(Mesh& mesh);

// For a mesh that keeps no data, because it is seldom asked for. `make` may give nothing.
void MakeDataWhenAsked(Mesh& mesh, std::function<std::unique_ptr<MeshData>()> make);
// The mesh's own data, or what is made for this call; nothing where there is neither.
std::shared_ptr<const MeshData> DataOf(const Mesh& mesh);

}  // namespace engine
