/*
 * Finds the height of an avatar's head once and keeps it as a point in the space of a reference
 * object, from which the focus is computed anew on each request. Calibrate prefers a head bone's
 * bind pose, then the live head node, and falls back to the top of the renderers. If asked to, it
 * also measures the body in its idle pose and lets that overrule a head that is missing or lies
 * outside the body. Idle measurements are shared between avatars, so they are stored in the space
 * of the reference and converted for each avatar.
 */
#include "world/camera/avatar_camera_focus.h"

#include <cmath>
#include <unordered_map>

#include "engine/animation/clip_player.h"
#include "engine/render/renderer.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr float HeadlessShare = 0.9f;      // share of a model's height, used where there is no head bone
constexpr float HighestHeadShare = 1.05f;  // a head bone above this share does not belong to the model

template <class T>
std::vector<T*> AllBelow(const SceneObject& root, Include which) {
  std::vector<T*> found;
  root.Collect(found, which);
  return found;
}

SceneObject* FindHead(const SceneObject& root) {
  for (SceneObject* node : AllBelow<SceneObject>(root, Include::Everything)) {
    if (AvatarCameraFocus::HeadName(node->name)) return node;
  }
  return nullptr;
}

// A state named exactly "wait" wins even if it comes late in the list. Otherwise the first one
// whose name starts with "wait" is taken. States without a clip are passed over.
Clip* IdleClip(const ClipPlayer* player) {
  if (!player) return nullptr;
  Clip* first = nullptr;
  for (const ClipState* state : player->States()) {
    if (!state->clip || FindNoCase(state->name, "wait") != 0) continue;
    if (EqualsNoCase(state->name, "wait")) return state->clip.Get();
    if (!first) first = state->clip.Get();
  }
  return first;
}

// Skins without a mesh are dropped because they have nothing to measure, and because TryIdleExtent
// may use the first skin's mesh as its key.
std::vector<SkinnedRenderer*> ShownSkins(const SceneObject& root) {
  std::vector<SkinnedRenderer*> skins = AllBelow<SkinnedRenderer>(root, Include::ActiveOnly);
  std::erase_if(skins, [](const SkinnedRenderer* skin) { return !skin->IsEnabled() || !skin->mesh; });
  return skins;
}

// Holds a body in the first frame of a clip.
class HeldPose {
 public:
  HeldPose(Clip& clip, SceneObject& root) {
    // The local poses must be saved before sampling overwrites them. The destructor puts them back
    // through plain pointers, so the nodes have to outlive this object.
    for (SceneObject* node : AllBelow<SceneObject>(root, Include::Everything)) before.emplace_back(node, node->Local());
    ClipPlayer::Sample(clip, 0, root);
  }
  // A copy would restore the old poses a second time, possibly after the body has moved on.
  HeldPose(const HeldPose&) = delete;
  ~HeldPose() {
    for (const auto& [node, pose] : before) node->SetLocal(pose);
  }

 private:
  std::vector<std::pair<SceneObject*, Pose>> before;
};

}  // namespace

// Lowest and highest point of the body, and the head if one was found. MeasureIdle gives them in
// the space of the reference, TryIdleExtent in that of the avatar.
struct AvatarCameraFocus::Extent {
  float bottom, top;
  std::optional<float> head;
};

AvatarCameraFocus& AvatarCameraFocus::Of(SceneObject& avatar) {
  AvatarCameraFocus* focus = avatar.Find<AvatarCameraFocus>();
  return focus ? *focus : avatar.Add<AvatarCameraFocus>();
}

bool AvatarCameraFocus::HeadName(std::string_view name) {
  // Drops everything up to the last colon, so "model:Bip01 Head" matches. Without a colon rfind
  // returns npos, and adding 1 wraps to 0, so nothing is removed.
  name.remove_prefix(name.rfind(':') + 1);
  return EqualsNoCase(name, "Bip01_head") || EqualsNoCase(name, "Bip01 Head");
}

void AvatarCameraFocus::Calibrate(SceneObject* stableVisualRoot, Measure measure) {
  // Set before measuring, so a calibration that found nothing is not repeated either.
  if (std::exchange(calibrated, true)) return;
  reference = stableVisualRoot ? stableVisualRoot : &Owner();
  SetPoint(0);
  const std::optional<float> restingHead = BindPoseHead();
  const std::optional<float> head = restingHead ? restingHead : LiveHead();

  if (const std::optional<Extent> idle = measure == Measure::IdlePoseToo ? TryIdleExtent() : std::nullopt) {
    const float height = idle->top - idle->bottom;
    const bool below = head && *head < idle->bottom;
    // For an idle body from 0 to 2, a head up to 2.1 is kept. One at 3 is rejected and the focus
    // goes to 1.8. Only when the head lies below the body is the idle pose's own head tried, and
    // it must then lie within the body.
    if (!head || below || *head > idle->bottom + height * HighestHeadShare) {
      usesIdlePose = true;
      usesSourceHead = below && idle->head && *idle->head > idle->bottom && *idle->head <= idle->top;
      return SetPoint(usesSourceHead ? *idle->head : idle->bottom + height * HeadlessShare);
    }
  }
  usesSourceHead = head.has_value();
  usesSourceBindPose = restingHead.has_value();
  // With neither a head nor usable renderers the height is 0, which is the avatar's own position.
  SetPoint(head ? *head : TopOfRenderers().value_or(0));
}

void AvatarCameraFocus::SetPoint(float height) {
  localPoint = MovePoint(reference->WorldToLocal(), MovePoint(Owner().LocalToWorld(), {0, height, 0}));
}

