/*
 * Ranks the actors around the player in two ways. NearbyTargetSelection::Select fills a fixed
 * array of candidates from the visible actors, and IdAt and FirstMonster read that array, which
 * stays as it is until the next Select. CombatTargeting::Next keeps nothing between calls: it
 * sorts the attackable NPCs in reach afresh and steps on from the current target.
 */
#include "controls/targeting/nearby_target_selection.h"

#include <algorithm>

#include "actors/actor_state.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

bool Within(const WorldEntity& player, const WorldEntity& actor, double range) {
  return SquaredDistance(player.position, actor.position) <= range * range;
}

glm::dvec2 UnitOrZero(glm::dvec2 v) {
  const double length = glm::length(v);
  // Too short or non-finite vectors give zero, whose dot product is zero, so the direction then
  // has a neutral effect on the score.
  return length > 1e-5 && std::isfinite(length) ? v / length : glm::dvec2(0);
}

}  // namespace

bool NearbyTargetSelection::Monster(const WorldEntity* actor) {
  return actor && actor->isNpc && actor->attackable && !actor->IsDoor() && !actor->dead;
}

bool NearbyTargetSelection::Listable(const WorldEntity* player, const WorldEntity* actor) {
  if (!player || !actor || player->dead || actor->dead || actor->objectId <= 0) return false;
  // Leaves out the player and the player's own summons. A door passes only if it is not static,
  // can be targeted and has a state.
  if (actor->objectId == player->objectId || actor->summonOwnerId == player->objectId) return false;
  return !actor->door || (!actor->door->IsStatic() && actor->door->targetable && actor->door->hasState);
}

bool NearbyTargetSelection::InRange(const WorldEntity* player, const WorldEntity* actor) {
  return Listable(player, actor) && Within(*player, *actor, InteractionRange);
}

bool NearbyTargetSelection::InSelectionRange(const WorldEntity* player, const WorldEntity* actor) {
  return Listable(player, actor) && Within(*player, *actor, Monster(actor) ? MonsterRange : InteractionRange);
}

void NearbyTargetSelection::Select(const WorldState& world, const ActorState& actors, Vec3 viewForward) {
  count = 0;
  const WorldEntity* player = world.Player();
  // Turns the engine's view direction into the server's ground plane, where x is mirrored and the
  // engine's z is y.
  const glm::dvec2 view = UnitOrZero({-viewForward.x, viewForward.z});
  for (const auto& [id, shown] : actors.visible) {
    const WorldEntity* actor = world.Find(id);
    // A null player fails this test for every actor, so the list stays empty and player is not
    // dereferenced below.
    if (!InSelectionRange(player, actor) || !shown.avatar || !shown.avatar->IsActiveInScene()) continue;
    const double squared = SquaredDistance(player->position, actor->position);
    const bool far = squared > CloseRange * CloseRange;
    const glm::dvec2 way(double(actor->position.x) - player->position.x,
                         double(actor->position.y) - player->position.y);
    // A far actor scores its distance times 1 straight ahead, 2 to the side and 3 behind: at
    // distance 10 that is 10, 20 or 30. A close one scores its squared distance whatever its
    // direction, so the far flag goes along with the score.
    const Candidate next{far, far ? std::sqrt(squared) * (2 - glm::dot(view, UnitOrZero(way))) : squared, id,
                         Monster(actor)};

    const auto place = std::upper_bound(candidates.begin(), candidates.begin() + count, next);
    // The array is full and this actor ranks behind all of it. Otherwise the shift makes room and,
    // in a full array, pushes out the last.
    if (place == candidates.end()) continue;
    std::shift_right(place, candidates.end(), 1);
    *place = next;
    count = std::min(count + 1, MaximumTargets);
  }
}

int NearbyTargetSelection::IdAt(int rank) const {
  if (rank < 0 || rank >= count) throw RangeError("There is no such candidate", "rank");
  return candidates[rank].id;
}

int NearbyTargetSelection::FirstMonster(const std::function<bool(int)>& usable) const {
  for (const Candidate& candidate : std::span(candidates).first(count)) {
    if (candidate.monster && usable(candidate.id)) return candidate.id;
  }
  return 0;
}

int CombatTargeting::Next(const WorldState& world, const ActorState& actors, int currentTarget,
                          const std::function<bool(int)>& inSight) {
  const WorldEntity* player = world.Player();
  if (!player || player->dead) return 0;
  const auto placeOf = [&](int id) -> std::optional<std::pair<double, int>> {
    const WorldEntity* actor = world.Find(id);
    if (!actor || !actor->isNpc || !actor->attackable || actor->dead || !Within(*player, *actor, NextTargetRadius))
      return std::nullopt;
    // The id settles the order of actors at equal distances, so repeated calls go round in the
    // same order.
    return std::pair(SquaredDistance(player->position, actor->position), id);
  };
  std::vector<std::pair<double, int>> round;
  for (const auto& [id, shown] : actors.visible) {
    if (const auto place = placeOf(id)) round.push_back(*place);
  }
  std::ranges::sort(round);
  // Puts the actors after the current one first and the current one last. With squared distances
  // 4, 9 and 25 and the current at 9, the order becomes 25, 4, 9. Without a valid current target
  // the round starts at the nearest.
  if (const auto current = placeOf(currentTarget))
    std::ranges::rotate(round, std::ranges::upper_bound(round, *current));
  // Sight is tested in this order and only up to the first success. The current target can come
  // back if no other is in sight.
  const auto next = std::ranges::find_if(round, inSight, &std::pair<double, int>::second);
  return next == round.end() ? 0 : next->second;
}

}  // namespace orvessa
