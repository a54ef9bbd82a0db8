/*
 * Finds the actor under a ray or near a point on the screen, and tests whether the player's
 * character has a clear line to an actor. Both kinds of picking filter the visible figures through
 * Pickable, narrow them down with cheap boxes, and pose meshes only for the candidates left; walls
 * are checked last. The renderers of each figure are kept in a shared cache, which RefreshParts
 * renews a few figures at a time and AvatarRenderers fills on demand. Corpses need repeated taps,
 * so PickTarget also depends on the taps before it.
 */
#include "controls/targeting/actor_picking.h"

#include <algorithm>
#include "runtime/numbers.h"

#include "actors/presence/npc_logical_anchor.h"
#include "engine/collision/triangle.h"
#include "engine/render/camera.h"
#include "engine/render/mesh.h"
#include "engine/render/mesh_memory.h"
#include "engine/render/skin_pose.h"
#include "world/camera/game_camera.h"
#include "world/obstruction/camera_obstruction.h"

namespace orvessa {
namespace {

constexpr std::size_t MostAttempts = 8;
constexpr float AvatarSkinBoundsMargin = 0.5f;
constexpr int DeadPickTaps = 3;
constexpr double DeadPickWindow = 0.6;
// The shares are sizes of an outline, relative to the screen's height.
constexpr float NearTapFarShare = 0.04f, NearTapCloseShare = 0.15f, NearTapCloseSlop = 0.1f;
constexpr double OtherFloorHeight = 300;  // in the server's units
constexpr double PartsSeconds = 0.5;
constexpr int FiguresInAFrame = 6;
constexpr float Touching = 0.05f, NearestPick = 0.01f, FarthestPick = 1000;

bool IsShown(const ShownActor* shown) { return shown && shown->avatar && shown->avatar->IsActiveInScene(); }

// Returns false if a corner lies behind the camera.
bool AddOutline(BoundsOfPoints& outline, const Camera& camera, const Bounds& box, const Mat4& place = Mat4(1)) {
  for (int corner = 0; corner < 8; ++corner) {
    const Vec3 side(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
    const Vec3 point = camera.ToScreen(MovePoint(place, box.center + box.extents * side));
    if (point.z <= 0) return false;
    outline.Add(point);
  }
  return true;
}

Rect RectOf(const BoundsOfPoints& outline) {
  const Bounds box = outline.Box();
  return {box.Min().x, box.Min().y, 2 * box.extents.x, 2 * box.extents.y};
}

// Gives 0 inside the outline, otherwise the distance to its nearest edge or corner. For an outline
// from (10, 10) to (30, 50), the point (33, 54) is 3 and 4 outside, so the gap is 5.
float OutlineGap(const Rect& outline, Vec2 point) {
  return glm::length(glm::max(glm::abs(point - outline.Center()) - outline.Size() / 2.f, 0.f));
}

// Shrinks the slop as the figure grows on the screen. With a slop of 26 and a screen 1000 high, an
// outline of 40 or less gets the full 26, one of 95 is halfway and gets 14.3, and one of 150 or
// more gets 2.6.
float NearTapAllowance(const Rect& outline, float slop, float screenHeight) {
  const float size = std::max(outline.width, outline.height) / std::max(screenHeight, 1.f);
  return slop *
         glm::mix(1.f, NearTapCloseSlop, Clamp((size - NearTapFarShare) / (NearTapCloseShare - NearTapFarShare), 0, 1));
}

// Returns a box for the current pose, since a figure's own box is wide enough for every pose.
Bounds BoxInPose(const Renderer& renderer) {
  const auto* skinned = dynamic_cast<const SkinnedRenderer*>(&renderer);
  return skinned && skinned->mesh && !skinned->mesh->Reach().empty() ? ReachBounds(*skinned) : renderer.WorldBounds();
}

// The ray begins at the origin. A triangle is skipped if all its corners lie on the same side of the ray.
std::optional<float> NearestHit(const MeshData& data, std::span<const Vec3> points, Vec3 direction) {
  // The helper axis must not be parallel to the ray, or the cross product would vanish. So a steep
  // ray uses the x axis instead of the y axis.
  const Vec3 across = Unit(glm::cross(direction, std::abs(direction.y) < 0.9f ? Vec3(0, 1, 0) : Vec3(1, 0, 0)));
  const Vec3 above = glm::cross(across, direction);
  std::vector<std::uint8_t> sides(points.size());
  std::ranges::transform(points, sides.begin(), [&](Vec3 point) {
    return std::uint8_t((glm::dot(point, across) < 0 ? 1 : 2) | (glm::dot(point, above) < 0 ? 4 : 8));
  });

  std::optional<float> nearest;
  for (const MeshPart& part : data.parts) {
    const auto corner = [&](std::uint32_t at) { return data.indices[part.firstIndex + at] + part.baseVertex; };
    for (std::uint32_t at = 0; at + 2 < part.indexCount; at += 3) {
      const auto a = corner(at), b = corner(at + 1), c = corner(at + 2);
      // Each corner has one bit for left or right and one for above or below. Corners with 5, 5
      // and 9 share bit 1, so the triangle can't reach the ray. Corners with 5, 6 and 9 share none
      // and get the exact test.
      if (sides[a] & sides[b] & sides[c]) continue;
      const Triangle triangle{points[a], points[b], points[c]};
      if (const auto hit = triangle.Cast({{}, direction}, nearest.value_or(FarthestPick))) nearest = hit->distance;
    }
  }
  return nearest;
}

}  // namespace

const WorldEntity* ActorPicking::Pickable(int id, const ShownActor& shown) const {
  const WorldEntity* player = c.Player();
  const WorldEntity* actor = IsShown(&shown) ? c.client.stores.world.Find(id) : nullptr;
  if (!player || !actor || actor == player) return nullptr;
  const Camera& camera = c.camera.View();
  const bool inFog = glm::distance(shown.position, camera.Owner().Position()) > camera.farPlane;
  return inFog ? nullptr : actor;
}

void ActorPicking::FindParts(const ShownActor& shown, Parts& known) const {
  std::vector<Renderer*> found;
  shown.avatar->Collect(found, Include::ActiveOnly);
  std::erase_if(found, [](const Renderer* renderer) { return !renderer->IsEnabled(); });
  known = {shown.avatar.Get(), {found.begin(), found.end()}, c.Now()};
}

// A figure searched less than 0.5 s ago is passed over without using up the allowance, so the next
// frame gets to the figures after it. At 30 frames a second, six per frame cover about 90 figures
// before the first are due again. Entries whose avatar is gone are removed first, since the map is
// keyed by address.
void ActorPicking::RefreshParts() {
  std::erase_if(parts, [](const auto& entry) { return !entry.second.avatar; });
  int left = FiguresInAFrame;
  for (const auto& [id, shown] : c.actors.visible) {
    if (!IsShown(&shown)) continue;
    Parts& known = parts[shown.avatar.Get()];
    if (known.avatar && c.Now() - known.foundAt < PartsSeconds) continue;
    FindParts(shown, known);
    if (--left == 0) return;
  }
}

// A part that has gone was replaced by others, so the parts are searched again.
const std::vector<Ref<Renderer>>& ActorPicking::AvatarRenderers(const ShownActor& shown) {
  // The returned reference points into the cache. Adding other figures does not move it, but
  // RefreshParts may erase the entry, so don't keep it across frames.
  Parts& known = parts[shown.avatar.Get()];
  const auto runs = [](const Ref<Renderer>& renderer) { return renderer && renderer->IsRunning(); };
  if (known.renderers.empty() || !std::ranges::all_of(known.renderers, runs)) FindParts(shown, known);
  return known.renderers;
}

int ActorPicking::PickTarget(const Ray& ray) {
  // In a heap of corpses a tap counts only for the nearest one, or they would reset each other's count.
  for (std::vector<int> rejected; rejected.size() < MostAttempts;) {
    const Picked picked = PickNearest(ray, rejected);
    // Actors farther along the ray are behind the same wall.
    if (picked.id == 0 || CameraObstruction::Occluded(ray, picked.distance)) return 0;
    // Only the first corpse hit counts the tap, which is why rejected is tested before DeadTapped
    // changes its counter. Unless this tap completes the count, the corpse is rejected and the
    // search goes on, so a living actor lying behind it can still be picked. After eight rejected
    // corpses the tap picks nobody.
    if (!c.client.stores.world.Find(picked.id)->dead || (rejected.empty() && DeadTapped(picked.id))) return picked.id;
    rejected.push_back(picked.id);
  }
  return 0;
}

// Tests the boxes first, in the order of their distance, so that few meshes have to be posed even in a dense crowd.
ActorPicking::Picked ActorPicking::PickNearest(const Ray& ray, std::span<const int> rejected) {
  struct BoxHit {
    Picked at;
    const Renderer* renderer;  // null for an anchor, which has only a box
  };
  std::vector<BoxHit> boxes;
  const auto offer = [&](int id, const Bounds& box, const Renderer* renderer) {
    if (const std::optional<float> distance = Meets(ray, box)) boxes.push_back({{id, *distance}, renderer});
  };
  for (const auto& [id, shown] : c.actors.visible) {
    const WorldEntity* actor = Pickable(id, shown);
    if (!actor || std::ranges::count(rejected, id) > 0) continue;
    if (actor->door && (!actor->door->targetable || !actor->door->hasState || actor->dead)) continue;
    if (shown.view.anchor) offer(id, shown.view.anchor->SelectionBounds(), nullptr);
    for (const Ref<Renderer>& renderer : AvatarRenderers(shown)) {
      // The renderer's own box is the cheap first test. The box for the current pose is worked out
      // only if the ray meets that one, and may still rule the renderer out.
      if (Meets(ray, renderer->WorldBounds())) offer(id, BoxInPose(*renderer), renderer.Get());
    }
  }
  std::ranges::stable_sort(boxes, {}, [](const BoxHit& hit) { return hit.at.distance; });

  Picked best;
  for (const auto& [at, renderer] : boxes) {
    // A mesh can't be hit nearer than the box around it, and the boxes are sorted. With a hit at
    // 12, a next box at 12.5 ends the search, since all later ones are at least as far.
    if (at.distance >= best.distance) break;
    const std::optional<float> distance = renderer ? ModelHit(*renderer, ray) : at.distance;
    if (distance && *distance < best.distance) best = {at.id, *distance};
  }
  return best;
}

std::optional<float> ActorPicking::ModelHit(const Renderer& renderer, const Ray& ray) {
  std::shared_ptr<const MeshData> data;
  if (const auto* skinned = dynamic_cast<const SkinnedRenderer*>(&renderer); skinned && skinned->mesh) {
    const Bounds box = renderer.WorldBounds();
    data = DataOf(*skinned->mesh);
    // Without mesh data the box has to do. It is divided by 1.5 to take off the margin, so that a
    // tap well beside the figure does not hit.
    if (!data) return Meets(ray, {box.center, box.extents / (1 + AvatarSkinBoundsMargin)});
    PosePoints(*skinned, *data, ray.origin, pickVertices);
  } else if (const auto* rigid = dynamic_cast<const MeshRenderer*>(&renderer); rigid && rigid->mesh) {
    if (!(data = DataOf(*rigid->mesh))) return Meets(ray, renderer.WorldBounds());
    Mat4 place = renderer.Owner().LocalToWorld();
    // Moves the mesh so that the ray's start becomes the origin, as NearestHit expects. With a ray
    // from (100, 0, 50), a vertex at (103, 0, 50) becomes (3, 0, 0).
    place[3] -= Vec4(ray.origin, 0);
    data->Read(Attribute::Position, pickVertices);
    for (Vec3& point : pickVertices) point = MovePoint(place, point);
  }
  return data ? NearestHit(*data, pickVertices, ray.direction) : std::nullopt;
}

// The window runs from one tap to the next, so taps at 0, 0.5 and 1.0 s complete the count.
// Another corpse or a longer pause starts again at 1. The third tap wraps the counter to 0, and
// the next round begins from there.
bool ActorPicking::DeadTapped(int id) {
  const double before = std::exchange(deadPickAt, c.Now());
  if (std::exchange(deadPickId, id) != id || deadPickAt - before > DeadPickWindow) deadPickTaps = 0;
  deadPickTaps = (deadPickTaps + 1) % DeadPickTaps;
  return deadPickTaps == 0;
}

std::optional<Bounds> ActorPicking::ActorBounds(const ShownActor* shown) {
  if (!IsShown(shown)) return std::nullopt;
  if (shown->view.anchor) return shown->view.anchor->SelectionBounds();
  BoundsOfPoints all;
  for (const Ref<Renderer>& renderer : AvatarRenderers(*shown)) all.Add(renderer->WorldBounds());
  return all.IsEmpty() ? std::nullopt : std::optional(all.Box());
}

// The caller chooses between the cheap box and the tight one for skinned parts. One corner behind
// the camera voids the whole outline, because its screen position would be meaningless.
std::optional<Rect> ActorPicking::Outline(const ShownActor& shown, Bounds (*boxOfSkin)(const SkinnedRenderer&)) {
  BoundsOfPoints outline;
  for (const Ref<Renderer>& renderer : AvatarRenderers(shown)) {
    const auto* skinned = dynamic_cast<const SkinnedRenderer*>(renderer.Get());
    const auto* rigid = dynamic_cast<const MeshRenderer*>(renderer.Get());
    if (skinned && !AddOutline(outline, c.camera.View(), boxOfSkin(*skinned))) return std::nullopt;
    if (rigid && rigid->mesh &&
        !AddOutline(outline, c.camera.View(), rigid->mesh->bounds, rigid->Owner().LocalToWorld()))
      return std::nullopt;
  }
  return outline.IsEmpty() ? std::nullopt : std::optional(RectOf(outline));
}

// A tight outline requires posing the figure. So the candidates are first sorted by the outline around their bones,
// which is cheap, and never farther from the point.
int ActorPicking::PickNearTap(Vec2 point, float slop) {
  struct Near {
    int id;
    float leastGap;
    Rect loose;
    Vec3 middle;
  };
  const Camera& camera = c.camera.View();
  std::vector<Near> candidates;
  for (const auto& [id, shown] : c.actors.visible) {
    const WorldEntity* actor = Pickable(id, shown);
    const std::optional<Bounds> box = actor && !actor->dead && !actor->IsDoor() ? ActorBounds(&shown) : std::nullopt;
    BoundsOfPoints corners;
    if (!box || !AddOutline(corners, camera, *box) || OutlineGap(RectOf(corners), point) > slop) continue;
    const std::optional<Rect> reach = Outline(shown, [](const SkinnedRenderer& skin) { return BoxInPose(skin); });
    // Without an outline the gap is taken as 0, the least possible, so that the candidate is
    // tested early and not left out by the sorting.
    candidates.push_back({id, reach ? OutlineGap(*reach, point) : 0, RectOf(corners), box->center});
  }
  std::ranges::stable_sort(candidates, {}, &Near::leastGap);

  const Vec3 eye = camera.Owner().Position();
  Picked best;
  for (const auto& [id, leastGap, loose, middle] : candidates) {
    // The tight gap is never below leastGap, so no later candidate can beat the best one. Here
    // best.distance holds a gap in pixels, not a distance in the world.
    if (leastGap >= best.distance || leastGap > slop) break;
    const Rect outline =
        Outline(*c.actors.Find(id), [](const SkinnedRenderer& skin) { return skin.PosedBounds(); }).value_or(loose);
    const float gap = OutlineGap(outline, point), distance = glm::distance(eye, middle);
    if (gap >= best.distance || gap > NearTapAllowance(outline, slop, camera.PixelSize().y)) continue;
    // An actor almost at the eye is skipped, since there would be no usable direction for the ray.
    if (distance >= NearestPick && !CameraObstruction::Occluded({eye, Unit(middle - eye)}, distance)) best = {id, gap};
  }
  return best.id;
}

bool ActorPicking::InSight(int id) {
  const WorldEntity *player = c.Player(), *actor = c.client.stores.world.Find(id);
  if (!player || !actor) return false;
  const double rise = std::abs(double(player->position.z) - actor->position.z);
  // Treats an actor as on another floor if it is at least 300 higher or lower and the height
  // outweighs the horizontal distance. At a rise of 400, one 300 away is out of sight, while one
  // 500 away, as on a slope, still gets the wall test.
  if (rise >= OtherFloorHeight && rise > HorizontalDistance(player->position, actor->position)) return false;
  const std::optional<Bounds> own = ActorBounds(c.actors.Find(player->objectId)),
                              other = ActorBounds(c.actors.Find(id));
  if (!own || !other) return false;
  const Vec3 way = other->center - own->center;
  return !CameraObstruction::Occluded({own->center, Unit(way)}, glm::length(way),
                                      std::max(Touching, 2 * own->extents.y));
}

}  // namespace orvessa
