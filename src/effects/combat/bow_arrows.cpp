/*
 * Draws the arrows of bow attacks with line renderers. LaunchArrow takes an impact cue, poses both
 * figures and stores the impact point in the space of the target's avatar, so that the arrow
 * follows it. DrawArrows then drops finished arrows and draws the remaining ones from their
 * position at the current time, newest first, as a shaft and two fletches. The pool of lines grows
 * on demand within the budget; `used` counts the lines of the current frame.
 */
#include "effects/combat/bow_arrows.h"

#include <algorithm>

#include "actors/actor_state.h"
#include "actors/animation/avatar_animation.h"
#include "actors/dressing/avatar_equipment.h"
#include "effects/emitters/emitter_stock.h"
#include "measure/game_performance.h"
#include "runtime/log.h"
#include "state/world/world_state.h"

namespace orvessa {
namespace {

constexpr Vec3 Up{0, 1, 0};
constexpr float ArrowLength = 0.2f, ArrowFletchLength = 0.045f, ArrowFletchSpread = 0.016f, ArrowShaftWidth = 0.007f,
                ArrowFletchWidth = 0.012f, ArrowEmbedDepth = 0.05f;
constexpr float ArrowImpactHeight = 0.6f;  // share of the height from feet to head
constexpr float Speed = 28, ShortestFlight = 0.08f, LongestFlight = 0.65f, StuckSeconds = 8, MissedSeconds = 0.2f;
constexpr float HeadTop = 0.12f, FallbackHand = 1.1f, FallbackHead = 1.6f;
constexpr float ViewMargin = 0.15f;
constexpr int LinesInArrow = 3;

struct Figure {
  Vec3 body, hand, head;
};

// Returns nothing for an actor whose avatar is disabled.
std::optional<Figure> TryPose(const WorldEntity& actor, const EffectFrame& frame) {
  const Vec3 feet = frame.Body(actor);
  // Estimates above the feet, used for actors that are not shown and for each point the animation
  // cannot supply.
  Figure figure{feet + Up * HeadTop, feet + Up * FallbackHand, feet + Up * FallbackHead};
  const ShownActor* shown = frame.actors->Find(actor.objectId);
  if (!shown || !shown->avatar) return figure;
  if (!shown->avatar->IsActiveInScene()) return {};
  figure.body = feet;
  if (const AvatarAnimation* animation = shown->view.animation.Get()) {
    if (const std::optional<Vec3> head = animation->TrySourceHeadPosition()) figure.head = *head + Up * HeadTop;
    const bool left = shown->view.equipment && shown->view.equipment->Family() == "Bow";
    figure.hand = animation->TrySourceHandPosition(left).value_or(figure.hand);
  }
  return figure;
}

// The appearance is checked as well, so an actor without shown equipment can still count as an
// archer.
bool HasBow(const WorldEntity& actor, const ActorState& actors) {
  const ShownActor* shown = actors.Find(actor.objectId);
  return (shown && shown->view.equipment && shown->view.equipment->Family() == "Bow") ||
         AvatarEquipment::IsBowAppearance(actor);
}

}  // namespace

// Each arrow needs three lines, so the smallest budget of 8 draws two arrows and the largest of 48
// draws 16, fewer than may be stored.
BowArrows::BowArrows(int rendererBudget)
    : rendererBudget(std::clamp(rendererBudget, MinimumRenderers, MaximumRenderers)) {
  // Without the shader the material stays empty: arrows are still launched and expire, but none is
  // drawn.
  if (Shader* shader = SupportedShader("Mobile/CombatFeedback"))
    material = Material::Create(*shader, "Combat feedback shared translucent material");
  else
    LogWarning("OVCombatVisuals: CombatFeedback shader is unavailable; combat feedback disabled");
}

bool BowArrows::LaunchArrow(const CombatCue& cue, const EffectFrame& frame) {
  const WorldEntity *source = frame.world->Find(cue.sourceId), *target = frame.world->Find(cue.targetId);
  if (cue.kind != CombatCueKind::AttackImpact || !source || !target || source == target ||
      !HasBow(*source, *frame.actors))
    return false;
  const std::optional<Figure> archer = TryPose(*source, frame), victim = TryPose(*target, frame);
  if (!archer || !victim) return false;

  // With the fallback pose the body is 0.12 and the head 1.6 above the feet, so the impact lies at
  // 0.12 + 0.6 * 1.48, about 1.01.
  const Vec3 impact = glm::mix(victim->body, victim->head, ArrowImpactHeight), way = impact - archer->hand;
  // Archer and impact at almost the same point give no usable direction, so a fixed one replaces
  // it.
  const Vec3 direction = glm::dot(way, way) > 0.001f ? Unit(way) : Vec3(0, 0, 1);
  SceneObject* avatar = frame.actors->Avatar(cue.targetId);
  // Without an avatar the identity leaves the impact in world space, and At uses the identity
  // again to read it back.
  const Mat4 toLocal = avatar ? avatar->WorldToLocal() : Mat4(1);
  if (ActiveArrows() >= MaximumArrows) arrows.erase(arrows.begin());
  // The flight time follows the distance within limits: 14 units take 0.5 s, 28 units would take 1
  // s but get 0.65 s, and 1 unit gets 0.08 s.
  arrows.push_back({cue, archer->hand, direction, avatar, MovePoint(toLocal, impact), MoveVector(toLocal, direction),
                    std::clamp(glm::length(way) / Speed, ShortestFlight, LongestFlight)});
  return true;
}

Ray BowArrows::BowArrow::At(double landed) const {
  const Mat4 toWorld = target ? target->LocalToWorld() : Mat4(1);
  const Vec3 impact = MovePoint(toWorld, localImpact);
  // With a flight of 0.5 s, `landed` = -0.5 gives the origin and -0.25 the middle of the way. The
  // impact is taken from the target's present position, so the path bends towards a moving target.
  if (landed < 0) return {glm::mix(origin, impact, 1 + float(landed) / flight), Unit(impact - origin)};
  // A miss passes through the impact point and flies on at the same speed in its launch direction.
  if (cue.miss) return {impact + direction * (float(landed) * Speed), direction};
  const Vec3 stuck = Unit(MoveVector(toWorld, localDirection));
  return {impact - stuck * ArrowEmbedDepth, stuck};
}

void BowArrows::DrawArrows(const EffectFrame& frame, const ViewportTest& viewport, Vec3 player) {
  std::erase_if(arrows, [&](const BowArrow& arrow) {
    // An arrow launched without an avatar has no body to lose. For the others, a destroyed avatar
    // counts as lost, and so does one that was replaced.
    const bool lostItsBody =
        arrow.target.WasSet() && arrow.target != Ref<SceneObject>(frame.actors->Avatar(arrow.cue.targetId));
    return lostItsBody || !frame.Current(arrow.cue) ||
           frame.now - arrow.cue.started >= (arrow.cue.miss ? MissedSeconds : StuckSeconds);
  });
  const int usedBefore = std::exchange(used, 0);
  // Going from the newest backwards makes a short budget cost the oldest arrows. Checking for all
  // three lines at once prevents half an arrow.
  for (auto arrow = arrows.rbegin(); material && arrow != arrows.rend() && used + LinesInArrow <= rendererBudget;
       ++arrow) {
    const CombatCue& cue = arrow->cue;
    const double landed = frame.now - cue.started;
    // The cue's time is the impact, so an arrow with a flight of 0.5 s and a cue at 10 s stays
    // hidden until 9.5 s.
    if (landed < -arrow->flight) continue;
    const Ray ray = arrow->At(landed);
    if (glm::distance(player, ray.origin) > EffectFrame::Reach(frame.PriorityOf(cue.sourceId, cue.targetId))) continue;
    // A hit stays opaque until its last second and then fades: 7.5 s after the impact its alpha is
    // 0.5.
    if (viewport.Contains(ray.origin, ViewMargin))
      Draw(ray, cue.miss ? 1 : std::clamp(StuckSeconds - float(landed), 0.f, 1.f),
           arrow->target ? arrow->target->Layer() : 0);
  }
  // Only lines lit in the previous frame and not reused in this one need switching off.
  for (int slot = used; slot < usedBefore; ++slot) lines[slot].renderer->SetEnabled(false);
}

void BowArrows::Draw(const Ray& arrow, float alpha, int layer) {
  const Vec3 tail = arrow.At(-ArrowLength), base = tail + arrow.direction * ArrowFletchLength;
  Segment(layer, tail, arrow.origin, {0.62f, 0.43f, 0.22f, alpha}, ArrowShaftWidth);
  // An arrow pointing straight up or down is parallel to Up, so the cross product vanishes and the
  // X axis serves as the side.
  Vec3 side = Unit(glm::cross(arrow.direction, Up));
  if (side == Vec3(0)) side = {1, 0, 0};
  for (const float spread : {ArrowFletchSpread, -ArrowFletchSpread})
    Segment(layer, base + side * spread, tail, {0.9f, 0.88f, 0.78f, alpha}, ArrowFletchWidth);
}

void BowArrows::Segment(int layer, Vec3 from, Vec3 to, Color color, float width) {
  static const PropertyId BaseColor("_BaseColor"), Core("_Core");
  // A new line is made only when all existing ones are in use this frame. The budget is not
  // checked here; DrawArrows does that before it draws.
  if (used == AllocatedRenderers()) {
    const auto scope = GamePerformance::Measure("Combat.RendererCreate");
    GamePerformance::Increment("Combat.RenderersCreated");
    Owned<SceneObject> object(SceneObject::Create(Concat("Combat feedback pooled ", used)));
    auto& made = object->Add<LineRenderer>();
    made.materials = {material};
    made.castsShadows = made.receivesShadows = false;
    lines.push_back({std::move(object), made});
  }
  LineRenderer& line = *lines[used++].renderer;
  line.Owner().SetLayer(layer);
  line.SetEnabled(true);
  line.points = {from, to};
  line.startWidth = line.endWidth = width;
  // Colour and alpha go into the property block, which lets all lines share one material.
  properties.Set(BaseColor, color);
  properties.Set(Core, 0.f);
  line.SetBlock(properties);
}

}  // namespace orvessa
