/*
 * Runs the combat visuals for one frame. It first empties the cue queue into arrows, shots and
 * launched effects, then picks the actors near enough and in view, and gives these candidates
 * their weapon glow and lasting effects. Arrows are drawn last, between the Begin and End of the
 * source effects. The candidate list and the viewport are shared by the steps and set anew in each
 * frame, so the order of the calls in StepSelected matters.
 */
#include "effects/combat/combat_visual_pool.h"

#include <algorithm>

#include "actors/actor_state.h"
#include "actors/dressing/avatar_equipment.h"
#include "actors/dressing/npc_equipment.h"
#include "measure/game_performance.h"
#include "state/combat/combat_presentation.h"
#include "state/world/world_state.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr float ViewLift = 1, ViewMargin = 0.15f;

}  // namespace

CombatVisualPool::CombatVisualPool(EffectAssets& assets, int rendererBudget, bool sourceAssets)
    : assets(assets), arrows(rendererBudget), sourceEffects(assets, sourceAssets) {
  // CandidateFor stops at the same maximum, so the list never reallocates.
  candidates.reserve(MaximumCandidates);
}

// Sets the counters to zero, or they would go on showing the lines of a pool that is gone.
CombatVisualPool::~CombatVisualPool() { RecordPerformance(0, 0); }

void CombatVisualPool::StepSelected(const EffectFrame& frame, CombatPresentation& presentation,
                                    const WorldActorWindow* selection) {
  const auto scope = GamePerformance::Measure("Combat.Visuals");
  // The time has to be finite: comparisons with NaN are false, so no cue would ever be found too
  // old.
  if (!frame.world || !frame.actors || !std::isfinite(frame.now)) throw ArgumentError("Combat feedback input");
  sourceEffects.Begin(frame);
  viewport.Set(frame.camera);
  // Comes before the readiness check, so cues are consumed even while the layers are not ready and
  // do not pile up. An arrow launched here can already appear in this frame.
  DrainCues(frame, presentation);
  const WorldEntity* own = frame.world->Player();
  const Vec3 player = own ? EnginePosition(own->position) : Vec3(0);
  if (sourceEffects.layers.Ready()) {
    ChooseCandidates(frame, selection, player);
    Enchants(frame);
    Persistent(frame);
  }
  arrows.DrawArrows(frame, viewport, player);
  sourceEffects.End();
  RecordPerformance(arrows.ActiveRenderers(), arrows.AllocatedRenderers());
}

void CombatVisualPool::DrainCues(const EffectFrame& frame, CombatPresentation& presentation) {
  const auto scope = GamePerformance::Measure("Combat.CueDrain");
  int received = 0, stale = 0;
  while (const std::optional<CombatCue> cue = presentation.TryCue()) {
    ++received;
    if (frame.now - cue->started > StaleCueSeconds || !frame.Current(*cue)) {
      ++stale;
    } else if (cue->kind == CombatCueKind::AttackImpact) {
      // Called for every impact; LaunchArrow itself turns down attacks without a bow.
      arrows.LaunchArrow(*cue, frame);
      sourceEffects.shots.ShotHit(*cue);
    } else if (!sourceEffects.shots.ShotCharge(*cue)) {
      sourceEffects.Launch(*cue);
    }
  }
  GamePerformance::Increment("Combat.CuesReceived", received);
  GamePerformance::Increment("Combat.CuesStale", stale);
}

void CombatVisualPool::ChooseCandidates(const EffectFrame& frame, const WorldActorWindow* selection, Vec3 player) {
  candidates.clear();
  if (selection) {
    for (int rank = 0; rank < selection->Count(); ++rank) CandidateFor(selection->SelectedAt(rank), frame, player);
  } else {
    // The player and the selected actor are added first, because the cap on candidates drops
    // whoever comes later in a crowd. For the same reason the ranks above are visited in ascending
    // order.
    CandidateFor(frame.world->PlayerId(), frame, player);
    if (frame.selected != frame.world->PlayerId()) CandidateFor(frame.selected, frame, player);
    for (const auto& [id, actor] : frame.world->Entities()) {
      if (frame.PriorityOf(id) == EffectFrame::Bystander) CandidateFor(id, frame, player);
    }
  }
  std::ranges::sort(candidates);
}

void CombatVisualPool::CandidateFor(int id, const EffectFrame& frame, Vec3 player) {
  const WorldEntity* actor = frame.world->Find(id);
  if (candidates.size() >= MaximumCandidates || !actor || actor->dead) return;
  if (!actor->HasCombatVisuals() && !WeaponEnchantEffects::MayGlow(*actor)) return;
  const Vec3 feet = frame.Body(*actor);
  const Candidate candidate{frame.PriorityOf(id), glm::distance(feet, player), id};
  // Tests the feet and a point a metre above them: from nearby the upper point may be off the screen, from far above
  // the feet.
  const bool seen = viewport.Contains(feet, ViewMargin) || viewport.Contains(feet + Vec3(0, ViewLift, 0), ViewMargin) ||
                    candidate.priority == EffectFrame::Own;
  // The player's own character skips the view test but must still be within reach.
  if (seen && candidate.distance <= EffectFrame::Reach(candidate.priority)) candidates.push_back(candidate);
}

void CombatVisualPool::Enchants(const EffectFrame& frame) {
  // Created on first use, which StepSelected allows only once the layers are ready.
  if (!weapons) weapons.emplace(assets, assets.Shared()->GetItems());
  if (!weapons->Ready()) return;
  const auto scope = GamePerformance::Measure("Combat.EnchantVisuals");
  weapons->Begin();
  for (const Candidate& candidate : candidates) {
    const ShownActor* shown = frame.actors->Find(candidate.id);
    if (!shown || !shown->avatar) continue;
    // Can be dereferenced without a check, since CandidateFor found the same id in this world
    // earlier in the frame.
    const WorldEntity& actor = *frame.world->Find(candidate.id);
    const IWeaponModels* models = shown->view.equipment.Get();
    // For an NPC this replaces the equipment's models even when it gives null, and the actor is
    // then skipped.
    if (actor.isNpc) models = shown->view.npc.Get();
    if (models) weapons->Visit(actor, *shown->avatar, *models, frame.now, frame.camera);
  }
  weapons->End();
}

void CombatVisualPool::Persistent(const EffectFrame& frame) {
  const auto scope = GamePerformance::Measure("Combat.PersistentVisuals");
  for (const Candidate& candidate : candidates) {
    // Only a disabled avatar excludes an actor; one without any avatar still gets its effects.
    if (const SceneObject* avatar = frame.actors->Avatar(candidate.id); avatar && !avatar->IsActiveInScene()) continue;
    const std::shared_ptr<WorldEntity> actor = frame.Hold(candidate.id);
    sourceEffects.Cast(actor);
    sourceEffects.Abnormals(actor);
  }
}

void CombatVisualPool::RecordPerformance(int active, int allocated) const {
  GamePerformance::Counter("Combat.RendererBudget", arrows.RendererBudget());
  GamePerformance::Counter("Combat.ActiveRenderers", active);
  GamePerformance::Counter("Combat.AllocatedRenderers", allocated);
}

}  // namespace orvessa
