/*
 * Decides how long one effect layer lives and where it sits in a frame. Outlives checks that both
 * actors are still the same, then whether the cause goes on; if not, it sets stopAt once and lets
 * the layer fade for its linger time. Place follows the anchor, or moves a projectile from its
 * stored start towards the target's present position.
 */
#include "effects/skills/effect_layer.h"

#include <algorithm>

#include "state/world/world_state.h"

namespace orvessa {
namespace {

constexpr float CastReleaseLinger = 0.2f;

}  // namespace

float EffectLayer::Progress(float age) const {
  if (flight <= 0) return 1;
  // Distance under constant acceleration, taken as a share of the whole. With speed 10, accSpeed
  // 10 and a flight of 2, age 1 gives 15 of 40, or 0.375. An unusable total falls back to even
  // motion.
  const auto travelled = [this](float t) { return component->speed * t + component->accSpeed * t * t / 2; };
  const float flown = std::clamp(age, 0.f, flight), whole = travelled(flight);
  return whole > 0 && std::isfinite(whole) ? std::clamp(travelled(flown) / whole, 0.f, 1.f) : flown / flight;
}

bool EffectLayer::Alive(const EffectFrame& frame) const {
  // Compares addresses, since a new actor may have taken over the id.
  if (frame.world->Find(source->objectId) != source.get() || frame.world->Find(target->objectId) != target.get())
    return false;
  if (source->dead || LifetimeOf(*source) != sourceLife) return false;
  return kind == LayerKind::Timed ? EffectFrame::TargetLife(*target, targetLife, origin.value_or(started))
                                  : LifetimeOf(*target) == targetLife;
}

bool EffectLayer::Current(double now) const {
  if (kind == LayerKind::Timed) return now < started + duration;
  const ActorCombatPresentation& visuals = source->CombatVisuals();
  if (kind == LayerKind::Abnormal) return std::ranges::count(*visuals.abnormalEffects, abnormalId) > 0;
  return visuals.IsCastCharging(now) && visuals.animationRevision == revision;
}

bool EffectLayer::Lingers() const {
  if (linger <= 0) return false;
  if (kind == LayerKind::Timed) return !Flies();
  const ActorCombatPresentation& visuals = source->CombatVisuals();
  // A cast that ended without launching gets no fade.
  return kind == LayerKind::Abnormal || (visuals.castLaunched && visuals.animationRevision == revision);
}

bool EffectLayer::Outlives(const EffectFrame& frame) {
  if (!Alive(frame)) return false;
  if (!Releasing()) {
    if (Current(frame.now)) return true;
    if (!Lingers()) return false;
    // A timed layer fades from its planned end, so a late frame doesn't prolong it.
    stopAt = kind == LayerKind::Timed ? started + duration : frame.now;
    if (kind == LayerKind::Cast) {
      *stopAt += source->CombatVisuals().LaunchedShotDelay();
      linger = std::min(linger, CastReleaseLinger);
    }
  }
  return frame.now < *stopAt + linger;
}

EffectAnchors::Placement EffectLayer::Place(EffectAnchors& anchors, const EffectFrame& frame) {
  EffectAnchors::Placement at = anchors.Point(stage.target ? *target : *source, stage);
  if (!Flies() && kind != LayerKind::Timed) return at;
  const auto age = float(frame.now - started);
  // Stored only once, so the start stays put when the caster moves on.
  if (!from && age >= 0 && (Flies() || stage.attach == EffectData::AttachLocation)) from = at.position;
  at.position = from.value_or(at.position);
  if (Flies()) {
    const Vec3 way = anchors.Point(*target).position - at.position;
    at.position += way * Progress(age);
    if (glm::dot(way, way) > 1e-6f) at.rotation = LookAlong(way) * SourceForward;
  } else if (stage.target && source != target) {
    at.rotation = EffectAnchors::Facing(frame.Body(*target) - frame.Body(*source));
  }
  return at;
}

}  // namespace orvessa
