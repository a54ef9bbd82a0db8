/*
 * Shows the effects tied to one avatar, built when first needed and sampled at the owner's
 * position once a frame. Step drives the hero aura, the level burst and the die from the actor's
 * state, while StepCorpse drives the spoil glow alone. Cubic effects come from the stock shared
 * with other actors and are scaled by body height relative to ReferenceHeight. The stock also
 * counts the spoil glows of all actors, so each path that drops a glow has to lower that count
 * exactly once.
 */
#include "effects/markers/actor_event_visual.h"

#include <algorithm>
#include <numbers>

#include "actors/animation/avatar_animation.h"
#include "effects/skills/effect_anchors.h"
#include "effects/skills/effect_assets.h"
#include "settings/graphics/game_graphics_settings.h"
#include "state/world/world_entity.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr Vec3 Up{0, 1, 0};
constexpr float ReferenceHeight = EffectAnchors::DefaultHeight;  // height of a head at which effects have scale 1
constexpr float SmallestSpoil = 0.5f, LargestSpoil = 6;
// Half of DieSide is 0.13, so a PipLift of 0.131 puts the pip centres just outside the surface and
// about half of each sphere shows.
constexpr float DieSide = 0.26f, PipSize = 0.028f, PipLift = 0.131f, PipSpacing = 0.064f;
constexpr float HopSeconds = 1.1f, HopHeight = 0.6f, RestHeight = 0.15f;

bool EffectsOff() { return GameGraphicsSettings::EffectiveEffects() == EffectsQuality::Off; }

// An odd face gets a centre pip, then each pair adds two opposite points. Face 5 gives the centre,
// both (1, 1) corners and both (1, -1) corners; face 6 has no centre and adds the (1, 0) pair.
// Pairs has three entries, so the face must not exceed 7.
std::vector<Vec2> Pips(int face) {
  constexpr Vec2 Pairs[] = {{1, 1}, {1, -1}, {1, 0}};
  std::vector<Vec2> pips(face % 2, Vec2(0));
  for (int pair = 0; pair < face / 2; ++pair) pips.insert(pips.end(), {-Pairs[pair], Pairs[pair]});
  return pips;
}

}  // namespace

bool ActorEventVisual::Wanted(const WorldEntity& actor) { return actor.hero && !actor.dead; }

bool ActorEventVisual::SpoilWanted(const WorldEntity& actor) {
  return actor.isNpc && actor.dead && actor.combatVisuals && actor.combatVisuals->sweepable;
}

// Opposite sides add up to 7: 1 is up and 6 down, 2 and 5 lie on the x axis, 3 and 4 on the z
// axis. Numbers outside 1 to 6 take the nearest side.
Vec3 ActorEventVisual::Face(int face) {
  constexpr Vec3 Normals[] = {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}, {0, 0, -1}, {-1, 0, 0}, {0, -1, 0}};
  return Normals[std::clamp(face, 1, 6) - 1];
}

float ActorEventVisual::SourceHeight() const {
  return EffectAnchors::HeadHeight(Owner().Find<AvatarAnimation>(), Owner().Position()).value_or(ReferenceHeight);
}

void ActorEventVisual::Step(const WorldEntity& actor, double now) {
  if (!IsRunning()) return;
  StepHero(actor, now);
  StepLevelUp(actor, now);
  StepDie(actor, now);
}

void ActorEventVisual::StepHero(const WorldEntity& actor, double now) {
  // Resetting the whole aura also clears `unavailable`, so the effect is tried again when the
  // reason returns.
  if (!Wanted(actor) || EffectsOff()) {
    hero = {};
    return;
  }
  // The library is checked first, so a null from Hero means that it has no such effect, not that
  // it is still loading.
  if (!hero.effect && !hero.unavailable && stock->assets->Shared()) {
    hero.effect = SourceCubicVisual::Hero(stock, actor.objectId);
    hero.unavailable = !hero.effect;
  }
  const float height = SourceHeight();
  Show(hero, actor, height, height / ReferenceHeight, now);
}

void ActorEventVisual::StepCorpse(const WorldEntity& actor, double now) {
  // SpoilWanted comes first because it also proves that combatVisuals is not null.
  if (!SpoilWanted(actor) || !actor.combatVisuals->DeathShown(now) || EffectsOff() || !IsRunning())
    return ReleaseSpoil();
  // A corpse beyond the limit is not marked unavailable, so it keeps asking until another glow
  // gives up its place.
  if (!spoil.effect && !spoil.unavailable && stock->assets->Shared() && stock->spoilGlows < MaximumSpoilGlows) {
    spoil.effect = SourceCubicVisual::Spoil(stock, actor.objectId);
    spoil.unavailable = !spoil.effect;
    if (spoil.effect) ++stock->spoilGlows;
  }
  if (!spoil.effect) return;
  // Uses the standing height, because the head of a corpse in its current pose may lie close to
  // the ground.
  const float height = EffectAnchors::FocusHeight(Owner(), /*onlySourceHead=*/false).value_or(ReferenceHeight);
  Show(spoil, actor, height, std::clamp(height / ReferenceHeight, SmallestSpoil, LargestSpoil), now);
  // Show drops an effect that proved unusable. Its place must be given back here, since
  // ReleaseSpoil will find no effect to count.
  if (!spoil.effect) --stock->spoilGlows;
}

