/*
 * Shows a sign at a tapped place once the move to it is really sent. Queue notes the target,
 * Dispatch compares each sent move with it and shows the sign, and Observe follows the player
 * until the sign goes or hides it when walking there has become impossible. The sign is created on
 * first use.
 */
#include "controls/movement/destination_marker.h"

#include "controls/movement/movement.h"
#include "controls/movement/movement_click_marker.h"
#include "settings/controls/movement_click_settings.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {
namespace {

constexpr double PendingSeconds = 1.5;
constexpr float SamePlace = 0.001f;
constexpr float ProbeRise = 0.15f, SurfaceReach = 0.08f, SteepestFloor = 0.2f;

// Casts a ray from 0.15 m above the point over 0.3 m downwards. Hits more than 0.08 m away or on
// slopes steeper than about 78 degrees are passed over, and each accepted hit shortens the reach
// for the next chunks. Without a hit the normal points straight up.
Vec3 SurfaceNormal(Vec3 point) {
  Vec3 normal{0, 1, 0};
  float reach = 2 * ProbeRise;
  for (WorldSurfaceChunk* chunk : WorldSurfaceChunk::Active()) {
    const std::optional<Hit> hit = chunk->Raycast({point + Vec3(0, ProbeRise, 0), {0, -1, 0}}, reach);
    if (!hit || glm::distance(hit->point, point) > SurfaceReach || hit->normal.y <= SteepestFloor) continue;
    reach = hit->distance;
    normal = hit->normal;
  }
  return normal;
}

}  // namespace

DestinationMarker::DestinationMarker(Movement& movement) : m(movement) {}

DestinationMarker::~DestinationMarker() = default;

void DestinationMarker::QueueMovementClickMarker(Vec3 target) {
  CancelMovementClickMarker();
  pending = {target, m.Now() + PendingSeconds};
}

void DestinationMarker::DispatchMovementClickMarker(Vec3 target) {
  // A move to another place leaves the queued target waiting for its own.
  if (!pending || m.Now() > pending->until || glm::distance(target, pending->target) > SamePlace) return;
  pending.reset();
  if (!MovementClickSettings::enabled()) return;
  if (!sign) sign = std::make_unique<MovementClickMarker>(m.engine);
  sign->Show(target, SurfaceNormal(target), m.Now());
}

void DestinationMarker::CancelMovementClickMarker() {
  pending.reset();
  if (sign) sign->Hide();
}

void DestinationMarker::ObserveMovementClickMarker() {
  // A destination implies that the sign exists, so it can be used below without a check.
  if (!Destination()) return;
  if (!m.client.InWorld() || m.Halted() || m.state.gate.Blocked() || !m.LivingPlayer() || m.state.wasMoving)
    return CancelMovementClickMarker();
  sign->Observe(m.LogicalPlayerPosition(), m.Player()->moving || m.state.route.Active(), m.Now());
}

std::optional<Vec3> DestinationMarker::Destination() const { return sign ? sign->Destination() : std::nullopt; }

}  // namespace orvessa
