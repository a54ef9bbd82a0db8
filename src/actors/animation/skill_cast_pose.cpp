/*
 * Turns one cast into a short timeline of clips that fits the time until the hit. Resolve reads
 * the cast from the visual, looks up the combo's clips, stores them as phases with a start and a
 * rate, and writes the shot delay and the hold time back. PhaseAt then picks the phase for a
 * moment and Time the position in its clip, both counted from the stored start of the cast.
 * Current tells whether the phases still belong to the visual's cast.
 */
#include "actors/animation/skill_cast_pose.h"

#include <cmath>

#include "actors/animation/skill_animation_catalog.h"
#include "engine/animation/clip_player.h"
#include "state/combat/actor_combat_presentation.h"

namespace orvessa {
namespace {

using PhaseClips = std::vector<const SkillAnimationCatalog::Clip*>;  // null: the catalog has none for that phase

constexpr double LaunchLead = 0.4, LaunchCutoff = 0.41;  // launch this long before the hit, if there is time
constexpr double MinimumLoopShare = 0.35;                // share of the time until the hit
constexpr double MaximumOverrun = 1.5;                   // seconds after the hit, unless the skill cools longer
constexpr double MinimumRate = 0.35, MaximumRate = 3, InstantSeconds = 0.05;

double RateFor(double clipSeconds, double hit) {
  // A 2 s clip with the hit after 1 s plays at rate 2. With the hit after 0.5 s the rate would be
  // 4 and is cut to 3, so the clip ends after the hit. Instant hits and clips of unknown length
  // play at normal speed.
  return hit > InstantSeconds && clipSeconds > 0 ? std::clamp(clipSeconds / hit, MinimumRate, MaximumRate) : 1;
}

double SecondsOf(const SkillAnimationCatalog::Clip* clip) { return clip ? clip->seconds.value_or(0) : 0; }

// Time from the start of phase `first` until the first shot, at the clips' normal speed.
std::optional<double> UntilShot(const PhaseClips& clips, std::size_t first) {
  double before = 0;
  for (const auto* clip : std::span(clips).subspan(first)) {
    // A clip of unknown length cannot place its shot, so the search goes on. A 0.5 s clip without
    // a shot, then a 1 s clip with its shot at 0.4, give 0.9 s.
    if (SecondsOf(clip) > 0 && clip->shot) return before + *clip->shot * SecondsOf(clip);
    before += SecondsOf(clip);
  }
  return {};
}

double ReleaseStart(const PhaseClips& clips, double hit) {
  // For a hit after 3 s the launch is at 2.6 s. A shot 1.2 s into the release starts it at 1.4 s;
  // a shot 2 s into it would need 0.6 s, which is raised to 1.05 s to leave the loop its share.
  const double launch = hit > 2 * LaunchLead ? hit - LaunchLead : hit / 2;
  return std::max(std::min(launch, hit * MinimumLoopShare), launch - UntilShot(clips, 1).value_or(0));
}

// Delay between the server's launch and the shot in the clips.
double ShotDelay(const PhaseClips& clips, bool loops, double hit) {
  const std::optional<double> until = UntilShot(clips, loops ? 1 : 0);
  if (!until) return 0;
  double total = 0;
  for (const auto* clip : clips) total += SecondsOf(clip);
  // Plain clips are sped up together, so their shot moves too: 2 s of clips with the shot at 1.6 s
  // and the hit after 1 s put it at 0.8 s, 0.2 s after the launch at 0.6 s.
  const double shot = loops ? ReleaseStart(clips, hit) + *until : *until / RateFor(total, hit);
  return std::max(0.0, shot - (hit > LaunchCutoff ? hit - LaunchLead : 0));
}

}  // namespace

void SkillCastPose::Resolve(const SkillAnimationCatalog& catalog, ActorCombatPresentation& visual,
                            const Caster& caster) {
  // Stored before the early returns, so that Current also holds for a cast that ends up without
  // phases.
  revision = visual.animationRevision;
  skillId = visual.castSkillId;
  started = visual.castStarted;
  count = 0;
  const auto skill = catalog.TryCombo(skillId, visual.castSkillLevel);
  if (!skill) return;
  const double hit = std::max(0.0, visual.castDuration);
  const bool loops = skill->combo->loops;
  PhaseClips listed;
  for (int phase = 0; phase < std::ssize(skill->combo->slots); ++phase)
    listed.push_back(catalog.ClipOf(caster.body, *skill->combo, phase, caster.family));
  // Uses the catalog's lengths, so the delay does not depend on which clips the player holds.
  visual.SetCastShotDelay(skillId, ShotDelay(listed, loops, hit));

  const auto held = [&](const SkillAnimationCatalog::Clip* clip) {
    return clip ? ExactClip(caster.names, clip->name) : std::string_view();
  };
  const auto length = [&](std::string_view clip) {
    const engine::ClipState* state = caster.player.State(clip);
    return state && state->clip ? state->clip->Length() : 0.0;
  };
  std::vector<std::string_view> played;
  for (const auto* clip : std::span(listed).subspan(loops ? 1 : 0)) {
    if (!held(clip).empty()) played.push_back(held(clip));
  }

  double end = 0, rate = 1;
  if (loops) {
    const std::string_view loop = held(listed[0]).empty() ? caster.castFallback : held(listed[0]);
    if (loop.empty()) return;
    Add(loop, 0, 1, true);
    end = ReleaseStart(listed, hit);
  } else {
    // Only plain casts need a substitute here; a looping cast without release clips just keeps its
    // loop.
    if (played.empty()) played = {visual.castTargetId == caster.id ? caster.castFallback : caster.strikeFallback};
    if (played[0].empty()) return;
    double total = 0;
    for (const std::string_view clip : played) total += length(clip);
    rate = RateFor(total, hit);
  }
  for (const std::string_view clip : played) {
    Add(clip, end, float(rate), false);
    end += length(clip) / rate;
  }
  // With the hit after 2 s and a cooling time of 0.8 s, the pose is held for at least 2 s and at
  // most 3.5 s.
  const double longest = hit + std::max(skill->coolMilliseconds / 1000.0, MaximumOverrun);
  visual.HoldCastPose(skillId, started + std::clamp(end, hit, longest));
}

void SkillCastPose::Add(std::string_view clip, double start, float rate, bool loops) {
  phases.at(count++) = {std::string(clip), start, rate, loops};
}

bool SkillCastPose::Current(const ActorCombatPresentation& visual) const {
  return revision == visual.animationRevision && skillId == visual.castSkillId;
}

int SkillCastPose::PhaseAt(double now) const {
  // Searches backwards, so the last phase stays current after its end, and a time before the cast
  // gives the first.
  int phase = count - 1;
  while (phase > 0 && phases[phase].start > now - started) --phase;
  return phase;
}

float SkillCastPose::Time(int phase, double now, float length) const {
  const Phase& playing = phases.at(phase);
  // A plain clip stops at its last moment, while the time of a loop grows past the clip's length.
  const auto time = float(std::max(0.0, (now - started - playing.start) * playing.rate));
  return playing.loops ? time : std::min(time, length);
}

}  // namespace orvessa
