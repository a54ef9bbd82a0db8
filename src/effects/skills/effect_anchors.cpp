/*
 * Turns an actor and an effect stage into a position, rotation and layer. Point tries the weapon
 * blade first, otherwise classifies the attachment or bone name as a socket, places that socket on
 * the body and adds the stage's offset. Body size comes from the avatar's head and the server's
 * collision data, each checked for plausibility, with DefaultHeight as the last resort. The static
 * height functions serve other effects as well.
 */
#include "effects/skills/effect_anchors.h"

#include <algorithm>

#include "actors/actor_state.h"
#include "actors/animation/avatar_animation.h"
#include "actors/dressing/avatar_equipment.h"
#include "effects/emitters/source_skill_emitter.h"
#include "measure/game_performance.h"
#include "runtime/text.h"
#include "world/camera/avatar_camera_focus.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr Vec3 Up{0, 1, 0};
constexpr float LowestHead = 0.05f, CylinderRadiusRatio = 0.4f, MinimumCylinderShare = 0.3f,
                MaximumCylinderShare = 1.6f;
constexpr float OverheadLift = 0.42f, HandHeight = 1.25f;  // in half heights
constexpr float UpperShare = 0.6f;                         // share of the distance from the middle to the head
constexpr float SmallestBody = 0.5f, LargestBody = 6;

// NaN fails the comparison and infinity the second test, so callers get either a usable height or
// nothing.
std::optional<float> Plausible(float height) {
  return height > LowestHead && std::isfinite(height) ? std::optional(height) : std::nullopt;
}

}  // namespace

// Words are matched anywhere in the name and regardless of case, so the order decides. "L Hand"
// also contains "hand" and must be caught by the left side first; "R Hand" falls through to the
// right. A name without a known word means the middle of the body.
EffectAnchors::Socket EffectAnchors::BoneSocket(std::string_view bone) {
  const auto has = [bone](std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(words, [bone](auto word) { return FindNoCase(bone, word) != std::string_view::npos; });
  };
  if (has({"lhand", "l hand", "l_hand", "l finger", "weapon_l"})) return Socket::LeftHand;
  if (has({"hand", "finger", "weapon_r"})) return Socket::RightHand;
  if (EqualsNoCase(bone, "e_bone")) return Socket::Overhead;
  if (has({"head", "eye"})) return Socket::Head;
  if (has({"foot"})) return Socket::Feet;
  return has({"neck", "shoulder"}) ? Socket::Upper : Socket::Location;
}

// A fixed attachment wins over the bone name. Blades map to the hands, which is where an effect
// goes when Point finds no weapon model.
EffectAnchors::Socket EffectAnchors::Classify(int attach, const std::string& bone) {
  if (attach == EffectData::AttachRightHand || attach == EffectData::RightBlade) return Socket::RightHand;
  if (attach == EffectData::AttachLeftHand || attach == EffectData::LeftBlade) return Socket::LeftHand;
  if (attach == EffectData::AttachAlias) return Socket::Overhead;
  if (bone.empty()) return Socket::Location;
  // One lookup both finds and inserts; the word search runs only for a name not seen before.
  const auto [known, added] = sockets.try_emplace(bone);
  if (added) known->second = BoneSocket(bone);
  return known->second;
}

// Drops the vertical part. If less than about a thousandth remains there is no heading to look
// along, and the default orientation is used.
Quat EffectAnchors::Facing(Vec3 direction) {
  const Vec3 level(direction.x, 0, direction.z);
  return glm::dot(level, level) > 1e-6f ? LookAlong(level) * SourceForward : SourceForward;
}

std::optional<float> EffectAnchors::HeadHeight(const AvatarAnimation* animation, Vec3 feet) {
  const std::optional<Vec3> head = animation ? animation->TrySourceHeadPosition() : std::nullopt;
  return head ? Plausible(head->y - feet.y) : std::nullopt;
}

std::optional<float> EffectAnchors::FocusHeight(const SceneObject& avatar, bool onlySourceHead) {
  const auto* focus = avatar.Find<AvatarCameraFocus>();
  if (!focus || (onlySourceHead && !focus->UsesSourceHead())) return {};
  return Plausible(focus->Position().y - avatar.Position().y);
}

// Accepts the server's value if it is 0.3 to 1.6 times the head height: with a head at 0.46 m,
// between 0.138 and 0.736 m. Without a head any positive value passes.
std::optional<float> EffectAnchors::ServerHalfHeight(const WorldEntity& actor, std::optional<float> head) {
  const float half = float(actor.collisionHeight) * MetresInServerUnit;
  const bool fits =
      half > 0 && (!head || (half >= MinimumCylinderShare * *head && half <= MaximumCylinderShare * *head));
  return fits ? std::optional(half) : std::nullopt;
}

