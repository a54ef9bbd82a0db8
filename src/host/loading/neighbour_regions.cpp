/*
 * Decides which neighbour regions stay open beside the main one, and opens and closes them.
 * RecordNetworkStreamPosition stores the player's position and then prunes what is out of reach.
 * Create does not check for room, so MakeAdjacentNetworkSlot has to come first. Regions without a
 * pack share a limited number of slots, while packs have a limit of their own in DropFarPacks. A
 * neighbour that covers the player or an end of the coverage is spared by pruning and by the
 * choice of a victim.
 */
#include "host/loading/neighbour_regions.h"

#include <algorithm>

#include "host/streamed_world.h"
#include "measure/game_performance.h"
#include "world/engine_position.h"
#include "world/streaming/region_planner.h"

namespace orvessa {
namespace {

constexpr double PruneSeconds = 0.25;

}  // namespace

bool NeighbourRegions::AdjacentOwnsActualPoint(const LoadedRegion& neighbour) const {
  const auto owns = [&](Vec3 point) { return with.index.Covers(neighbour.job, point); };
  return (stream.position && owns(*stream.position)) ||
         (stream.coverage && (owns(stream.coverage->from) || owns(stream.coverage->to)));
}

// Squared distance; infinite for a region that does not touch the tile of the centre.
double NeighbourRegions::AdjacentJobRange(const std::string& job, Vec3 center) const {
  if (with.index.Covers(job, center)) return 0;
  for (const RegionIndex::Neighbour& neighbour : with.index.NeighboursOf(center))
    if (neighbour.job == job) return neighbour.tile.RangeSquared(center);
  return std::numeric_limits<double>::infinity();
}

// Distance in server units. For the eight tiles around the position it is at most one tile.
double NeighbourRegions::PackGap(const std::string& job, Vec3 position) const {
  const std::optional<WorldTile> tile = WorldTile::OfJob(job);
  // The root turns the squared range into metres before the conversion to server units.
  return tile ? tile->WidestGap(position) : std::sqrt(AdjacentJobRange(job, position)) * ServerUnitsInMetre;
}

// ---- Slots

// Packs occupy no slot: a player who enters a region without a pack must find room, however many packs are around him.
bool NeighbourRegions::HasSlot(const std::string& job) const {
  const auto& all = stream.neighbours;
  return all.contains(job) || std::ranges::count_if(all, [](const auto& each) { return !each.second->pack; }) <
                                  std::ptrdiff_t{MaximumStreamedNeighbours};
}

SharedRegion NeighbourRegions::Victim(const std::string& newcomer, Vec3 position, bool mandatory) const {
  SharedRegion victim;
  // Ranges are squared. From -1 even a neighbour at range 0 can be displaced, so a mandatory
  // newcomer takes any candidate. An optional one needs a margin: if it is 30 metres away and the
  // hysteresis were 40, a neighbour would have to be farther than 50, as 900 + 1600 = 2500.
  double farthest = mandatory ? -1 : AdjacentJobRange(newcomer, position) + ViewHysteresis * ViewHysteresis;
  for (const auto& [job, neighbour] : stream.neighbours) {
    const double range = AdjacentJobRange(job, position);
    // Closing a pack would free no slot.
    if (neighbour->pack || AdjacentOwnsActualPoint(*neighbour) || range <= farthest) continue;
    victim = neighbour;
    farthest = range;
  }
  return victim;
}

// Answers for an optional newcomer without closing anything.
bool NeighbourRegions::CanPrepareAdjacentNetworkSlot(const std::string& job, Vec3 position) const {
  return HasSlot(job) || Victim(job, position, false);
}

bool NeighbourRegions::MakeAdjacentNetworkSlot(const std::string& job, Vec3 position, bool mandatory) {
  if (HasSlot(job)) return true;
  const SharedRegion victim = Victim(job, position, mandatory);
  // Remove ignores null, so without a victim nothing closes and the result is false.
  Remove(victim);
  return victim != nullptr;
}

// ---- Opening and closing

SharedRegion NeighbourRegions::Create(std::shared_ptr<RegionPlanner> planner) {
  const auto scope = GamePerformance::Measure("World.CreateAdjacentRegion");
  const std::string job = planner->JobID();
  // A second region for the same job would overwrite the first in the map without closing it.
  if (stream.FindNeighbour(job)) throw CancelledError({}, "neighbour " + job + " already open");
  const SharedRegion region = stream.CreateRegion(job, "PreparedAdjacentRegion-" + job);
  region->catalog = planner->Catalog();
  region->planner = std::move(planner);
  with.chunks.CreateStreamer(region);
  with.metadata.RemovePreparedAdjacentMetadata(job);
  // Entered last, so that an exception in a step above leaves no half-made neighbour in the map.
  return stream.neighbours[job] = region;
}

void NeighbourRegions::Remove(const SharedRegion& neighbour) {
  if (!neighbour) return;
  const auto scope = GamePerformance::Measure("World.CloseAdjacentRegion");
  // The argument may refer to the map's own pointer, which the erase destroys. This copy keeps the
  // region alive until it is closed.
  const SharedRegion going = neighbour;
  // The map may hold another region for this job by now, and that one must stay.
  if (stream.FindNeighbour(going->job) == going) stream.neighbours.erase(going->job);
  stream.CloseRegion(*going);
}

void NeighbourRegions::RemoveAll() {
  // Walks over a copy, because Remove erases from the original.
  for (const auto& [job, neighbour] : std::map(stream.neighbours)) Remove(neighbour);
  with.metadata.Clear();
  nextPrune = 0;
}

void NeighbourRegions::DropOptional() {
  if (!work.WalksIntoNeighbour()) work.CancelAdjacentNetworkRequest();
  for (const auto& [job, neighbour] : std::map(stream.neighbours))
    if (!AdjacentOwnsActualPoint(*neighbour)) Remove(neighbour);
}

void NeighbourRegions::RecordNetworkStreamPosition(Vec3 position) {
  // Checked before anything is stored, so a rejected position leaves the state as it was.
  if (!IsFinite(position)) throw ArgumentError("Finite actual player position required");
  // Must come before Prune, which spares the neighbour that covers the stored position.
  stream.position = position;
  if (with.interest.ObserveNetworkStreamingMovement(position)) with.circle.ObserveCircularPreparation(position);
  if (stream.coverage && glm::distance(stream.coverage->from, position) > StreamedWorld::MaximumCoverageStep)
    stream.coverage.reset();
  Prune(position);
}

void NeighbourRegions::ForgetPlayer() {
  stream.position.reset();
  with.interest.ResetNetworkStreamingMovement();
  with.circle.Forget();
  with.metadata.KeepForEntry(nullptr);
}

bool NeighbourRegions::InReach(const LoadedRegion& neighbour, Vec3 position) const {
  if (!stream.IsLive(neighbour)) return false;
  // A pack beyond this distance can still stay through the view radius below. The hysteresis there
  // keeps a region at the edge from closing and opening in turn.
  if (neighbour.pack && PackGap(neighbour.job, position) < PackKeepTiles * WorldTile::Size) return true;
  return std::sqrt(AdjacentJobRange(neighbour.job, position)) <= with.interest.NetworkViewRadius() + ViewHysteresis;
}

void NeighbourRegions::Prune(Vec3 position) {
  if (stream.Now() < nextPrune) return;
  nextPrune = stream.Now() + PruneSeconds;
  for (const auto& [job, neighbour] : std::map(stream.neighbours)) {
    if (AdjacentOwnsActualPoint(*neighbour) || InReach(*neighbour, position)) continue;
    // The pending request for this region is cancelled before the region closes.
    if (work.Neighbour() && work.Neighbour()->job == job) work.CancelAdjacentNetworkRequest();
    Remove(neighbour);
  }
  DropFarPacks(position);
}

// Includes packs that are still being built, so that the memory is free when they need it.
void NeighbourRegions::DropFarPacks(Vec3 position) {
  // Sorted by distance and then by job, so the last entry is the farthest.
  std::set<std::pair<double, std::string>> packs;
  for (const auto& [job, neighbour] : stream.neighbours)
    if (neighbour->pack) packs.emplace(PackGap(job, position), job);
  for (const auto& [job, isPack] : stream.packNeighboursLoading)
    if (isPack) packs.emplace(PackGap(job, position), job);
  // Each turn drops the farthest entry from the set, even if it cannot be closed because it is
  // still loading or covers the player. The loop therefore ends, though more packs than the limit
  // may remain open.
  for (; packs.size() > MaximumAdjacentPacks; packs.erase(std::prev(packs.end()))) {
    const SharedRegion farthest = stream.FindNeighbour(packs.rbegin()->second);
    if (farthest && farthest->pack && !AdjacentOwnsActualPoint(*farthest)) Remove(farthest);
  }
}

}  // namespace orvessa
