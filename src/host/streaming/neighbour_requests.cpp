/*
 * Opens neighbouring regions and loads their chunks, either for the floor of a coming step or for
 * the view across the border. The requesting methods choose a job and start PrepareNeighbour,
 * which registers with StreamWork and waits for the residency gate. Prepare then opens and loads
 * the region, and AcceptFloor or AcceptView judges the result. A preparation is given up when it
 * is cancelled or the player has moved too far from where it began.
 */
#include "host/streaming/neighbour_requests.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr float ShortestStep = 0.05f;
constexpr double ViewPrefetchSeconds = 0.5;

std::string Place(Vec3 point) {
  return Format(Culture::Invariant(), "({0:F2}, {1:F2}, {2:F2})", point.x, point.y, point.z);
}

}  // namespace

// ---- Walking

bool NeighbourRequests::PreparesFloorOf(const std::string& job) const {
  return work.WalksIntoNeighbour() && work.Neighbour()->job == job;
}

void NeighbourRequests::RequestNeighbour(CoverageStep step, bool lookAhead) {
  if (!stream.main->planner || failures.HasFailed() || stream.host.streamingPaused) return;
  const std::string& job = with.index.NetworkPointJob(step.to);
  if (job.empty()) return StepOutOfTheWorld(step.to);
  // Nothing is started for the main region, for a neighbour whose floor is already being prepared,
  // or where ground is found. A running view preparation does not hold the request back and is
  // cancelled by it.
  if (job == stream.main->job || PreparesFloorOf(job) || with.ground.TryGround(step.to)) return;
  PrepareNeighbour({step, job, lookAhead}).Detach();
}

void NeighbourRequests::StepOutOfTheWorld(Vec3 to) {
  // A floor request for an earlier step is no longer of use; a view request may go on.
  if (work.WalksIntoNeighbour()) work.CancelAdjacentNetworkRequest();
  stream.coverage.reset();
  work.PlanAgainAtOnce();
  stream.host.status = with.ground.TryDescribeUnavailableNetworkCoverage(to).value_or(
      L::T("Для соседней области нет ресурсов в проверенном выпуске"));
}

void NeighbourRequests::RequestAdjacentFloorAhead(CoverageStep step) {
  const Vec3 flat = (step.to - step.from) * Vec3(1, 0, 1);
  if (glm::length(flat) < ShortestStep) return;
  const auto ahead = [&](int metres) { return step.to + glm::normalize(flat) * float(metres); };
  const std::string& job = with.index.NetworkPointJob(ahead(AdjacentFloorLookAhead));
  if (job.empty() || job == stream.main->job || with.index.Serving(ahead(AdjacentFloorLookAhead))) return;
  // Finds the first whole metre that belongs to the neighbour. The loop ends at
  // AdjacentFloorLookAhead at the latest, since the point there gave the job. If the neighbour is
  // first met at 5 metres, the target lies at 6.
  int border = 1;
  while (with.index.NetworkPointJob(ahead(border)) != job) ++border;
  RequestNeighbour({step.from, ahead(border + 1)}, true);
}

// ---- View

bool NeighbourRequests::TryPrefetchAdjacentView(const RegionFrustum& view) {
  if (!stream.main->planner || stream.Now() < nextViewAt || failures.ViewRests()) return false;
  const Vec3 center = *stream.position;
  std::string job = ChooseViewNeighbour(center);
  if (job.empty()) return false;
  nextViewAt = stream.Now() + ViewPrefetchSeconds;
  PrepareNeighbour({.step = {center, center}, .job = std::move(job), .view = view}).Detach();
  return true;
}

// Returns the nearest neighbour that is not open yet, otherwise the nearest one whose view has changed.
std::string NeighbourRequests::ChooseViewNeighbour(Vec3 center) {
  const double radius = with.interest.NetworkViewRadius();
  // std::exchange returns the old probe and the right side reads the new one, so a change of place
  // or radius clears the jobs that were found empty.
  if (std::exchange(emptyProbe, {center, radius}) != emptyProbe) emptyJobs.clear();
  std::vector<std::pair<double, std::string>> candidates;
  for (const auto& [tile, job] : with.index.NeighboursOf(center)) {
    const double range = tile.RangeSquared(center);
    if (range <= radius * radius && !emptyJobs.contains(job) && !stream.packNeighboursLoading.contains(job))
      candidates.emplace_back(range, job);
  }
  std::ranges::sort(candidates);

  for (const auto& [range, job] : candidates)
    if (!stream.neighbours.contains(job) && with.neighbours.CanPrepareAdjacentNetworkSlot(job, center)) return job;
  for (const auto& [range, job] : candidates) {
    const SharedRegion neighbour = stream.FindNeighbour(job);
    if (neighbour && !neighbour->pack &&
        neighbour->viewInterest != with.interest.AdjacentViewInterest(*neighbour, center))
      return job;
  }
  return {};
}