// Lowers the count only while an effect is held, so repeated calls are harmless.
void ActorEventVisual::ReleaseSpoil() {
  if (spoil.effect) --stock->spoilGlows;
  spoil = {};
}

void ActorEventVisual::Show(Aura& aura, const WorldEntity& actor, float height, float scale, double now) {
  if (!aura.effect) return;
  const float centre = EffectAnchors::ServerHalfHeight(actor, height).value_or(height / 2);
  aura.visible = aura.effect->Sample(Owner().Position() + Up * centre, Owner().Rotation(), scale, now);
  // Keeps `unavailable` set so that the next frame does not build the same unusable effect again.
  if (aura.effect->Unusable()) aura = {.effect = nullptr, .unavailable = true};
}

void ActorEventVisual::StepLevelUp(const WorldEntity& actor, double now) {
  // A changed revision restarts the burst even if the last one is still running. The initial -1
  // makes the first step notice an earlier level-up too; the age test below then discards it if it
  // is too old.
  if (std::exchange(levelRevision, actor.levelUpRevision) != actor.levelUpRevision) {
    levelUp.reset();
    levelPending = std::isfinite(actor.levelUpStarted);
  }
  levelVisible = false;
  const double age = now - actor.levelUpStarted, own = levelUp ? levelUp->Duration() : 0;
  // Clearing levelPending as well means that a burst cut short by death or by the setting does not
  // resume before the next revision.
  if (actor.dead || age >= LevelSourceMaximumSeconds || (own > 0 && age >= own) || (levelUp && levelUp->Unusable()) ||
      EffectsOff()) {
    levelUp.reset();
    levelPending = false;
  }
  // Stays pending while no effect can be made, for instance while the library loads, until the age
  // limit ends the attempts.
  if (levelPending) {
    levelUp = SourceCubicVisual::LevelUp(stock, actor.objectId);
    levelPending = !levelUp;
  }
  if (!levelUp || age < 0) return;
  // Age counts from the level-up itself, so an effect built 2 seconds late starts at age 2 instead
  // of playing from the beginning.
  levelUp->started = actor.levelUpStarted;
  levelVisible = levelUp->Sample(Owner().Position(), Owner().Rotation(), SourceHeight() / ReferenceHeight, now);
}

void ActorEventVisual::StepDie(const WorldEntity& actor, double now) {
  const double age = now - actor.diceStarted;
  const bool shown = age >= 0 && age < DiceSeconds && !actor.dead;
  if (shown && !die) die = Owned<SceneObject>(CreateDie());
  if (die) die->SetActive(shown);
  if (!shown) return;
  displayedDice = actor.diceNumber;
  // The hop takes 1.1 seconds: the height rises from 0.15 to 0.75 halfway and returns to 0.15,
  // where it stays because hop stops at 1.
  const float t = float(age), hop = std::min(t / HopSeconds, 1.f);
  die->SetPosition(EnginePosition(actor.dicePosition) +
                   Up * (std::sin(hop * std::numbers::pi_v<float>) * HopHeight + RestHeight));
  // The squared weight lets the tumbling dominate early, with a share of 0.25 for the final pose
  // halfway. At hop 1 the rolled face points up and the tumbling no longer counts.
  die->SetRotation(glm::slerp(Turn({800 * t, 570 * t, 40}), TurnFromTo(Face(displayedDice), Up), hop * hop));
}

SceneObject& ActorEventVisual::CreateDie() {
  using Primitive = AttachmentGeometry::Primitive;
  // The die is a sibling of the avatar, not its child, so it does not follow the avatar and must
  // be hidden and destroyed explicitly.
  SceneObject& root = SceneObject::Create("Server dice", Owner().Parent());
  geometry.Part(root, Primitive::Cube, "Die", Vec3(DieSide), {0.94f, 0.91f, 0.82f});
  for (int face = 1; face <= 6; ++face) {
    const Vec3 normal = Face(face);
    // u and w span the side. For the top and bottom the cross product with Up would be zero, so
    // the z axis replaces it.
    const Vec3 u = Unit(glm::cross(normal, std::abs(normal.y) > 0.5f ? Vec3(0, 0, 1) : Up)), w = glm::cross(normal, u);
    for (const Vec2& pip : Pips(face)) {
      geometry.Part(root, Primitive::Sphere, "Pip", Vec3(PipSize), {0.06f, 0.05f, 0.04f})
          .SetLocalPosition(PipLift * normal + PipSpacing * (pip.x * u + pip.y * w));
    }
  }
  return root;
}

// Hides the effects without releasing them, so a spoil glow keeps its place in the count.
void ActorEventVisual::OnDisable() {
  for (SourceCubicVisual* effect : {levelUp.get(), hero.effect.get(), spoil.effect.get()}) {
    if (effect) effect->Hide();
  }
  levelVisible = hero.visible = spoil.visible = false;
  if (die) die->SetActive(false);
}

// The spoil glow goes first, because giving back its place needs the stock that is reset last.
void ActorEventVisual::OnDestroy() {
  ReleaseSpoil();
  hero = {};
  levelUp.reset();
  die.Reset();
  geometry = {};
  stock.reset();
}

}  // namespace orvessa
