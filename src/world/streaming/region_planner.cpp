/*
 * Turns lists of wanted chunk ids into a plan that names the chunks to load and the files each one
 * depends on. Plan checks the limits, waits for the gate and moves to a worker; AddChunk then
 * handles one id at a time, and asks ReadClosure for the file list when the cache lacks it. The
 * state of a single plan travels in a Planning object. The closure cache is shared by all plans of
 * one planner, so it may be touched only while the gate is held. Files turns a finished plan into
 * a download list.
 */
#include "world/streaming/region_planner.h"

#include <set>

#include "content/update/game_download_plan.h"
#include "import/astc/astc_content_files.h"
#include "measure/load_profiler.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "world/regions/region_streaming_files.h"

namespace orvessa {
namespace {

constexpr const char *CompanionSuffix = ".astc.json", *ProfileSuffix = ".profile.json";

double ElapsedSince(std::int64_t start) { return LoadProfiler::Ms(start, LoadProfiler::Timestamp()); }

DataError FloorDoesNotFit() {
  return DataError(L::T("Обязательная земля не помещается в окно загрузки; требуется другая позиция или повтор"));
}

}  // namespace

struct RegionPlanner::Planning {
  ResidencyLimits limits;
  CancelToken token;
  RegionPlan plan{};
  std::int64_t metadataBytes = 0;

