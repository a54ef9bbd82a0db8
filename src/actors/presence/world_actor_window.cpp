/*
 * Ranks the published entities around the player and keeps the most important ones up to a limit.
 * Select passes entities through Weigh into a bounded heap, then stores the result in three
 * orders: by importance for SelectedAt, by id for TryLoadKey, and by urgency of loading for First.
 * The three lists hold the same candidates and must be rebuilt and cleared together.
 */
#include "actors/presence/world_actor_window.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

namespace orvessa {
namespace {

constexpr double MetresInUnit = 0.01;
constexpr double AlwaysInViewMetres = 1;

}  // namespace

WorldViewHint::WorldViewHint(double x, double y, double halfAngleDegrees)
    : cosHalfAngle(std::cos(halfAngleDegrees * std::numbers::pi / 180)) {
  const double length = std::hypot(x, y);
  // Rejects a direction too short to be normalised, which would divide by almost zero; Weigh then
  // applies no view penalty.
  valid = length > 1e-6;
  if (!valid) return;
  forwardX = x / length;
  forwardY = y / length;
}

bool Threatens(const WorldEntity& actor, int victimId, double now) {
  const std::optional<ActorCombatPresentation>& fight = actor.combatVisuals;
  return fight && ((fight->attackTargetId == victimId && fight->IsAttacking(now)) ||
                   (fight->castTargetId == victimId && fight->IsCasting(now)));
}

WorldActorWindow::Candidate WorldActorWindow::Weigh(const WorldEntity& actor, const Choice& choice) {
  const WorldEntity& player = *choice.player;
  const double metres = std::sqrt(SquaredDistance(actor.position, player.position)) * MetresInUnit;
  // Shown actors count as nearer than they are, so two at similar distances do not keep displacing
  // each other.
  const double distance = choice.visible(actor.objectId) ? std::max(0.0, metres - VisibleBonus) : metres;

  const double x = double(actor.position.x) - player.position.x, y = double(actor.position.y) - player.position.y;
  const WorldViewHint& view = choice.view;
  // Compares the dot product with the cosine times the length, which avoids a division when the
  // actor stands exactly at the player's position.
  const bool offView = view.valid && distance > AlwaysInViewMetres &&
                       x * view.forwardX + y * view.forwardY < view.cosHalfAngle * std::sqrt(x * x + y * y);
  // The penalty changes the load key and leaves the distance as it is.
  const double loadKey = distance * (!offView ? 1 : distance <= NearRadius ? NearPenalty : OffViewPenalty);

  int priority = Other;
  if (actor.objectId == player.objectId)
    priority = OwnCharacter;
  else if (actor.objectId == choice.targetId || actor.summonOwnerId == player.objectId)
    priority = TargetOrSummon;
  else if (distance <= ThreatRadius && Threatens(actor, player.objectId, choice.now))
    priority = Threat;
  return {priority, distance, metres, actor.objectId, loadKey};
}

void WorldActorWindow::Select(const EntityMap& entities, const Choice& choice) {
  if (choice.maximum < 0 || choice.maximum > Capacity) throw RangeError("Too many actors to show", "maximum");
  Clear();
  if (!choice.player) return;
  // A maximum of zero stands for the full capacity, not for an empty window.
  const std::size_t limit = choice.maximum > 0 ? choice.maximum : Capacity;
  // Heap whose top is the least important actor kept so far.
  for (const auto& [id, actor] : entities) {
    // Ids must be positive because First returns 0 to say that nothing was found.
    if (id <= 0 || !choice.published(*actor)) continue;
    chosen.push_back(Weigh(*actor, choice));
    std::ranges::push_heap(chosen);
    // The heap holds one candidate too many at this point. With a limit of 2, the third is pushed
    // and the least important of the three is dropped.
    if (chosen.size() <= limit) continue;
    std::ranges::pop_heap(chosen);
    chosen.pop_back();
  }
  std::ranges::sort_heap(chosen);
  byId = byLoadOrder = chosen;
  std::ranges::sort(byId, {}, &Candidate::id);
  // Priority comes before the load key, so a distant target loads ahead of a near bystander. The
  // id settles ties and keeps the order stable between selections.
  std::ranges::sort(byLoadOrder, {}, [](const Candidate& one) { return std::tie(one.priority, one.loadKey, one.id); });
}

void WorldActorWindow::Clear() {
  chosen.clear();
  byId.clear();
  byLoadOrder.clear();
}

int WorldActorWindow::SelectedAt(int rank) const {
  if (rank < 0 || rank >= Count()) throw RangeError("No actor has this rank", "index");
  return chosen[rank].id;
}

std::optional<double> WorldActorWindow::TryLoadKey(int id) const {
  const auto found = std::ranges::lower_bound(byId, id, {}, &Candidate::id);
  if (found == byId.end() || found->id != id) return {};
  // Own character, target, summons and threats report 0, whatever their distance or direction.
  return found->priority < Other ? 0 : found->loadKey;
}

int WorldActorWindow::First(const std::function<bool(int)>& include) const {
  for (const Candidate& candidate : byLoadOrder) {
    if (include(candidate.id)) return candidate.id;
  }
  return 0;
}

}  // namespace orvessa
