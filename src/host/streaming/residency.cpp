/*
 * Decides which chunks of the main region and its neighbours stay loaded under one shared budget,
 * and applies the choice. A pass captures the owners with their required chunks, has each region
 * plan its candidates, ranks them together, releases what was not chosen and then builds the rest.
 * Required chunks come first: if some are missing, LoadFloor runs without optional additions and
 * asks for another pass. Since regions can close and the player can move during awaits,
 * RequireCurrent and VerifyNetworkBudgetProtection are repeated between the steps.
 */
#include "host/streaming/residency.h"

#include <algorithm>

#include "host/streaming/stream_status.h"
#include "measure/game_performance.h"
#include "measure/load_profiler.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "runtime/wait.h"
#include "world/streaming/region_planner.h"

namespace orvessa {
namespace {

constexpr std::size_t LoggedChunks = 24;

bool MissingNetworkBudgetFloor(const std::vector<NetworkBudgetOwner>& owners) {
  return std::ranges::any_of(owners,
                             [](const auto& owner) { return !owner.region->streamer->HoldsAll(owner.required); });
}

// Records the selection as the region's desired chunks and file cost. Release calls this after the
// region's surplus chunks are gone.
void ChargeNetworkBudgetOwner(const NetworkBudgetOwner& owner) {
  owner.region->desired = owner.selected.Ids();
  owner.region->fileCost = owner.selected.perChunkFileBytes;
}

}  // namespace

// ---- Owners

std::vector<NetworkBudgetOwner> Residency::CaptureNetworkBudgetOwners() const {
  const auto scope = GamePerformance::Measure("World.CaptureBudgetOwners");
  std::vector<NetworkBudgetOwner> owners;
  // Regions with a pack take no part in the chunk budget. If the main region takes part it is the
  // first owner, on which SelectNetworkResidency relies.
  if (!stream.main->pack) owners.push_back({stream.main, with.floor.RequiredNetworkChunks()});
  for (const auto& [job, region] : stream.neighbours)
    if (!region->pack && stream.IsLive(*region)) owners.push_back({region, NeighbourFloor(*region)});
  if (owners.size() > WorldResidencyBudget::MaximumOwners)
    throw DataError(L::T("Слишком много активных соседних областей"));
  return owners;
}

ChunkIds Residency::NeighbourFloor(const LoadedRegion& region) const {
  // Without a recorded coverage step, a step that starts and ends at the player's position is
  // used, so the floor covers just where the player stands.
  const CoverageStep step = stream.coverage.value_or(CoverageStep{*stream.position, *stream.position});
  ChunkIds floor =
      Union(with.floor.RequiredOwnedNetworkChunks(region, step), with.floor.ProtectedOwnedNetworkChunks(region));
  if (!work.WalksIntoNeighbour()) return floor;
  // While the player walks into a neighbour, the chunks along that step are required too, so that
  // the ground is there on arrival.
  return Union(std::move(floor), with.floor.RequiredOwnedNetworkChunks(region, work.Neighbour()->step));
}

// Called after awaits, because an owner may have closed meanwhile. That ends the pass as cancelled
// rather than failed, even when the token itself was not cancelled.
void Residency::RequireCurrent(const Pass& pass) const {
  pass.token.ThrowIfCancelled();
  if (pass.requireCurrent) pass.requireCurrent();
  for (const NetworkBudgetOwner& owner : pass.owners)
    if (!stream.IsLive(*owner.region)) throw CancelledError(pass.token, "neighbour " + owner.region->job + " closed");
}

// The ground under the player is looked up afresh, since it may have changed while the plans were
// made. If the selection lacks one of those chunks, the pass is dropped before it can release it.
void Residency::VerifyNetworkBudgetProtection(const Pass& pass) const {
  const auto scope = GamePerformance::Measure("World.VerifyBudgetGround");
  for (const NetworkBudgetOwner& owner : pass.owners)
    for (const std::string& id : with.floor.ProtectedOwnedNetworkChunks(*owner.region))
      if (!owner.selected.Find(id)) throw CancelledError(pass.token, "Actual ray-hit floor changed during planning");
}

// ---- Passes

Task<> Residency::UpdateNetworkResidency(Pass pass, std::optional<ChunkIds> primaryNearby, RegionView view) {
  pass.owners = CaptureNetworkBudgetOwners();
  // Optional chunks wait until the floor is there; LoadFloor plans another pass when it is done.
  if (MissingNetworkBudgetFloor(pass.owners)) co_return co_await LoadFloor(std::move(pass), {});
  // Captured before the pass, so that what gets recorded afterwards is the view the pass worked
  // for. Entries run parallel to pass.owners; without a view the list stays empty.
  std::vector<LoadedRegion::ViewInterest> interests;
  if (view)
    for (const NetworkBudgetOwner& owner : pass.owners)
      interests.push_back(with.interest.AdjacentViewInterest(*owner.region, pass.center));
  // Chooses the optional chunks of an owner: the caller's nearby set for the main region if given,
  // else what is resident when there is no view, else the chunks staged for the view.
  const Offer optional = [&](const NetworkBudgetOwner& owner) {
    if (primaryNearby && owner.region == stream.main) return *primaryNearby;
    if (!view) return owner.region->streamer->Resident();
    return with.interest.StageNetworkView(*owner.region, owner.required, view, pass.center);
  };
  try {
    const bool deferred = co_await Run(&pass, optional);
    // If chunks were deferred, the interest is cleared instead of stored, so the view does not
    // count as served.
    for (std::size_t i = 0; i < interests.size(); ++i)
      pass.owners[i].region->viewInterest = deferred ? std::nullopt : std::optional(interests[i]);
  } catch (const CancelledError&) {
    throw;
  } catch (const std::exception& error) {
    // Any other error is first tested for a cancellation that came meanwhile. Then a missing floor
    // is passed on as a real failure, while a complete floor means that just the optional part
    // failed, and the view is paused.
    RequireCurrent(pass);
    if (MissingNetworkBudgetFloor(CaptureNetworkBudgetOwners())) throw;
    failures.PauseView(error);
  }
}

// `initial` is added to what the main region requires. The optional offer is what is already
// resident, so nothing beyond the floor is requested, and loaded chunks compete to stay.
Task<> Residency::LoadFloor(Pass pass, ChunkIds initial) {
  pass.owners = CaptureNetworkBudgetOwners();
  for (NetworkBudgetOwner& owner : pass.owners)
    if (owner.region == stream.main) owner.required = Union(std::move(owner.required), initial);
  co_await Run(&pass, [](const NetworkBudgetOwner& owner) { return owner.region->streamer->Resident(); });
  for (const NetworkBudgetOwner& owner : pass.owners) owner.region->viewInterest.reset();
  work.PlanAgainAtOnce();
}

// Returns whether chunks were left to the next pass.
Task<bool> Residency::Run(Pass* pass, Offer optional) {
  RequireCurrent(*pass);
  const std::int64_t started = LoadProfiler::Timestamp();
  pass->limits = with.interest.NetworkViewLimits();
  std::vector<Task<RegionPlan>> planning;
  // Regions plan concurrently, and the plans are matched to their owners by index below.
  for (const NetworkBudgetOwner& owner : pass->owners)
    planning.push_back(owner.region->planner->Plan(owner.required, optional(owner), pass->limits, pass->token));
  std::vector<RegionPlan> plans = co_await WhenAll(std::move(planning));
  RequireCurrent(*pass);
  for (std::size_t i = 0; i < plans.size(); ++i) {
    ObserveNetworkPlan(stream, plans[i]);
    pass->owners[i].candidate = std::move(plans[i]);
  }

  const WorldResidencyBudgetPlan selected = SelectNetworkResidency(*pass);
  LoadProfiler::SpanSince("world", "plan selected", started, -1, int(pass->owners.size()));
  co_await ApplyNetworkBudgetPlans(pass, selected);
  // What did not fit into this pass is taken up by another one straight away.
  if (selected.deferredOptional) work.PlanAgainAtOnce();
  co_return selected.deferredOptional;
}

WorldResidencyBudgetPlan Residency::SelectNetworkResidency(const Pass& pass) {
  const auto scope = GamePerformance::Measure("World.SelectResidency");
  const StreamInterest& interest = with.interest;
  with.visibility.Forget();
  if (const NetworkBudgetOwner& first = pass.owners.front(); first.region == stream.main)
    with.visibility.ObserveVisibleFromPlayer(*first.region, first.required);

  ResidencyRanking ranking(pass.owners,
                           {.center = pass.center,
                            .direction = interest.NetworkStreamingDirection(),
                            .nearRadius = interest.NetworkNearRadius(),
                            .viewRadius = interest.NetworkViewRadius(),
                            .forwardDistance = interest.NetworkForwardDistance(),
                            .view = interest.NetworkViewPlanes(pass.center)},
                           with.visibility);
  hiddenLast = ranking.hidden;
  // The fit distance can be infinite, which the counter shows as -1 and the release log as "all",
  // since infinity has no int value.
  const double fit = ranking.FitNetworkCircle(pass.limits.chunks);
  StreamInterest::ChunkCosts costs;
  for (const WorldResidencyCandidate& one : ranking.candidates)
    costs.emplace(NetworkChunkKey(pass.owners[one.owner].region->job, one.id), one.fileBytes);
  with.interest.ObserveSelection(fit, std::move(costs));

  WorldResidencyBudgetPlan plan =
      WorldResidencyBudget::Select(int(pass.owners.size()), ranking.candidates, pass.limits, interest.ViewSector());
  GamePerformance::Counter("world.visibility_hidden", ranking.hidden);
  GamePerformance::Counter("world.fit_distance", std::isinf(fit) ? -1 : TruncateTo<int>(fit));
  GamePerformance::Counter("world.residency_candidates", std::ssize(ranking.candidates));
  // With 120 candidates and 100 chunks selected, the counter shows 20.
  GamePerformance::Counter("world.circular_candidates_deferred", std::ssize(ranking.candidates) - plan.ChunkCount());
  return plan;
}

// ---- Applying a selection

Task<> Residency::ApplyNetworkBudgetPlans(Pass* pass, WorldResidencyBudgetPlan selected) {
  // The selection refers to owners by their index, so pass->owners must keep its order from
  // planning to here.
  for (int i = 0; i < std::ssize(pass->owners); ++i)
    pass->owners[i].selected = pass->owners[i].candidate.Only(selected.ChunksFor(i));
  VerifyNetworkBudgetProtection(*pass);
  // Held until the function returns, so the prefetch subscription spans both the release and the
  // builds.
  const Subscription prefetch = with.chunkFiles.StartNetworkChunkPrefetch(pass->owners, selected, pass->token);

  co_await Release(pass, &selected);
  std::vector<Task<>> builds;
  // The builds keep pointers into pass->owners; they stay valid because the vector is not changed
  // before WhenAll has finished.
  for (const NetworkBudgetOwner& owner : pass->owners) builds.push_back(Build(pass, &owner));
  co_await WhenAll(std::move(builds));
  RequireCurrent(*pass);
  // Checked against the real state of the stream once everything is built, not against the plan.
  if (!stream.WithinLimits(pass->limits)) throw DataError(L::T("Опубликованные области превышают общий бюджет"));
}

// All regions release their chunks before any is built, and a frame passes in between, so that old and new chunks are
// never in memory together.
Task<> Residency::Release(Pass* pass, const WorldResidencyBudgetPlan* selected) {
  for (const NetworkBudgetOwner& owner : pass->owners) {
    ChunkIds kept, going;
    for (const std::string& id : owner.region->streamer->Resident())
      (owner.selected.Find(id) ? kept : going).push_back(id);
    if (!going.empty()) {
      stream.residencyReleased = true;
      LogNetworkRelease(*pass, owner.region->job, going, *selected);
      // Updating to the kept chunks alone drops the others without starting new ones.
      co_await owner.region->streamer->Update(kept, pass->token);
      RequireCurrent(*pass);
    }
    ChargeNetworkBudgetOwner(owner);
  }
  // The flag lives in the stream, not in the pass. If a pass is cancelled after releasing chunks,
  // the flag stays set and the next pass waits for the frame, even if it releases nothing itself.
  if (stream.residencyReleased) co_await NextFrame(pass->token);
  RequireCurrent(*pass);
  VerifyNetworkBudgetProtection(*pass);
  stream.residencyReleased = false;
}

Task<> Residency::Build(const Pass* pass, const NetworkBudgetOwner* owner) {
  const std::int64_t started = LoadProfiler::Timestamp();
  LoadedRegion& region = *owner->region;
  const bool isMain = owner->region == stream.main;
  // Also after a failure, because the loaded chunks can be seen and walked on.
  const AtExit ended([&] { region.ready = region.ResidentCount() > 0; });
  // Progress is reported for the main region alone, since the loading bar counts its chunks.
  co_await region.streamer->Update(owner->selected.Ids(), pass->token, isMain ? pass->primaryProgress : nullptr,
                                   stream.host.lifetime.Token());
  LoadProfiler::SpanSince("world", "build chunks", started, -1, owner->selected.Count());
}

void Residency::LogNetworkRelease(const Pass& pass, const std::string& job, ChunkIds going,
                                  const WorldResidencyBudgetPlan& selected) const {
  // Long lists are cut: of 30 chunks the log names 24 and ends with "+6". `going` is a copy, so
  // the caller's list stays whole.
  if (const std::size_t count = going.size(); count > LoggedChunks) {
    going.resize(LoggedChunks);
    going.push_back(Concat('+', count - LoggedChunks));
  }
  const auto whole = TruncateTo<int>;
  const double fit = with.interest.FitDistance();
  const Vec3 at = *stream.position;
  LogInfo("OVWorldTiming release job=", job, " chunks=", Join(going, ","), " budget=", selected.ChunkCount(), '/',
          pass.limits.chunks, " bytes=", selected.fileBytes / Mebibyte, '/', pass.limits.fileBytes / Mebibyte,
          "MB at=", whole(at.x), ',', whole(at.y), ',', whole(at.z),
          " fit=", std::isinf(fit) ? "all" : Concat(whole(fit)),
          " hidden=", with.visibility.IsKnown() ? hiddenLast : -1,
          with.interest.UnderMemoryPressure() ? " memoryPressure" : "");
}

}  // namespace orvessa
