#include "host/streaming/neighbour_requests.h"

#include <algorithm>

#include "host/host_world.h"
#include "measure/game_performance.h"
#include "protocol/failure_text.h"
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

// ---- For the feet

bool NeighbourRequests::PreparesFloorOf(const std::string& job) const {
  return world.work.WalksIntoNeighbour() && world.work.Neighbour()->job == job;
}

void NeighbourRequests::RequestFloor(Preparation run) {
  if (!world.stream.main->window || world.failures.HasFailed() || world.stream.host.streamingPaused) return;
  const auto [from, to] = run.step;
  run.job = world.index.NetworkPointJob(to);
  if (run.job.empty()) return StepOutOfTheWorld(to);
  if (run.job == world.stream.main->job || PreparesFloorOf(run.job)) return;
  const LoadedRegion* window = world.index.Serving(to);
  if (window && world.ground.StepGround(*window, to)) return;
  PrepareAdjacentNetworkWindow(std::move(run)).Detach();
}

void NeighbourRequests::StepOutOfTheWorld(Vec3 to) {
  if (world.work.WalksIntoNeighbour()) world.work.CancelAdjacentNetworkRequest();
  world.stream.coverage.reset();
  world.work.PlanAgainAtOnce();
  world.stream.host.status = world.ground.TryDescribeUnavailableNetworkCoverage(to).value_or(
      L::T("Для соседней области нет ресурсов в проверенном выпуске"));
}

void NeighbourRequests::RequestAdjacentFloorAhead(CoverageStep step) {
  const Vec3 flat = (step.to - step.from) * Vec3(1, 0, 1);
  if (glm::length(flat) < ShortestStep) return;
  const auto ahead = [&](int metres) { return step.to + glm::normalize(flat) * float(metres); };
  const std::string& job = world.index.NetworkPointJob(ahead(AdjacentFloorLookAhead));
  if (job.empty() || job == world.stream.main->job || world.index.Serving(ahead(AdjacentFloorLookAhead))) return;
  int border = 1;
  while (world.index.NetworkPointJob(ahead(border)) != job) ++border;
  RequestFloor({.step = {step.from, ahead(border + 1)}, .lookAhead = true});
}

// ---- For the eyes

bool NeighbourRequests::TryPrefetchAdjacentView(const RegionFrustum& view) {
  const LoadedRegion& main = *world.stream.main;
  if (!main.window || world.stream.Now() < nextViewAt || world.failures.ViewRests()) return false;
  if (!main.pack && !main.streamer->HoldsAll(world.floor.RequiredNetworkChunks())) return false;
  const Vec3 center = *world.stream.position;
  std::string job = ChooseViewNeighbour(center);
  if (job.empty()) return false;
  nextViewAt = world.stream.Now() + ViewPrefetchSeconds;
  PrepareAdjacentNetworkWindow({.step = {center, center}, .view = view, .job = std::move(job)}).Detach();
  return true;
}

// The nearest that is not open yet; else the nearest whose view has changed.
std::string NeighbourRequests::ChooseViewNeighbour(Vec3 center) {
  const double radius = world.interest.NetworkViewRadius();
  if (std::exchange(emptyProbe, {center, radius}) != emptyProbe) emptyJobs.clear();
  std::vector<std::pair<double, std::string>> candidates;
  for (const auto& [tile, job] : world.index.NeighboursOf(center)) {
    const double range = tile.RangeSquared(center);
    if (range <= radius * radius && !emptyJobs.contains(job) && !world.stream.packNeighboursLoading.contains(job))
      candidates.emplace_back(range, job);
  }
  std::ranges::sort(candidates);

  for (const auto& [range, job] : candidates)
    if (!world.stream.neighbours.contains(job) && world.neighbours.CanPrepareAdjacentNetworkSlot(job, center))
      return job;
  for (const auto& [range, job] : candidates) {
    const SharedRegion window = world.stream.FindAdjacentNetworkWindow(job);
    if (window && !window->pack && window->viewInterest != world.interest.AdjacentViewInterest(*window, center))
      return job;
  }
  return {};
}

// ---- The preparation

