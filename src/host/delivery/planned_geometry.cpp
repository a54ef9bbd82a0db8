#include "host/delivery/planned_geometry.h"

#include "import/astc/astc_content_files.h"
#include "world/regions/region_streaming_files.h"

namespace orvessa {

Task<> AddGeometry(std::shared_ptr<GameDownloadPlan> plan, std::shared_ptr<ContentDeliverySession> session,
                   std::string job, std::string geometryPath, CancelToken token) {
  if (!session || (session->Role() != "models" && session->Role() != "world"))
    throw ArgumentError("ASTC content session required");
  const Snapshot<ContentJobIndex> index = co_await session->LoadJob(job, token);
  const CatalogDeliveryFile& companion = index->File(geometryPath + ".astc.json");
  Demand(companion.bytes <= ASTCContentBinding::LargestMetadata, "ASTC metadata exceeds bound");
  const Snapshot<ASTCContentBinding> binding = co_await ASTCContentFiles::Bind(session, job, geometryPath, token);
  plan->Add(session, job, companion);
  for (const ProfileMipFile& file : binding->Files()) plan->Add(session, job, index->File(file.path));
}

Task<int> AddRegion(std::shared_ptr<GameDownloadPlan> plan, std::shared_ptr<ContentDeliverySession> world,
                    std::string job, std::string regionPath, Vec3 position, double margin, CancelToken token) {
  const PreparedRegionStreaming region = co_await RegionStreamingFiles::Open(world, job, regionPath, token);
  const ChunkIds chunks = region.catalog->Around(position, margin);
  Demand(!chunks.empty(), "No converted geometry covers this character position");
  co_await plan->AddFile(world, job, regionPath, token);
  co_await plan->AddFile(world, job, RegionStreamingFiles::FolderOf(regionPath) + "/region-streaming.json", token);
  for (const std::string& id : chunks) {
    token.ThrowIfCancelled();
    co_await AddGeometry(plan, world, job, region.catalog->Chunk(id).geometry.path, token);
  }
  co_return static_cast<int>(chunks.size());
}

}  // namespace orvessa
