/*
 * Connects the streamed world to the host's events and to the content jobs, and takes these
 * connections down again.
 */
#include "host/host_world.h"

#include "engine/device/device.h"
#include "host/delivery/content_jobs.h"
#include "measure/memory_pressure.h"

namespace orvessa {

HostWorld::HostWorld(Engine& engine, HostState& host, ContentJobs& jobs, GeometryImport& geometry,
                     const FilePath& dataFolder)
    : host(host),
      jobs(jobs),
      geometry(geometry),
      stream{engine, host},
      visibility(engine.device.facts.isDevelopmentBuild ? std::optional(dataFolder / "dev-visibility") : std::nullopt),
      packs(stream, dataFolder) {
  // Binds the address of `index`, so the destructor has to reset it before the index is gone.
  jobs.trimWorldRegionMetadata = std::bind_front(&RegionIndex::TrimWorldRegionMetadata, &index);
  watches.push_back(MemoryPressure::Trim().Subscribe([this] { pump.OnWorldMemoryPressure(); }));
  watches.push_back(host.ContentUnbinding.Subscribe([this] {
    // The network world uses the index, so it closes first.
    network.CloseNetworkWorld();
    index.Clear();
  }));
}

HostWorld::~HostWorld() {
  network.CloseNetworkWorld();
  jobs.trimWorldRegionMetadata = nullptr;
}

std::vector<SceneObject*> HostWorld::LoadedRoots() const {
  std::vector<SceneObject*> roots;
  // Regions without a root are skipped; the pointers do not own.
  for (const SharedRegion& region : stream.AllRegions())
    if (region->root) roots.push_back(region->root.Get());
  return roots;
}

}  // namespace orvessa