// ---- The preparation

Task<> NeighbourRequests::PrepareNeighbour(Preparation run) {
  work.BeginNeighbour({run.source, run.job, run.step, run.view.has_value()},
                      run.view ? "TryPrefetchAdjacentView" : "RequestAdjacentNetworkWindow");
  const HostOperation operation(stream.host);
  // Declared outside the try block, so the permit is still held while an unfinished neighbour is
  // removed below.
  Permit gate;
  try {
    gate = co_await work.residencyGate.Acquire(run.source.Token());
    co_await Prepare(&run);
    work.PlanAgain();
    // From here on the neighbour stays, because the removal below needs the created region to be
    // set.
    run.created = nullptr;
  } catch (const CancelledError&) {
    // The request that has replaced this one will ask again for what is still needed.
  } catch (const std::exception& error) {
    if (!run.source.IsCancelled()) Fail(run, error);
  }
  // The created region is spared if it has become the main one meanwhile.
  if (run.created && !run.created->ready && run.created != stream.main) with.neighbours.Remove(run.created);
  // A request that has been replaced leaves the time of the next choice to its successor.
  if (work.End(run.source)) work.ChooseAtOnce();
}

// Takes a pointer into the frame of PrepareNeighbour, which awaits this task, so that a created
// region is known there even when this throws.
Task<> NeighbourRequests::Prepare(Preparation* run) {
  const CancelToken token = run->source.Token();
  const Vec3 from = run->step.from;
  RequireCurrent(*run);
  SharedRegion neighbour = stream.FindNeighbour(run->job);
  if (!neighbour) {
    auto metadata = co_await with.metadata.OpenAdjacentNetworkMetadata(run->job, token);
    RequireCurrent(*run);
    neighbour = stream.FindNeighbour(run->job);  // a pack may have been finished meanwhile
    if (!neighbour && !with.neighbours.MakeAdjacentNetworkSlot(run->job, from, !run->view)) co_return;
    if (!neighbour) neighbour = run->created = with.neighbours.Create(std::move(metadata));
  }
  if (neighbour->pack || !stream.IsLive(*neighbour)) co_return;

  co_await with.residency.UpdateNetworkResidency(
      {.token = token, .requireCurrent = [this, run] { RequireCurrent(*run); }, .center = from}, {}, run->view);
  RequireCurrent(*run);
  run->view ? AcceptView(*run, neighbour) : AcceptFloor(*run, *neighbour);
}

void NeighbourRequests::RequireCurrent(const Preparation& run) const {
  const double drift = run.view ? NeighbourRegions::ViewHysteresis : AdjacentFloorDrift;
  const std::optional<Vec3>& position = stream.position;
  if (run.source.IsCancelled() || !position || glm::distance(*position, run.step.from) > drift)
    throw CancelledError(run.source.Token());
}

void NeighbourRequests::AcceptFloor(const Preparation& run, LoadedRegion& neighbour) const {
  const Vec3 to = run.step.to;
  // For a look-ahead step one resident chunk is enough; any other step fails without ground at its
  // end.
  if (with.ground.StepGround(neighbour, to) || (run.lookAhead && neighbour.ResidentCount() > 0)) return;
  LogError("[OVWorld] adjacent floor missing job=", run.job, " primary=", stream.main->job,
           " from=", Place(run.step.from), " to=", Place(to), " resident=", Join(neighbour.streamer->Resident(), ","));
  throw DataError(L::T("В соседней области нет настоящей поверхности для следующего шага"));
}

void NeighbourRequests::AcceptView(const Preparation& run, const SharedRegion& neighbour) {
  // A neighbour that is not ready and has nothing in view is removed again. Its job is noted as
  // empty only while the probe is still at the same place, since the set belongs to that probe.
  if (neighbour->ready || !with.interest.SelectNetworkView(*neighbour, run.view, run.step.from, {}).empty()) return;
  if (run.step.from == emptyProbe.first) emptyJobs.insert(run.job);
  with.neighbours.Remove(neighbour);
}

void NeighbourRequests::Fail(const Preparation& run, const std::exception& error) {
  if (run.view) return failures.PauseView(error);
  // If the target has ground by now, the step does not depend on this request and the failure is
  // ignored.
  if (!with.ground.TryGround(run.step.to))
    failures.Fail(L::T("Не удалось подготовить соседнюю область: ") + error.what(), error);
}

}  // namespace orvessa
