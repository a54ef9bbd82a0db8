#include "windows/shared/nearby_player.h"

#include "state/world/world_state.h"

namespace orvessa {

bool IsNearbyPlayer(const WorldState& world, const WorldEntity& actor) {
  constexpr double Farthest = 8000;  // in the server's units; at this distance, a figure is too small to be seen
  const WorldEntity* own = world.Player();
  return own && !actor.isNpc && &actor != own && HorizontalDistance(actor.position, own->position) < Farthest;
}

}  // namespace orvessa
