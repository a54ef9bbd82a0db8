/*
 * Adds up the horizontal distance that the body covers and plays a step or stroke whenever a
 * stride is complete, and a splash when the body enters or leaves water.
 */
#include "audio/gameplay/footsteps.h"

#include "audio/sound_names.h"

namespace orvessa {
namespace {

constexpr float SwimStride = 1.6f, RunStride = 1.35f, WalkStride = 0.85f;
constexpr float LongestMove = 3;  // in one frame; more is a teleport
constexpr double ShortestStepSeconds = 0.18;

struct Loudness {
  float volume, radius;
};
constexpr Loudness Splash{0.7f, 16}, Stroke{0.55f, 14}, Step{0.45f, 12};

}  // namespace

void Footsteps::Update(const WorldEntity& player, Vec3 at, double now, SoundCues& cues, GameAudioPlayback& playback) {
  const auto play = [&](std::string_view name, Loudness loudness) {
    playback.Play({name, GameAudioChannel::Footsteps, at, player.objectId, loudness.volume, loudness.radius});
  };
  // Without a last position, the first frame counts as no movement.
  const Vec3 move = at - std::exchange(lastPosition, at).value_or(at);
  const float moved = std::hypot(move.x, move.z);
  const bool inWater = player.movementMedium == WorldEntity::WaterMedium;
  // An empty `wasInWater` equals neither value, so a character that first appears in water makes
  // no splash.
  if (std::exchange(wasInWater, inWater) == !inWater && !player.dead)
    play(inWater ? SoundNames::WaterIn : SoundNames::WaterOut, Splash);

  distance = player.dead || !player.moving || moved > LongestMove ? 0 : distance + moved;
  const float stride = inWater ? SwimStride : player.running ? RunStride : WalkStride;
  // If the stride is complete too early, `distance` is kept, and the step sounds as soon as 0.18 s
  // have passed.
  if (distance < stride || now - lastSound < ShortestStepSeconds) return;
  distance = 0;
  lastSound = now;
  if (inWater) return play(SoundNames::SwimStroke, Stroke);
  const SoundNames::Variants& steps = player.running ? SoundNames::RunSteps : SoundNames::WalkSteps;
  play(steps[cues.NextVariant(steps.size())], Step);
}

}  // namespace orvessa