  // Compares with what is left instead of adding first, so a huge size cannot overflow the sum.
  // With 15 of 16 MiB charged, a 2 MiB file is refused and the total stays at 15, so a smaller
  // file can still be charged.
  bool Charge(std::int64_t bytes) {
    if (bytes > MetadataByteLimit - metadataBytes) return false;
    metadataBytes += bytes;
    return true;
  }
};

Task<std::shared_ptr<RegionPlanner>> RegionPlanner::Open(std::shared_ptr<ContentDeliverySession> session,
                                                         std::string jobId, std::string regionPath, CancelToken token) {
  const PreparedRegionStreaming prepared = co_await RegionStreamingFiles::Open(session, jobId, regionPath, token);
  const Snapshot<ContentJobIndex> job = co_await session->LoadJob(jobId, token);
  token.ThrowIfCancelled();
  co_return std::make_shared<RegionPlanner>(session, job, regionPath, prepared.catalog);
}

RegionPlanner::RegionPlanner(std::shared_ptr<ContentDeliverySession> session, Snapshot<ContentJobIndex> job,
                             std::string regionPath, Snapshot<RegionStreamingCatalog> catalog)
    : session(std::move(session)),
      job(std::move(job)),
      regionPath(std::move(regionPath)),
      catalog(std::move(catalog)) {}

// Session, job and catalog are shared; the gate and the closure cache are new, because the
// constructor gives each planner its own.
std::shared_ptr<RegionPlanner> RegionPlanner::PreparationPlanner() const {
  return std::make_shared<RegionPlanner>(session, job, regionPath, catalog);
}

const std::string& RegionPlanner::JobID() const { return job->ID(); }

std::int64_t RegionPlanner::MetadataBytes() const {
  const auto listed = std::ranges::find(session->Jobs(), JobID(), &ContentDeliveryJob::id);
  return listed->descriptor.bytes + job->File(regionPath).bytes +
         job->File(RegionStreamingFiles::FolderOf(regionPath) + RegionStreamingManifest::FileSuffix).bytes;
}

// Passes no nearby chunks, so the ground around the position is planned whole or the call throws.
// An empty set throws as well, instead of giving an empty plan that looks like success.
Task<RegionPlan> RegionPlanner::PlanInitial(Vec3 position, CancelToken token) {
  ChunkIds required = Initial(position);
  if (required.empty()) throw FloorDoesNotFit();
  co_return co_await Plan(std::move(required), {}, {InitialChunkLimit, WidestResidency.fileBytes}, token);
}

Task<RegionPlan> RegionPlanner::Plan(ChunkIds required, ChunkIds nearby, ResidencyLimits limits, CancelToken token) {
  if (limits.chunks < 1 || limits.fileBytes < 1 || !WidestResidency.Allows(limits.chunks, limits.fileBytes))
    throw ArgumentError("A shared window budget may only tighten the default limit");
  // Checked before the gate and before any file is read, so a list that is too long fails cheaply.
  if (std::ssize(required) > limits.chunks) throw FloorDoesNotFit();
  // Keeps the head of the list, so callers must put the nearby chunks that matter most first.
  if (nearby.size() > MetadataCandidateLimit) nearby.resize(MetadataCandidateLimit);
  // Held until the coroutine ends, also when it throws. AddChunk awaits between reading and
  // filling the cache, and another plan must not get in there.
  const Permit alone = co_await gate.Acquire(token);
  co_await ToWorker();

  // Taken after the gate, so the wall time leaves out the wait for other plans.
  const std::int64_t started = LoadProfiler::Timestamp();
  Planning planning{limits, token};
  for (const std::string& id : required) co_await AddChunk(&planning, id, true);
  for (const std::string& id : nearby)
    if (planning.plan.Count() < limits.chunks) co_await AddChunk(&planning, id, false);
  token.ThrowIfCancelled();
  planning.plan.planningWallMilliseconds = ElapsedSince(started);
  co_return std::move(planning.plan);
}

// An optional chunk that does not fit is left out: a smaller one may follow.
Task<> RegionPlanner::AddChunk(Planning* planning, std::string id, bool mandatory) {
  planning->token.ThrowIfCancelled();
  RegionPlan& plan = planning->plan;
  // Comes before any charge, so an id that is both required and nearby pays for its metadata once.
  if (plan.Find(id)) co_return;
  const std::string& geometry = catalog->Chunk(id).geometry.path;
  const std::int64_t companion = job->File(geometry + CompanionSuffix).bytes;
  // A companion size out of range fails the whole plan, even when the chunk is optional.
  if (companion < 1 || companion > ASTCContentBinding::LargestMetadata)
    throw DataError(L::T("Метаданные окна превышают ограничение"));
  // Charged before the cache is asked, so a chunk with a cached closure uses up companion budget
  // too.
  if (!planning->Charge(companion)) {
    if (mandatory) throw DataError(L::T("Метаданные обязательной земли превышают ограничение"));
    co_return;
  }

  Snapshot<ChunkClosure> closure;
  if (const Snapshot<ChunkClosure>* cached = closures.Find(id)) {
    closure = *cached;
    ++plan.cachedClosures;
  } else {
    closure = co_await ReadClosure(planning, geometry);
    // Stored before the byte limit is tested, so a chunk that does not fit now can still be reused
    // by a later plan. The file count is passed as the weight of the entry.
    closures.Set(id, closure, std::ssize(closure->files));
    ++plan.createdClosures;
  }
  // With a limit of 384 MiB and 380 planned, an optional chunk of 5 MiB is left out, and one of 3
  // MiB after it still goes in.
  if (closure->bytes <= planning->limits.fileBytes - plan.perChunkFileBytes)
    plan.Add({std::move(id), std::move(closure)});
  else if (mandatory)
    throw DataError(L::T("Обязательные зависимости земли превышают лимит файлов окна"));
}

Task<Snapshot<ChunkClosure>> RegionPlanner::ReadClosure(Planning* planning, std::string geometryPath) {
  const std::int64_t started = LoadProfiler::Timestamp();
  const Snapshot<ASTCContentBinding> binding =
      co_await ASTCContentFiles::Bind(session, JobID(), geometryPath, planning->token);
  if (binding->IsGeometryOnly())
    Demand(planning->Charge(job->File(geometryPath + ProfileSuffix).bytes),
           "Geometry-only profile exceeds window metadata budget");
  // The closure holds pointers into the job index, not copies, so it must not outlive the job
  // snapshot.
  ChunkClosure closure{{&job->File(geometryPath + CompanionSuffix)}};
  for (const DeclaredFile& file : binding->Files()) closure.files.push_back(&job->File(file.path));
  for (const CatalogDeliveryFile* file : closure.files) closure.bytes = AddChecked(closure.bytes, file->bytes);
  planning->plan.dependencyElapsedMilliseconds += ElapsedSince(started);
  co_return std::make_shared<const ChunkClosure>(std::move(closure));
}

std::shared_ptr<GameDownloadPlan> RegionPlanner::Files(const RegionPlan& plan) const {
  const auto files = std::make_shared<GameDownloadPlan>();
  for (const PlannedChunk& chunk : plan.chunks)
    for (const CatalogDeliveryFile* file : chunk.closure->files) files->Add(session, JobID(), *file);
  return files;
}

ChunkIds RegionPlanner::ProgressiveCandidates(const ChunkIds& required, const ChunkIds& nearby,
                                              const ChunkIds& resident, int maximumNewChunks) {
  if (maximumNewChunks < 1 || maximumNewChunks > BacklogImportsPerPass)
    throw ArgumentError("A bounded optional streaming batch is required");
  const std::set<std::string_view> held(resident.begin(), resident.end());
  std::set<std::string_view> seen;
  ChunkIds offered;
  for (const std::string& id : nearby) {
    if (IsBlank(id)) throw ArgumentError("Chunk identity required");
    if (!seen.insert(id).second) continue;
    // Only a missing chunk that is not required lowers the counter, because the tests before it
    // short-circuit. With a maximum of 2 and nearby A, B, C, D, of which only A is resident and
    // none is required, the result is A, B, C.
    if (held.contains(id) || (std::ranges::count(required, id) == 0 && maximumNewChunks-- > 0)) offered.push_back(id);
  }
  return offered;
}

}  // namespace orvessa
