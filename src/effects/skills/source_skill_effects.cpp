/*
 * Shows the layers of skills and abnormal states, and drives the shot effects along with them.
 * Begin opens the frame in the layers, then retries what earlier frames left waiting. Cast adds
 * the stages of a charging cast, while Launch takes a release cue, works out when each remaining
 * stage starts and passes it to LaunchStage, or to AwaitComponent if its component is not there
 * yet. Both may put the stage in pendingStages, which RetryStages empties and partly refills on
 * the next Begin. Abnormals keeps state layers alive and adds those that do not exist.
 */
#include "effects/skills/source_skill_effects.h"

#include <algorithm>

#include "measure/game_performance.h"
#include "state/world/world_entity.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

using EffectData::Binding;
using EffectData::Visual;

// When this many actors are remembered and a new one casts, the whole map is cleared. Those still
// casting then just warm their skill again.
constexpr std::size_t MaximumCastsWarmed = 128;

// Each visual gets a block of CodesPerVisual codes, so index must stay below that number or codes
// of two visuals collide. The product is unsigned so that a large id wraps instead of overflowing.
int CodeOf(int id, int index) { return int(std::uint32_t(id) * LayerRequest::CodesPerVisual + index); }

// Solves distance = v*t + a*t*t/2 for t. From rest with an acceleration of 10, a distance of 20
// takes sqrt(400) / 10 = 2 seconds; at a steady speed of 10 it takes 20 / 10 = 2. Both are then
// clamped. Least keeps the divisor away from zero.
float TravelSeconds(const EffectData::Component& projectile, float distance) {
  constexpr float Least = 0.001f;
  const float v = projectile.speed, a = projectile.accSpeed;
  const float seconds = a > Least ? (std::sqrt(v * v + 2 * a * distance) - v) / a : distance / std::max(v, Least);
  return std::isfinite(seconds)
             ? std::clamp(seconds, SourceSkillEffects::MinimumFlight, SourceSkillEffects::MaximumFlight)
             : SourceSkillEffects::MaximumFlight;
}

}  // namespace

void SourceSkillEffects::Begin(const EffectFrame& frame) {
  // This must come first: both retries below read the time and the actors from the frame it sets.
  layers.Begin(frame);
  if (layers.Ready()) {
    const EffectData::Library& library = *assets.Shared();
    if (!std::exchange(shotsPrefetched, true)) shots.Prefetch(library);
    // Warm is called again on each ready frame until it returns true, while the prefetch above
    // runs once.
    levelUpWarmed = levelUpWarmed || assets.Warm(library.GetItems().levelUp);
  }
  shots.Retry();
  RetryStages();
  layers.Expire();
}

bool SourceSkillEffects::Cast(const std::shared_ptr<WorldEntity>& actor) {
  const EffectFrame& frame = layers.Frame();
  if (!layers.Ready() || !actor->combatVisuals || !actor->combatVisuals->IsCastCharging(frame.now)) return false;
  const ActorCombatPresentation& cast = *actor->combatVisuals;
  std::shared_ptr<WorldEntity> target = frame.Hold(cast.castTargetId);
  if (!target) target = actor;
  if (!layers.Admitted(*actor, *target)) return false;

  // Loads the effects of the flight and the hit during the cast.
  if (castWarm.size() >= MaximumCastsWarmed && !castWarm.contains(actor->objectId)) castWarm.clear();
  // The skill is warmed again until that is done, and anew when the animation revision changes.
  if (CastWarm& warm = castWarm[actor->objectId]; !warm.done || warm.revision != cast.animationRevision)
    warm = {cast.animationRevision, assets.WarmSkill(cast.castSkillId, cast.castSkillLevel)};

  bool shown = false;
  // The |= in the visitor does not short-circuit, so each cast stage reaches Add even after one is
  // shown.
  assets.Shared()->ForEachStage(cast.castSkillId, cast.castSkillLevel,
                                [&](const Visual& visual, int index, const Binding& stage) {
                                  if (stage.phase != EffectData::PhaseCast) return;
                                  shown |= layers
                                               .Add({.source = actor,
                                                     .target = target,
                                                     .kind = LayerKind::Cast,
                                                     .code = CodeOf(visual.id, index),
                                                     .revision = cast.animationRevision,
                                                     .started = cast.castStarted},
                                                    stage)
                                               .empty();
                                });
  return shown;
}