// `shown` must be null or have an avatar, which Point ensures. The head comes from the camera
// focus if that follows the source head, otherwise from the current pose.
EffectAnchors::Cylinder EffectAnchors::CylinderOf(const WorldEntity& actor, const ShownActor* shown, Vec3 feet) {
  std::optional<float> head = shown ? FocusHeight(*shown->avatar, /*onlySourceHead=*/true) : std::nullopt;
  if (shown && !head) head = HeadHeight(shown->view.animation.Get(), feet);
  if (const std::optional<float> half = ServerHalfHeight(actor, head))
    return {*half, actor.collisionRadius > 0 ? float(actor.collisionRadius) * MetresInServerUnit
                                             : *half * CylinderRadiusRatio};
  // Counts only heights that the server did send but that did not fit the model, not missing ones.
  if (actor.collisionHeight > 0) GamePerformance::Increment("Combat.SourceCylinderRejected");
  // Without any head this gives a half height of 0.23 and a radius of 0.092.
  const float half = head.value_or(DefaultHeight) / 2;
  return {half, half * CylinderRadiusRatio};
}

Vec3 EffectAnchors::SocketPoint(Socket socket, const AvatarAnimation* animation, Vec3 feet, float halfHeight) {
  if (socket == Socket::Location) return feet + Up * halfHeight;
  if (socket == Socket::Feet) return feet;
  // A plausible height implies that the animation and its head position exist, so both can be
  // dereferenced.
  const Vec3 head = HeadHeight(animation, feet) ? *animation->TrySourceHeadPosition() : feet + Up * DefaultHeight;
  // This is half the head's height, not the halfHeight parameter, which serves only Location. With
  // the head at 0.46 above the feet, Overhead lies at about 0.557, Upper at 0.368 and a missing
  // hand at 0.2875.
  const Vec3 half = Up * ((head.y - feet.y) / 2);
  if (socket == Socket::Head) return head;
  if (socket == Socket::Overhead) return head + half * OverheadLift;
  if (socket == Socket::Upper) return glm::mix(feet + half, head, UpperShare);
  const std::optional<Vec3> hand =
      animation ? animation->TrySourceHandPosition(socket == Socket::LeftHand) : std::nullopt;
  return hand.value_or(feet + half * HandHeight);
}

EffectAnchors::Placement EffectAnchors::Point(const WorldEntity& actor, const EffectData::Binding& stage) {
  const ShownActor* shown = frame.actors->Find(actor.objectId);
  // An actor without an avatar is treated as not shown, so the code below can use the avatar
  // without further checks.
  if (shown && !shown->avatar) shown = nullptr;
  const int layer = shown ? shown->avatar->Layer() : 0;
  if ((stage.attach == EffectData::RightBlade || stage.attach == EffectData::LeftBlade) && shown &&
      shown->view.equipment) {
    if (const SceneObject* weapon = shown->view.equipment->WeaponModel(stage.attach == EffectData::LeftBlade)) {
      const WeaponBlade::Frame blade = blades.Pose(*weapon);
      // The blade has its own frame, so the stage's offset is not applied here.
      return {blade.origin, blade.rotation, layer};
    }
  }
  const Quat rotation = (shown ? shown->avatar->Rotation() : ServerRotation(actor.heading)) * SourceForward;
  const Vec3 feet = frame.Body(actor);
  const Cylinder body = CylinderOf(actor, shown, feet);
  const Vec3 point = SocketPoint(Classify(stage.attach, stage.bone), shown ? shown->view.animation.Get() : nullptr,
                                 feet, body.halfHeight);
  // For a cylinder stage the offset is scaled by radius and half height, so it grows with the
  // body. Scaling comes before the rotation because these axes belong to the body.
  const Vec3 unit = stage.cylinder ? Vec3(body.radius, body.halfHeight, body.radius) * ServerUnitsInMetre : Vec3(1);
  return {point + rotation * (EffectData::Position(stage.offset) * unit), rotation, layer};
}

float EffectAnchors::BodyScale(const WorldEntity& actor) const {
  const ShownActor* shown = frame.actors->Find(actor.objectId);
  const std::optional<float> head = shown ? HeadHeight(shown->view.animation.Get(), frame.Body(actor)) : std::nullopt;
  // A head at 0.92 m gives scale 2. One at 4 m would give about 8.7 and is limited to 6.
  return std::clamp(head.value_or(DefaultHeight) / DefaultHeight, SmallestBody, LargestBody);
}

}  // namespace orvessa
