#pragma once

#include <functional>
#include <memory>

#include "engine/render/mesh.h"

// Saves memory for meshes of which there are hundreds. Main thread.
namespace engine {

// Lets a mesh leave the GPU once it has not been drawn for a while, because another one has replaced it in the picture.
// The next draw restores it from its data; without data the mesh stays on the GPU.
void LeaveGpuWhenIdle(Mesh& mesh);

// Sets a function that makes the data of a mesh which does not keep it because it is rarely needed. `make` may return
// null.
void MakeDataWhenAsked(Mesh& mesh, std::function<std::unique_ptr<MeshData>()> make);
// The mesh's own data, or what is made for this call; nothing where there is neither.
std::shared_ptr<const MeshData> DataOf(const Mesh& mesh);

}  // namespace engine
