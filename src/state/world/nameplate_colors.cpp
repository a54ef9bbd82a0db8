/*
 * Chooses the name colour of an actor, where the known standing of a player takes precedence over
 * the colour that the server sent.
 */
#include "state/world/nameplate_colors.h"

#include <cmath>

#include "state/world/world_entity.h"

namespace orvessa {

std::uint32_t NameplateColors::ActorName(const WorldEntity& actor, double now) {
  constexpr std::uint32_t Outlaw = 0x0000FF, Flagged = 0xFF00FF;
  if (!actor.isNpc && actor.relationKnown) {
    if (actor.reputation < 0) return Outlaw;
    // Half seconds are counted and the even ones are lit: 3.2 gives 6 and shows the flag colour,
    // 3.7 gives 7 and shows the normal colour.
    const bool lit = std::fmod(std::floor(now * 2), 2) == 0;
    if (actor.pvpFlag == 1 || (actor.pvpFlag == 2 && lit)) return Flagged;
  }
  return Resolve(actor.nameColorBgr, actor.nameColorKnown);
}

}  // namespace orvessa
