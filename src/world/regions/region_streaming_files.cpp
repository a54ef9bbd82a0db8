/*
 * Loads a region's index and chunk manifest from one job and builds the catalog from them. Open
 * finds both files in the job and checks their declared sizes before it reads either. The
 * manifest's path comes from the index's path through FolderOf, so the two share a folder. The
 * catalog also gets the job's whole file list, against which it checks the names in the manifest.
 */
#include "world/regions/region_streaming_files.h"

#include "content/update/game_download_plan.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

constexpr std::int64_t LargestMetadata = 8 * Mebibyte;

DeclaredFile Declared(const CatalogDeliveryFile& file) { return {file.path, file.sha256, file.bytes}; }

}  // namespace

std::string RegionStreamingFiles::FolderOf(const std::string& regionPath) {
  // "a/b/region.json" gives "a/b". The slash itself is dropped because FileSuffix begins with one.
  const std::size_t slash = regionPath.rfind('/');
  Demand(slash != std::string::npos, "Region must have a scoped path");
  return regionPath.substr(0, slash);
}

Task<PreparedRegionStreaming> RegionStreamingFiles::Open(std::shared_ptr<ContentDeliverySession> session,
                                                         std::string jobId, std::string regionPath, CancelToken token) {
  if (!session || session->Role() != "world") throw ArgumentError("Authenticated world session required");
  token.ThrowIfCancelled();
  co_await ToWorker();
  const Snapshot<ContentJobIndex> job = co_await session->LoadJob(jobId, token);
  const CatalogDeliveryFile& index = job->File(regionPath);
  const CatalogDeliveryFile& chunks = job->File(FolderOf(regionPath) + RegionStreamingManifest::FileSuffix);
  for (const CatalogDeliveryFile* file : {&index, &chunks})
    Demand(file->bytes >= 1 && file->bytes <= LargestMetadata, "Bounded region metadata required");

  PreparedRegionStreaming prepared;
  prepared.regionBytes = co_await GameDownloadPlan::Read(session, jobId, index, token);
  const Bytes text = co_await GameDownloadPlan::Read(session, jobId, chunks, token);
  std::vector<DeclaredFile> declared;
  for (const CatalogDeliveryFile& file : job->Files()) declared.push_back(Declared(file));
  prepared.catalog = std::make_shared<const RegionStreamingCatalog>(FromJson<RegionStreamingManifest>(AsText(text)),
                                                                    Declared(index), declared);
  // A cancellation that arrived during the last read or the parsing ends in an exception here, not
  // in a result that nobody awaits.
  token.ThrowIfCancelled();
  co_return prepared;
}

}  // namespace orvessa
