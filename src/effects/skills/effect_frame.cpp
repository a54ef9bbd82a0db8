/*
 * Answers questions about actors and the screen for one frame of effects: who is in the world,
 * where they are shown, how much they matter to the player, and whether a combat cue still
 * concerns the same two actors. Current looks both actors up by id and then compares entity and
 * lifetime, as an id alone could by now belong to another actor.
 */
#include "effects/skills/effect_frame.h"

#include "actors/actor_state.h"
#include "engine/render/camera.h"
#include "state/world/world_state.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

// A cue that was made without the actor's record fits any.
bool Fits(const std::weak_ptr<WorldEntity>& remembered, const std::shared_ptr<WorldEntity>& found) {
  // To owner_before, a pointer that was never set is equivalent to this empty one, but an expired
  // pointer is not. An actor that was remembered and has since gone therefore doesn't pass as
  // unrecorded.
  const std::weak_ptr<WorldEntity> none;
  return remembered.lock() == found || (!remembered.owner_before(none) && !none.owner_before(remembered));
}

}  // namespace

void ViewportTest::Set(const Camera* camera) {
  valid = camera != nullptr;
  if (!valid) return;
  view = camera->WorldToCamera();
  projection = camera->Projection();
  near = camera->nearPlane;
  far = camera->farPlane;
}

bool ViewportTest::Contains(Vec3 point, float margin) const {
  if (!valid) return true;
  const Vec4 seen = view * Vec4(point, 1), clip = projection * seen;
  // The visible range runs from -w to w, so a margin of 0.25 widens the limit to 1.5 w, a quarter
  // of the screen on each side.
  const float limit = clip.w * (1 + 2 * margin);
  return -seen.z > near && -seen.z < far && std::abs(clip.x) < limit && std::abs(clip.y) < limit;
}

bool EffectFrame::TargetLife(const WorldEntity& target, std::int64_t queuedLifetime, double due) {
  return GameAudioCueLifetime::Current(target, queuedLifetime, /*afterDeath=*/false, /*lethalImpact=*/true, due);
}

EffectFrame::Priority EffectFrame::PriorityOf(int id) const {
  return id == world->PlayerId() ? Own : id == selected ? Selected : Bystander;
}

std::shared_ptr<WorldEntity> EffectFrame::Hold(int id) const {
  const std::shared_ptr<WorldEntity>* found = world->Entities().Find(id);
  return found ? *found : nullptr;
}

Vec3 EffectFrame::Body(const WorldEntity& actor) const {
  const SceneObject* avatar = actors->Avatar(actor.objectId);
  return avatar ? avatar->Position() : EnginePosition(actor.position);
}

EffectFrame::Actors EffectFrame::Current(const CombatCue& cue) const {
  auto source = Hold(cue.sourceId), target = Hold(cue.targetId);
  if (!source || !target || !Fits(cue.sourceEntity, source) || !Fits(cue.targetEntity, target)) return {};
  if (!source->HasCombatVisuals() || !target->HasCombatVisuals()) return {};
  if (source->dead || LifetimeOf(*source) != cue.sourceLifetimeRevision) return {};
  // A charge needs a living target, so it doesn't get the allowance for killed ones.
  const bool targetFits = cue.kind == CombatCueKind::ShotCharge
                              ? !target->dead && LifetimeOf(*target) == cue.targetLifetimeRevision
                              : TargetLife(*target, cue.targetLifetimeRevision, cue.started);
  return targetFits ? Actors{std::move(source), std::move(target)} : Actors{};
}

}  // namespace orvessa
