/*
 * Tells which region's job lies under a position, and reads the files that describe regions. With
 * a location catalogue the answer comes from the tile under the position, without one from the
 * bounds in the region indexes. ReadRegion gets a job's files through FilesOf, decodes the index
 * and stores it in regionMetadata, which Covers consults and TrimWorldRegionMetadata shrinks.
 * LoadWorldLocations installs the catalogue, and with it the lookup by tiles.
 */
#include "host/regions/region_index.h"

#include "content/delivery/content_delivery_session.h"
#include "content/local/local_asset_reader.h"
#include "content/release/game_release_snapshot.h"
#include "host/packaged_manifests.h"
#include "protocol/localization.h"
#include "runtime/json.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "world/regions/world_location_catalog.h"

namespace orvessa {
namespace {

constexpr std::int64_t LargestRegionIndex = 8 * Mebibyte, LargestLocationIndex = 2 * Mebibyte;

// Also accepts positions beyond any world, because the message to the player must name a tile.
WorldTile NominalTile(Vec3 position) {
  // Floor matters below tile zero: truncation alone would turn a tile coordinate of -0.5 into 0,
  // while floor gives -1.
  const glm::dvec2 tiles = glm::floor(ServerXY(position) / double(WorldTile::Size));
  return {TruncateTo<int>(tiles.x + WorldTile::OriginX), TruncateTo<int>(tiles.y + WorldTile::OriginY)};
}

}  // namespace

// ---- Positions

Task<std::string> RegionIndex::ResolveNetworkRegion(Vec3 position, CancelToken token) {
  const BoundContent& content = stream.host.content;
  if (!NetworkPointJob(position).empty()) co_return NetworkPointJob(position);
  // Without a catalogue the indexes are read one by one until one contains the position, so the
  // first match in job order wins. What was read stays cached for the next search. A position
  // outside the world skips the reading and goes straight to the error.
  if (!content.worldLocations && WorldTile::Under(position))
    for (const std::string& job : content.regions.jobs.IDs())
      if ((co_await ReadRegion(job, token))->ContainsEngineXZ(position.x, position.z)) co_return job;
  const WorldTile tile = NominalTile(position);
  throw WorldRegionUnavailableError(tile.x, tile.y,
                                    content.gameSnapshot ? content.gameSnapshot->Identity().ToString() : "");
}

const std::string& RegionIndex::NetworkPointJob(Vec3 position) const {
  // The result is a reference, so the empty id needs storage that outlives the call.
  static const std::string none;
  const Snapshot<WorldLocationCatalog>& locations = stream.host.content.worldLocations;
  const std::optional<WorldTile> tile = WorldTile::Under(position);
  return locations && tile ? locations->Find(*tile) : none;
}

bool RegionIndex::Covers(const std::string& job, Vec3 position) const {
  if (stream.host.content.worldLocations) return NetworkPointJob(position) == job;
  const auto read = regionMetadata.find(job);
  // A job whose index was not read yet, or was trimmed, covers nothing here, since this method
  // cannot wait for a read.
  return read != regionMetadata.end() && WorldTile::Under(position) &&
         read->second->ContainsEngineXZ(position.x, position.z);
}

bool RegionIndex::SameNetworkTile(Vec3 position) const { return stream.main && Covers(stream.main->job, position); }

LoadedRegion* RegionIndex::Serving(Vec3 position) const {
  // The temporary share ends with this line. The returned pointer is valid only as long as
  // something else, such as the neighbour map, holds the region, so don't keep it across a wait.
  LoadedRegion* neighbour = stream.FindNeighbour(NetworkPointJob(position)).get();
  return neighbour && neighbour->ready && stream.IsLive(*neighbour) ? neighbour : nullptr;
}

std::vector<RegionIndex::Neighbour> RegionIndex::NeighboursOf(Vec3 position) const {
  const Snapshot<WorldLocationCatalog>& locations = stream.host.content.worldLocations;
  const std::optional<WorldTile> center = WorldTile::Under(position);
  std::vector<Neighbour> neighbours;
  if (!locations || !center) return neighbours;
  // Tiles without a region are left out, so the result may have fewer than eight entries.
  for (const WorldTile tile : center->Neighbours())
    if (const std::string& job = locations->Find(tile); !job.empty()) neighbours.push_back({tile, job});
  return neighbours;
}

// ---- Files

Task<RegionFiles> RegionIndex::FilesOf(std::string id, CancelToken token) {
  const std::shared_ptr<Job> job = stream.host.content.regions.jobs.Find(id);
  if (!job) throw DataError(L::T("Соседняя карта отсутствует в выпуске"));
  // Bind before copying the outputs: TrimWorldRegionMetadata may have emptied the job's list.
  co_await jobs.BindJob(stream.Session(), job, token);
  co_return RegionFiles{job, job->outputs};
}

Task<Bytes> RegionIndex::Read(std::shared_ptr<Job> job, Output file, CancelToken token) {
  // Held for the whole read, so that the file is fetched and verified against the same session
  // even if the current one changes during the wait. Without a session the job's local root is
  // used.
  const std::shared_ptr<ContentDeliverySession> session = stream.Session();
  co_await jobs.ContentFile(session, job, file, token);
  co_return co_await LocalAssetReader::ReadVerified(session ? session->Root().string() : jobs.LocalRoot(*job), file,
                                                    token);
}

Task<Snapshot<Region>> RegionIndex::ReadRegion(std::string job, CancelToken token) {
  token.ThrowIfCancelled();
  if (const auto known = regionMetadata.find(job); known != regionMetadata.end()) co_return known->second;
  const RegionFiles files = co_await FilesOf(job, token);
  const Output& index = files.RequireIndex();
  // The declared size is tested before the file is fetched: 0 bytes fails, exactly 8 MiB passes,
  // one byte more fails.
  if (index.bytes < 1 || index.bytes > LargestRegionIndex)
    throw DataError(L::T("Индекс региона превышает лимит метаданных"));
  Bytes text = co_await Read(files.job, index, token);
  const Snapshot<Region> region = co_await RunOnWorker(
      [text = std::move(text)] { return std::make_shared<const Region>(DecodeRegion(AsText(text))); }, token);
  // A call cancelled during decoding must not put an entry into the map, which may have been
  // cleared meanwhile.
  token.ThrowIfCancelled();
  co_return regionMetadata[job] = region;
}

Task<> RegionIndex::LoadWorldLocations() {
  const CancelToken token = stream.host.lifetime.Token();
  const std::shared_ptr<ContentDeliverySession> session = stream.Session();
  JobList candidates;
  if (session)
    candidates = ContentJobs::RoleJobs(session, WorldLocationCatalog::JobKind).jobs;
  else
    candidates = UsableJobs(co_await ReadManifest(stream.host.contentRoot, token), WorldLocationCatalog::JobKind);
  // Content without a location job is valid; positions are then resolved by the bounds of the
  // regions.
  if (candidates.empty()) co_return;

  const std::shared_ptr<Job> job = candidates[0];
  // With two candidates it would be unclear which one describes the world, so anything but a
  // single job with the known id is an error.
  Demand(candidates.size() == 1 && job->id == WorldLocationCatalog::JobId, "World location job invalid");
  co_await jobs.BindJob(session, job, token);
  Demand(job->outputs.size() == 1 && job->outputs[0].path.ends_with(WorldLocationCatalog::FileName),
         "World location index file invalid");
  Demand(job->outputs[0].bytes >= 1 && job->outputs[0].bytes <= LargestLocationIndex,
         "World location index exceeds bound");
  const Bytes text = co_await Read(job, job->outputs[0], token);
  BoundContent& content = stream.host.content;
  content.worldLocations = std::make_shared<const WorldLocationCatalog>(FromJson<WorldLocationManifest>(AsText(text)),
                                                                        content.regions.jobs.IDs());
}

void RegionIndex::TrimWorldRegionMetadata(const std::string& requested) {
  constexpr int MostOwners = 32;
  int owners = 0;
  for (const std::shared_ptr<Job>& job : stream.host.content.regions.jobs) {
    const std::string& id = job->id;
    if (id == requested || (stream.main && id == stream.main->job) || stream.neighbours.contains(id) ||
        (work.Neighbour() && id == work.Neighbour()->job) || stream.packNeighboursLoading.contains(id)) {
      ++owners;
      continue;
    }
    // File list and index go together. The next ReadRegion misses the map and binds the job again
    // through FilesOf.
    job->outputs = std::vector<Output>();
    regionMetadata.erase(id);
  }
  // The count only reports and evicts nothing: 32 jobs in use are silent, 33 log a warning, once
  // in the life of this object.
  if (owners > MostOwners && !std::exchange(ownersWarned, true))
    LogWarning("OVWorldRegion metadata owners=", owners, " above ", MostOwners);
}

}  // namespace orvessa