Task<> NeighbourRequests::PrepareAdjacentNetworkWindow(Preparation run) {
  world.work.BeginNeighbour({run.source, run.job, run.step, run.view.has_value()},
                            run.view ? "TryPrefetchAdjacentView" : "RequestAdjacentNetworkWindow");
  const HostOperation operation(world.stream.host);
  Permit gate;
  try {
    gate = co_await world.work.residencyGate.Acquire(run.source.Token());
    co_await Prepare(&run);
    world.work.PlanAgain();
    run.created = nullptr;
  } catch (const CancelledError&) {
    // Who has taken over will ask again for what is still needed.
  } catch (const std::exception& error) {
    if (!run.source.IsCancelled()) Fail(run, error);
  }
  if (run.created && !run.created->ready && run.created != world.stream.main)
    world.neighbours.RemoveAdjacentNetworkWindow(run.created);
  if (world.work.End(run.source)) world.work.ChooseAtOnce();
}

Task<> NeighbourRequests::Prepare(Preparation* run) {
  const CancelToken token = run->source.Token();
  const Vec3 from = run->step.from;
  RequireCurrent(*run);
  SharedRegion window = world.stream.FindAdjacentNetworkWindow(run->job);
  if (!window) {
    auto metadata = co_await world.metadata.OpenAdjacentNetworkMetadata(run->job, token);
    RequireCurrent(*run);
    window = world.stream.FindAdjacentNetworkWindow(run->job);  // its pack may have come meanwhile
    if (!window && !world.neighbours.MakeAdjacentNetworkSlot(run->job, from, !run->view)) co_return;
    if (!window) window = run->created = world.neighbours.CreateAdjacentNetworkWindow(std::move(metadata));
  }
  if (window->pack || !world.stream.IsLive(*window)) co_return;

  const LoadedRegion& main = *world.stream.main;
  const ChunkIds nearby = run->view && !main.pack ? world.interest.StageNetworkView(
                                                        main, world.floor.RequiredNetworkChunks(), run->view, from)
                                                  : main.streamer->Resident();
  co_await world.residency.UpdateNetworkResidency(
      {.token = token, .requireCurrent = [this, run] { RequireCurrent(*run); }, .center = from}, nearby, run->view);
  RequireCurrent(*run);
  run->view ? AcceptView(*run, window) : AcceptFloor(*run, *window);
}

void NeighbourRequests::RequireCurrent(const Preparation& run) const {
  const double drift = run.view ? NeighbourWindows::ViewHysteresis : AdjacentFloorDrift;
  const std::optional<Vec3>& position = world.stream.position;
  if (run.source.IsCancelled() || !position || glm::distance(*position, run.step.from) > drift)
    throw CancelledError(run.source.Token());
}

void NeighbourRequests::AcceptFloor(const Preparation& run, LoadedRegion& window) const {
  const Vec3 to = run.step.to;
  if (world.ground.StepGround(window, to) || (run.lookAhead && window.ResidentCount() > 0)) return;
  const ChunkIds column = world.floor.RequiredOwnedNetworkChunks(window, {to, to});
  if (!column.empty() && window.streamer->HoldsAll(column))
    return LogWarning("[OVWorld] adjacent floor off server height, server height used · job=", run.job,
                      " to=", Place(to));
  LogError("[OVWorld] adjacent floor missing job=", run.job, " primary=", world.stream.main->job,
           " from=", Place(run.step.from), " to=", Place(to), " resident=", Join(window.streamer->Resident(), ","));
  throw DataError(L::T("В соседней области нет настоящей поверхности для следующего шага"));
}

void NeighbourRequests::AcceptView(const Preparation& run, const SharedRegion& window) {
  if (window->ready || !world.interest.SelectNetworkView(*window, run.view, run.step.from, {}).empty()) return;
  if (run.step.from == emptyProbe.first) emptyJobs.insert(run.job);
  world.neighbours.RemoveAdjacentNetworkWindow(window);
}

void NeighbourRequests::Fail(const Preparation& run, const std::exception& error) {
  if (run.view) return world.failures.PauseView(error);
  const LoadedRegion* window = world.index.Serving(run.step.to);
  if (window && world.ground.StepGround(*window, run.step.to)) return;
  world.failures.Fail(L::T("Не удалось подготовить соседнюю область: ") + FailureText(error), error);
}

}  // namespace orvessa