bool SourceSkillEffects::Launch(const CombatCue& cue) {
  const EffectFrame& frame = layers.Frame();
  if (!layers.Ready() || cue.kind != CombatCueKind::SkillRelease) return false;
  // A cue from the future is refused as well as one older than the release window.
  if (frame.now < cue.started || frame.now - cue.started > ReleaseWindowSeconds) return false;
  const EffectFrame::Actors actors = frame.Current(cue);
  if (!actors || !layers.Admitted(*actors.source, *actors.target)) return false;

  const ActorCombatPresentation& caster = *actors.source->combatVisuals;
  const double shot = cue.started + caster.ShotDelay(cue.skillId, cue.started),
               impact = caster.ImpactTime(cue.skillId, cue.started);
  bool shown = false;
  std::optional<double> lands;
  assets.Shared()->ForEachStage(
      cue.skillId, cue.skillLevel, [&](const Visual& visual, int index, const Binding& binding) {
        // Stages of the cast phase belong to Cast. A projectile without flight time would have
        // nothing to cross.
        if (binding.phase == EffectData::PhaseCast || (binding.projectile && visual.flight <= 0)) return;
        const bool strikes = binding.phase == EffectData::PhaseImpact;
        const float flight = FittedFlight(visual, actors, impact - shot);
        // With the shot at 10.3, a flight of 0.5 and a delay of 0.1, an impact stage starts at
        // 10.9 and another at 10.4. A negative delay counts as 0. The stage keeps a pointer to the
        // binding, so the library must outlive the queue.
        const Stage stage{cue, CodeOf(visual.id, index), &binding,
                          shot + (strikes ? flight : 0) + std::max(0.f, binding.delay), flight};
        if (!assets.GetComponent(binding.component)) {
          shown |= AwaitComponent(stage);
        } else if (LaunchStage(stage, actors)) {
          shown = true;
          if (strikes || binding.projectile)
            lands = std::max(lands, std::optional(strikes ? stage.start : shot + flight));
        }
      });
  // lands is the latest landing among the stages launched here, as an empty optional compares less
  // than any time. Stages that wait for a component do not count. The hold is limited from the
  // start of the cue, so a long flight cannot extend it further.
  if (lands && actors.target->isNpc && actors.target != actors.source)
    actors.target->combatVisuals->HoldForImpact(std::min(*lands, cue.started + MaximumImpactHold));
  return shown;
}

// `seconds` until the server's hit, if that is known.
float SourceSkillEffects::FittedFlight(const Visual& visual, const EffectFrame::Actors& actors, double seconds) {
  // The catalog's flight stands for a skill on oneself or one without flight. Otherwise the
  // server's time wins, and an estimate from the projectile's speed comes next.
  if (actors.source == actors.target || visual.flight <= 0) return visual.flight;
  if (std::isfinite(seconds)) return std::clamp(float(seconds), MinimumFittedFlight, MaximumFlight);
  for (const Binding& stage : *visual.stages) {
    const Snapshot<EffectData::Component> component = stage.projectile ? assets.GetComponent(stage.component) : nullptr;
    // A projectile that is not loaded or has no speed cannot give an estimate, so the next stage
    // is tried; if none can, the catalog's flight is used.
    if (!component || (component->speed <= 0 && component->accSpeed <= 0)) continue;
    const Vec3 from = layers.Anchors().Point(*actors.source, stage).position,
               to = layers.Anchors().Point(*actors.target).position;
    return TravelSeconds(*component, glm::distance(from, to) * ServerUnitsInMetre);
  }
  return visual.flight;
}

