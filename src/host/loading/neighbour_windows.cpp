/*
 * Decides which neighbouring regions stay open around the player and closes the others. A position
 * report enters through RecordNetworkStreamPosition, which updates the shared stream state and
 * then prunes; opening is a separate path, where MakeAdjacentNetworkSlot makes room before
 * CreateAdjacentNetworkWindow adds the region. Both paths spare a region that holds the player's
 * position or an end of his coverage. Ranges for streamed regions are squared metres, while packs
 * are compared in server units, so the two must not be mixed.
 */
#include "host/loading/neighbour_windows.h"

#include <algorithm>

#include "host/streamed_world.h"
#include "measure/game_performance.h"
#include "world/engine_position.h"
#include "world/streaming/world_streaming_window.h"

namespace orvessa {
namespace {

constexpr double PruneSeconds = 0.25;

}  // namespace

// Both ends of the coverage count as well as the position, so a region ahead of the player is
// already protected before he gets there.
bool NeighbourWindows::AdjacentOwnsActualPoint(const LoadedRegion& window) const {
  const auto owns = [&](Vec3 point) { return with.index.Covers(window.job, point); };
  return (stream.position && owns(*stream.position)) ||
         (stream.coverage && (owns(stream.coverage->from) || owns(stream.coverage->to)));
}

// Squared distance; infinite for a region that does not touch the tile of the centre.
double NeighbourWindows::AdjacentJobRange(const std::string& job, Vec3 center) const {
  if (with.index.Covers(job, center)) return 0;
  for (const RegionIndex::Neighbour& neighbour : with.index.NeighboursOf(center))
    if (neighbour.job == job) return neighbour.tile.RangeSquared(center);
  // Infinity makes such a region the first choice as a victim, and puts it out of reach for any
  // finite view radius.
  return std::numeric_limits<double>::infinity();
}

// Distance in server units. For the eight tiles around the position it is at most one tile.
double NeighbourWindows::PackGap(const std::string& job, Vec3 position) const {
  // A job that names no tile falls back to the range in metres, converted to server units. An
  // infinite range stays infinite, so such a pack sorts behind all others.
  const std::optional<WorldTile> tile = WorldTile::OfJob(job);
  return tile ? tile->WidestGap(position) : std::sqrt(AdjacentJobRange(job, position)) * ServerUnitsInMetre;
}

// ---- Slots

// Packs occupy no slot: a player who enters a region without a pack must find room, however many packs are around him.
bool NeighbourWindows::HasSlot(const std::string& job) const {
  // A job that is already open needs no new slot and passes even when the limit is reached. With
  // seven streamed regions and three packs open, one slot is still free.
  const auto& all = stream.neighbours;
  return all.contains(job) || std::ranges::count_if(all, [](const auto& each) { return !each.second->pack; }) <
                                  std::ptrdiff_t{MaximumAdjacentNetworkWindows};
}

SharedRegion NeighbourWindows::Victim(const std::string& newcomer, Vec3 position, bool mandatory) const {
  SharedRegion victim;
  // Squares are added, not distances. For a newcomer at 300 m the bar is 90000 + 16384 = 106384,
  // so only a region beyond about 326 m gives way. For a mandatory one the bar is -1, and even a
  // range of 0 passes.
  double farthest = mandatory ? -1 : AdjacentJobRange(newcomer, position) + ViewHysteresis * ViewHysteresis;
  for (const auto& [job, window] : stream.neighbours) {
    const double range = AdjacentJobRange(job, position);
    // Closing a pack would free no slot, so packs are never chosen. Of two equally far regions the
    // first in the map's order wins.
    if (window->pack || AdjacentOwnsActualPoint(*window) || range <= farthest) continue;
    victim = window;
    farthest = range;
  }
  return victim;
}

bool NeighbourWindows::CanPrepareAdjacentNetworkSlot(const std::string& job, Vec3 position) const {
  return HasSlot(job) || Victim(job, position, false);
}

bool NeighbourWindows::MakeAdjacentNetworkSlot(const std::string& job, Vec3 position, bool mandatory) {
  if (HasSlot(job)) return true;
  const SharedRegion victim = Victim(job, position, mandatory);
  // Without a victim this does nothing, and the caller gets false with all neighbours still open.
  RemoveAdjacentNetworkWindow(victim);
  return victim != nullptr;
}

// ---- Opening and closing

SharedRegion NeighbourWindows::CreateAdjacentNetworkWindow(std::shared_ptr<WorldStreamingWindow> window) {
  const auto scope = GamePerformance::Measure("World.CreateAdjacentRegion");
  const std::string job = window->JobID();
  // Thrown before anything is created, so the region that is already open stays untouched.
  if (stream.FindAdjacentNetworkWindow(job)) throw CancelledError({}, "neighbour " + job + " already open");
  const SharedRegion region = stream.CreateRegion(job, "PreparedAdjacentRegion-" + job);
  // Must come before the move in the next statement, which leaves the pointer empty.
  region->catalog = window->Catalog();
  region->window = std::move(window);
  with.chunks.CreateStreamer(region);
  with.metadata.RemovePreparedAdjacentMetadata(job);
  // The region enters the map last, so that an exception in an earlier step leaves no half-made
  // neighbour there.
  return stream.neighbours[job] = region;
}

void NeighbourWindows::RemoveAdjacentNetworkWindow(const SharedRegion& window) {
  if (!window) return;
  const auto scope = GamePerformance::Measure("World.CloseAdjacentRegion");
  // The argument may refer to the map's own element, which the erase destroys; this copy keeps the
  // region alive until it is closed.
  const SharedRegion going = window;
  // Another region may be registered under the same job by now. It stays in the map, and only the
  // one passed in is closed.
  if (stream.FindAdjacentNetworkWindow(going->job) == going) stream.neighbours.erase(going->job);
  stream.CloseRegion(*going);
}

void NeighbourWindows::CancelAdjacentNetworkWindow() {
  // Walks over a copy, since each removal erases from the original map.
  for (const auto& [job, window] : std::map(stream.neighbours)) RemoveAdjacentNetworkWindow(window);
  with.metadata.Clear();
  // Lets the next position report prune at once instead of waiting for the interval to end.
  nextPrune = 0;
}

void NeighbourWindows::DropOptionalAdjacentWindows() {
  if (!work.WalksIntoNeighbour()) work.CancelAdjacentNetworkRequest();
  for (const auto& [job, window] : std::map(stream.neighbours))
    if (!AdjacentOwnsActualPoint(*window)) RemoveAdjacentNetworkWindow(window);
}

void NeighbourWindows::RecordNetworkStreamPosition(Vec3 position) {
  // Checked before any state changes, because comparisons with NaN are false and would quietly
  // defeat the distance tests below.
  if (!IsFinite(position)) throw ArgumentError("Finite actual player position required");
  stream.position = position;
  if (with.interest.ObserveNetworkStreamingMovement(position)) with.circle.ObserveCircularPreparation(position);
  // Coverage that starts too far from the player is stale. It has to go before pruning, or its
  // ends would go on protecting regions that he has left behind.
  if (stream.coverage && glm::distance(stream.coverage->from, position) > StreamedWorld::MaximumCoverageStep)
    stream.coverage.reset();
  PruneAdjacentNetworkWindows(position);
}

void NeighbourWindows::ForgetPlayer() {
  stream.position.reset();
  with.interest.ResetNetworkStreamingMovement();
  with.circle.Forget();
  with.metadata.KeepForEntry(nullptr);
}

bool NeighbourWindows::InReach(const LoadedRegion& window, Vec3 position) const {
  if (!stream.IsLive(window)) return false;
  if (window.pack && PackGap(window.job, position) < PackKeepTiles * WorldTile::Size) return true;
  // With a view radius of 500 m a region stays until it is 628 m away, so small movements at the
  // edge do not close and reopen it. A pack that failed the tile test can still stay by this one.
  return std::sqrt(AdjacentJobRange(window.job, position)) <= with.interest.NetworkViewRadius() + ViewHysteresis;
}

void NeighbourWindows::PruneAdjacentNetworkWindows(Vec3 position) {
  if (stream.Now() < nextPrune) return;
  nextPrune = stream.Now() + PruneSeconds;
  for (const auto& [job, window] : std::map(stream.neighbours)) {
    if (AdjacentOwnsActualPoint(*window) || InReach(*window, position)) continue;
    // A request still running for this job is cancelled first, so that it does not carry on for a
    // region that is being closed.
    if (work.Neighbour() && work.Neighbour()->job == job) work.CancelAdjacentNetworkRequest();
    RemoveAdjacentNetworkWindow(window);
  }
  DropFarPacks(position);
}

// Includes packs that are still being built, so that the memory is free when they need it.
void NeighbourWindows::DropFarPacks(Vec3 position) {
  // Sorted by gap and then by name, so the farthest is last. A pack that is listed both as open
  // and as loading gives the same pair, and counts once.
  std::set<std::pair<double, std::string>> packs;
  for (const auto& [job, window] : stream.neighbours)
    if (window->pack) packs.emplace(PackGap(job, position), job);
  for (const auto& [job, isPack] : stream.packNeighboursLoading)
    if (isPack) packs.emplace(PackGap(job, position), job);
  // With ten packs the two farthest are looked at. One that is still loading or holds the player
  // leaves the set without being closed, and no nearer pack is closed in its place.
  for (; packs.size() > MaximumAdjacentPacks; packs.erase(std::prev(packs.end()))) {
    const SharedRegion farthest = stream.FindAdjacentNetworkWindow(packs.rbegin()->second);
    if (farthest && farthest->pack && !AdjacentOwnsActualPoint(*farthest)) RemoveAdjacentNetworkWindow(farthest);
  }
}

}  // namespace orvessa
