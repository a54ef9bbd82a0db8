/*
 * Places swimmers between the water's surface and the bed, and works out the targets for walking
 * on the bed and for changing depth. All three rest on FloorBelow, which looks for loaded ground
 * under a probe point. Without such ground, the code goes on as if there were no bed.
 */
#include "controls/movement/swimming.h"

#include "controls/movement/movement.h"
#include "runtime/format.h"
#include "session/senders/movement_senders.h"
#include "ui/toolkit/toolkit_ui.h"
#include "world/engine_position.h"
#include "world/water/water_zones.h"

namespace orvessa {
namespace {

constexpr Vec3 SwimFloorProbeRise{0, 0.6f, 0};
constexpr float BedWalkClearance = 0.1f, SwimBedClearance = 0.22f, SwimDepthStepMetres = 2.5f;
constexpr float LeastDepth = 0.01f, ShortestDive = 0.05f, Nudge = 0.02f;
constexpr double SwimLogSeconds = 3;

}  // namespace

std::optional<float> Swimming::FloorBelow(Vec3 probe) {
  const std::optional<Vec3> ground = m.world.NetworkGroundReady(probe);
  return ground && ground->y < probe.y - LeastDepth ? std::optional(ground->y) : std::nullopt;
}

PlayerControl::SwimmerPlace Swimming::PlaceSwimmer(const WorldEntity& actor, Vec3 logical) {
  if (actor.isNpc) return {logical};
  const std::optional<float> floor = FloorBelow(logical + SwimFloorProbeRise);
  const std::optional<float> surface = WaterZones::Surface(logical, SwimPresentation::SurfaceReach);
  const PlayerControl::SwimmerPlace placed = SwimPresentation::Swimmer(logical, surface, floor);
  if (&actor == m.Player() && m.Now() >= nextSwimLog) {
    nextSwimLog = m.Now() + SwimLogSeconds;
    LogInfo(Format(
        Culture::Invariant(),
        "OVSwimBed server={0:F2} floor={1} drawn={2:F2} onBed={3} surface={4:F2} xz={5:F2}/{6:F2} column={7}",
        logical.y, floor ? Format(Culture::Invariant(), "{0:F2}", *floor) : "-", placed.position.y, int(placed.onBed),
        surface.value_or(-INFINITY), logical.x, logical.z, m.world.DescribeNetworkGround(logical)));
  }
  return placed;
}

// Needs a player. The target keeps its height unless the figure is drawn on the bed, in water, and
// a bed is found at the target.
Vec3 Swimming::BedWalkTarget(Vec3 target) {
  const ShownActor* shown = m.actors.Find(m.Player()->objectId);
  if (!shown || !shown->onBed || m.Player()->movementMedium != WorldEntity::WaterMedium) return target;
  if (const std::optional<float> bed = FloorBelow(Vec3(target.x, shown->position.y, target.z) + SwimFloorProbeRise))
    target.y = *bed + BedWalkClearance;
  return target;
}

Task<> Swimming::SwimDepthStep(Way way) {
  const WorldEntity* player = m.LivingPlayer();
  if (!m.Entered() || !player || player->movementMedium != WorldEntity::WaterMedium || m.Halted())
    return Task<>::Done();
  const Vec3 position = m.LogicalPlayerPosition();
  const SceneObject* avatar = m.actors.Avatar(player->objectId);
  // Adds a small step forward, since a request straight up or down would have no heading.
  Vec3 target = position + Nudge * (avatar ? avatar->Forward() : Vec3(0, 0, 1));
  const std::optional<float> bed = way == Way::Down ? FloorBelow({target.x, position.y, target.z}) : std::nullopt;
  const float lowest = bed ? *bed + SwimBedClearance : -INFINITY;
  // A dive that would gain 0.05 or less is dropped. From a height of 10, a bed at 9.8 gives a
  // lowest point of 10.02, so nothing is sent. A bed at 8.5 gives 8.72, and the step to 7.5 is cut
  // short there. Going up, no bed is looked for and only the surface limits the step.
  if (lowest >= position.y - ShortestDive) return Task<>::Done();
  const float highest = WaterZones::Surface(position, 1).value_or(INFINITY);
  target.y = std::max(std::min(position.y + float(way) * SwimDepthStepMetres, highest), lowest);
  m.routed.CancelMapMovement(AfterRoute::GoOn);  // otherwise the swimmer would return to the depth of that way
  return AsyncAction([&] { return senders::Move(*m.client.session, ToServer(target), player->position); })();
}

}  // namespace orvessa
