/*
 * Looks up a mesh's data, or makes it on request with a function that the current stage keeps per
 * mesh.
 */
#include "engine/render/mesh_memory.h"

#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gpu.h"

namespace engine {

void LeaveGpuWhenIdle(Mesh& mesh) {
  if (Gpu* gpu = Gpu::Current()) gpu->LetRest(mesh);
}

void MakeDataWhenAsked(Mesh& mesh, std::function<std::unique_ptr<MeshData>()> make) {
  LateMeshData& late = Stage::Current().lateMeshData;
  // Entries whose mesh is gone are swept only at this size: if 100 survive, the next sweep waits
  // for 264.
  if (late.makers.size() >= late.sweepAt) {
    std::erase_if(late.makers, [](const auto& entry) { return !entry.first; });
    late.sweepAt = 2 * late.makers.size() + 64;
  }
  late.makers[mesh] = std::move(make);
}

std::shared_ptr<const MeshData> DataOf(const Mesh& mesh) {
  // This pointer owns nothing, so the mesh must outlive it.
  if (mesh.Data()) return {std::shared_ptr<const MeshData>(), mesh.Data()};
  const auto& makers = Stage::Current().lateMeshData.makers;
  const auto maker = makers.find(const_cast<Mesh&>(mesh));
  return maker == makers.end() ? nullptr : std::shared_ptr<const MeshData>(maker->second());
}

}  // namespace engine