bool SourceSkillEffects::LaunchStage(const Stage& stage, const EffectFrame::Actors& actors) {
  const EffectLayers::Reject reject = layers.Add({.source = actors.source,
                                                  .target = actors.target,
                                                  .kind = LayerKind::Timed,
                                                  .code = stage.code,
                                                  .revision = stage.binding->multi ? stage.cue.targetId : 0,
                                                  .started = stage.start,
                                                  .flight = stage.flight,
                                                  .origin = stage.cue.started},
                                                 *stage.binding);
  // A refusal by admission ends here without a report.
  if (reject.empty() || reject == EffectLayers::RejectAdmission) return reject.empty();
  const EffectFrame::Priority priority = layers.Frame().PriorityOf(stage.cue.sourceId, stage.cue.targetId);
  // Only a lack of budget is worth a retry, and only for a stage that matters to the player, is
  // recent enough and finds room in the queue.
  if (reject != EffectLayers::RejectBudget || priority == EffectFrame::Bystander ||
      layers.Frame().now > stage.start + StageRetrySeconds || pendingStages.size() >= MaximumPendingStages) {
    Report(stage, reject, priority);
    return false;
  }
  // The flag lets RetryStages name the budget as the reason if the stage expires. True is returned
  // for a queued stage too, so Launch treats it as shown.
  pendingStages.emplace_back(stage).budget = true;
  GamePerformance::Increment("Combat.SourceStageBudgetQueued");
  return true;
}

bool SourceSkillEffects::AwaitComponent(const Stage& stage) {
  const bool loading = assets.IsLoading(stage.binding->component);
  // A component that is neither there nor loading will not arrive, so waiting for it is pointless.
  if (!loading || pendingStages.size() >= MaximumPendingStages) {
    GamePerformance::Increment("Combat.SourceReject.Loading");
    Report(stage, loading ? "queue-full" : "invalid-component");
    return false;
  }
  pendingStages.push_back(stage);
  GamePerformance::Increment("Combat.SourceStageQueued");
  return true;
}

void SourceSkillEffects::RetryStages() {
  // The swap empties pendingStages first, because LaunchStage and the loop itself may add to it
  // during the walk. Reusing both vectors also keeps their memory.
  retried.swap(pendingStages);
  for (const Stage& stage : retried) {
    const EffectFrame::Actors actors = layers.Frame().Current(stage.cue);
    // The limit runs from the stage's own start, not the cue's, so a late impact stage can wait
    // longer for its component.
    if (!actors || layers.Frame().now > stage.start + StageRetrySeconds) {
      GamePerformance::Increment("Combat.SourceStageExpired");
      Report(stage, stage.budget ? EffectLayers::RejectBudget : "expired");
    } else if (assets.GetComponent(stage.binding->component)) {
      // The result can be ignored, since LaunchStage itself queues or reports a stage that it
      // cannot show.
      LaunchStage(stage, actors);
    } else if (assets.IsLoading(stage.binding->component)) {
      pendingStages.push_back(stage);
    } else {
      Report(stage, "invalid-component");
    }
  }
  retried.clear();
}

void SourceSkillEffects::Report(const Stage& stage, std::string_view reason, EffectFrame::Priority priority) {
  layers.Report(stage.cue.skillId, stage.binding->component, reason, priority);
}

bool SourceSkillEffects::Abnormals(const std::shared_ptr<WorldEntity>& actor) {
  if (!actor->combatVisuals || actor->combatVisuals->abnormalEffects->empty() || !layers.Ready()) return false;
  bool shown = false;
  for (const int id : *actor->combatVisuals->abnormalEffects) {
    int index = 0;
    for (const EffectData::Abnormal& record : assets.Shared()->GetAbnormals(id)) {
      // The index advances for each record, shown or not, so a record has the same code in every
      // frame and Touch can find its layer.
      const LayerRequest request{.source = actor,
                                 .target = actor,
                                 .kind = LayerKind::Abnormal,
                                 .code = CodeOf(id, index++),
                                 .abnormalId = id,
                                 .started = layers.Frame().now};
      if (layers.Touch(request)) {
        shown = true;
        continue;
      }
      // state is not a local: a field that is not set here keeps its value, so one that differs
      // between records must be assigned each time.
      state.component = record.component;
      state.scale = record.scale * (record.cylinder ? layers.Anchors().BodyScale(*actor) : 1);
      state.offset = record.offset;
      state.bone = record.bone;
      shown |= layers.Add(request, state).empty();
    }
  }
  return shown;
}

}  // namespace orvessa
