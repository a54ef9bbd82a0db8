/*
 * Expands a model or a region into the entries of a download plan. Small documents have to be
 * fetched on the way, because the companion of a GLB names its further files and the region's
 * catalog tells which chunks lie near a point. Each chosen chunk then takes the same path as a
 * single model. Entries added before a failure are not taken back here.
 */
#include "host/delivery/planned_geometry.h"

#include "import/astc/astc_content_files.h"
#include "import/geometry/geometry_only_content.h"
#include "world/regions/region_streaming_files.h"

namespace orvessa {
namespace {

Task<Bytes> ReadDocument(const std::shared_ptr<ContentDeliverySession>& session, const std::string& job,
                         const CatalogDeliveryFile& file, const char* tooLarge, const CancelToken& token) {
  // The size declared in the job index is checked before the read, so an empty or oversized
  // document is refused unfetched. `tooLarge` is the message in both cases.
  Demand(file.bytes >= 1 && file.bytes <= ASTCContentBinding::LargestMetadata, tooLarge);
  return GameDownloadPlan::Read(session, job, file, token);
}

}  // namespace

Task<> AddGeometry(std::shared_ptr<GameDownloadPlan> plan, std::shared_ptr<ContentDeliverySession> session,
                   std::string job, std::string geometryPath, CancelToken token) {
  if (!session || (session->Role() != "models" && session->Role() != "world"))
    throw ArgumentError("ASTC content session required");
  const Snapshot<ContentJobIndex> index = co_await session->LoadJob(job, token);
  const CatalogDeliveryFile& companion = index->File(Concat(geometryPath, ASTCCompanionSuffix));
  const Bytes metadata = co_await ReadDocument(session, job, companion, "ASTC metadata exceeds bound", token);
  co_await ToWorker();
  Bytes profile;
  // Schema 2 needs a second document, the source profile. For other companions `profile` stays
  // empty and is passed on like that.
  if (GeometryOnlyContent::IsSchema2(metadata)) {
    Demand(session->GeometryOnlyEnabled(), "Geometry-only plan requires signed ABI3");
    profile = co_await ReadDocument(session, job, index->File(Concat(geometryPath, SourceProfileSuffix)),
                                    "Geometry-only profile exceeds bound", token);
  }
  const ASTCContentBinding binding(metadata, profile, *index, geometryPath, session->Capabilities());
  // Entries follow the construction of the binding, so a GLB whose metadata makes it throw adds
  // nothing.
  plan->Add(session, job, companion);
  for (const DeclaredFile& file : binding.Files()) plan->Add(session, job, index->File(file.path));
}

Task<int> AddRegion(std::shared_ptr<GameDownloadPlan> plan, std::shared_ptr<ContentDeliverySession> world,
                    std::string job, std::string regionPath, Vec3 position, double margin, CancelToken token) {
  const PreparedRegionStreaming region = co_await RegionStreamingFiles::Open(world, job, regionPath, token);
  const ChunkIds chunks = region.catalog->Around(position, margin);
  // A position without chunks is an error, not a plan that holds only the region's documents.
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