Vec3 AvatarCameraFocus::Position() const {
  Vec3 position = Owner().Position();
  // Only the height comes from the reference. Sideways the focus stays with the avatar, so a body
  // that sways does not shift the camera.
  if (reference) position.y = MovePoint(reference->LocalToWorld(), localPoint).y;
  return position;
}

std::optional<float> AvatarCameraFocus::TryLiveHeadDrop() {
  // The search runs once, and again only if a head that was found has since gone, so a model
  // without a head is not searched on every call.
  if (!std::exchange(liveHeadSearched, true) || (liveHead.WasSet() && !liveHead)) liveHead = FindHead(Owner());
  if (!liveHead) return {};
  return std::max(0.f, Position().y - liveHead->Position().y);
}

std::optional<float> AvatarCameraFocus::BindPoseHead() const {
  for (const SkinnedRenderer* skin : AllBelow<SkinnedRenderer>(Owner(), Include::Everything)) {
    // Bones and bind poses are matched by index, so a skin with differing counts cannot be used.
    if (!skin->mesh || skin->mesh->BindPoses().size() != skin->bones.size()) continue;
    for (std::size_t i = 0; i < skin->bones.size(); ++i) {
      if (!skin->bones[i] || !HeadName(skin->bones[i]->name)) continue;
      // A bind pose takes mesh space to bone space. The last column of its inverse is therefore
      // the bone's place in the mesh, whatever animation is playing.
      const Vec3 inMesh(glm::inverse(skin->mesh->BindPoses()[i])[3]);
      const float height = HeightOf(MovePoint(skin->Owner().LocalToWorld(), inMesh));
      if (std::isfinite(height) && height > 0) return height;
    }
  }
  return {};
}

std::optional<float> AvatarCameraFocus::LiveHead() const {
  for (const SceneObject* node : AllBelow<SceneObject>(Owner(), Include::Everything)) {
    if (HeadName(node->name) && HeightOf(node->Position()) > 0) return HeightOf(node->Position());
  }
  return {};
}

std::optional<float> AvatarCameraFocus::TopOfRenderers() const {
  BoundsOfPoints all;
  for (const Renderer* renderer : AllBelow<Renderer>(Owner(), Include::ActiveOnly)) {
    const Bounds box = renderer->WorldBounds();
    // A single box that is not finite would spoil the union, and a flat one says nothing about
    // height.
    if (renderer->IsEnabled() && IsFinite(box.center) && IsFinite(box.extents) && box.extents.y > 0) all.Add(box);
  }
  if (all.IsEmpty()) return {};
  Vec3 point = Owner().Position();
  // Renderers that reach from 10 to 12 in the world give 11.8, which is then converted to the
  // avatar's space.
  point.y = glm::mix(all.Box().Min().y, all.Box().Max().y, HeadlessShare);
  return HeightOf(point);
}

std::optional<AvatarCameraFocus::Extent> AvatarCameraFocus::TryIdleExtent() const {
  // Heights in the body's space, by idle clip or else by mesh, so that bodies that share one are measured once.
  // Process-wide.
  static std::unordered_map<Ref<Object>, Extent> measured;
  const std::vector<SkinnedRenderer*> skins = ShownSkins(*reference);
  if (skins.empty()) return {};
  Clip* idle = IdleClip(reference->FindBelow<ClipPlayer>(Include::Everything));
  const Ref<Object> key = idle ? Ref<Object>(idle) : Ref<Object>(skins.front()->mesh);
  // Only a successful measurement is stored, so after a failure the next avatar with the same key
  // tries again.
  if (!measured.contains(key)) {
    const std::optional<Extent> extent = MeasureIdle();
    if (!extent) return {};
    // Entries whose clip or mesh is gone are dropped whenever a new one is added, which keeps the
    // map from growing without end.
    std::erase_if(measured, [](const auto& entry) { return !entry.first; });
    measured.emplace(key, *extent);
  }
  // Each avatar applies its own transforms, so bodies of different scale can share one
  // measurement.
  const auto own = [&](float height) { return HeightOf(MovePoint(reference->LocalToWorld(), {0, height, 0})); };
  const Extent& shared = measured.at(key);
  Extent extent{own(shared.bottom), own(shared.top), {}};
  if (shared.head) extent.head = own(*shared.head);
  return extent.bottom < extent.top ? std::optional(extent) : std::nullopt;
}

std::optional<AvatarCameraFocus::Extent> AvatarCameraFocus::MeasureIdle() const {
  ClipPlayer* player = reference->FindBelow<ClipPlayer>(Include::Everything);
  // Declared outside the branch because the pose has to be held until the bounds below have been
  // read.
  std::optional<HeldPose> held;
  std::optional<float> headHeight;
  if (Clip* idle = IdleClip(player)) {
    held.emplace(*idle, player->Owner());
    if (const SceneObject* head = FindHead(player->Owner()))
      headHeight = MovePoint(reference->WorldToLocal(), head->Position()).y;
  }
  BoundsOfPoints all;
  for (const SkinnedRenderer* skin : ShownSkins(*reference)) {
    const Bounds box = skin->PosedBounds();
    if (IsFinite(box.center) && IsFinite(box.extents) && box.extents != Vec3(0))
      all.Add(box.Under(reference->WorldToLocal()));
  }
  if (all.IsEmpty() || all.Box().extents.y <= 0) return {};
  return Extent{all.Box().Min().y, all.Box().Max().y, headHeight};
}

}  // namespace orvessa
