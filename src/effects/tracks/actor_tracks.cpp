/*
 * Turns the movement of each shown actor into rings on water and steps for the snow prints.
 * Observe judges from death, movement medium and flight whether an actor walks, and then serves
 * the swim rings, the puddle rings and the footprints; Tick ages rings and prints afterwards. Two
 * maps keep the time at which an actor's next ring is due. An entry in swimRipples also means that
 * the actor was in water when last observed.
 */
#include "effects/tracks/actor_tracks.h"

#include "engine/engine.h"
#include "state/world/world_entity.h"
#include "world/water/water_zones.h"
#include "world/weather/world_weather.h"

namespace orvessa {
namespace {

struct Rhythm {
  double every;
  float size, life;
};
constexpr Rhythm Swimming{0.32, 0.55f, 1}, Floating{1.4, 0.4f, 1.8f}, PuddleRun{0.3, 0.42f, 0.75f},
    PuddleWalk{0.48, 0.32f, 0.9f};
constexpr std::array<Rhythm, 3> Splash{{{0.4, 0.45f, 0.8f}, {0.4, 0.75f, 1.05f}, {0.4, 1.05f, 1.3f}}};
constexpr float SwimRange = 35, PuddleRange = 25, PuddlesFromWetness = 0.45f, AboveWater = 1;

bool EffectsOn() { return GameGraphicsSettings::Effects() != EffectsQuality::Off; }

}  // namespace

ActorTracks::ActorTracks(Drawing& drawing, const Frame& frame, const WorldWeather& weather,
                         std::function<std::optional<Vec3>()> player)
    : footprints(drawing, weather.State()),
      ripples(drawing),
      frame(frame),
      weather(weather),
      player(std::move(player)) {}

void ActorTracks::Observe(const WorldEntity& actor, Vec3 feet, Vec3 logical, bool underWay) {
  using enum SnowFootprints::Gait;
  const bool moves = underWay && !actor.dead, walks = moves && actor.movementMedium == 0 && !actor.FlyingMounted();
  ObserveWaterActor(actor, logical, moves);
  if (walks) ObservePuddleStep(actor, feet);
  footprints.Step(actor.objectId, feet, !walks ? Standing : actor.running ? Running : Walking);
}

void ActorTracks::ObserveWaterActor(const WorldEntity& actor, Vec3 logical, bool moves) {
  const auto ring = [&](const Rhythm& rhythm) {
    const std::optional<float> level =
        ShowsRingsAt(logical, SwimRange) ? WaterZones::Surface(logical, AboveWater) : std::nullopt;
    if (level) ripples.Spawn({logical.x, *level, logical.z}, rhythm.size, rhythm.life);
    // Set even when no ring is shown, because the entry marks the actor as swimming; without it
    // the splash would start again in the next frame.
    swimRipples[actor.objectId] = frame.now + rhythm.every;
  };
  const bool swims = actor.movementMedium == WorldEntity::WaterMedium && !actor.FlyingMounted();
  const auto due = swimRipples.find(actor.objectId);
  // State and entry differ when an actor enters or leaves the water, and both make the three rings
  // of a splash.
  if (swims != (due != swimRipples.end())) {
    std::ranges::for_each(Splash, ring);
    // Must follow the splash, which has just written the entry again.
    if (!swims) swimRipples.erase(actor.objectId);
  } else if (swims && frame.now >= due->second) {
    ring(moves ? Swimming : Floating);
  }
}

void ActorTracks::ObservePuddleStep(const WorldEntity& actor, Vec3 feet) {
  if (weather.State().ShownWetness() < PuddlesFromWetness ||
      GameGraphicsSettings::EffectiveWeather() != WeatherQuality::Full)
    return;
  if (!weather.InPuddle(feet) || !ShowsRingsAt(feet, PuddleRange)) return;
  // A new entry starts at 0, so the first step in a puddle makes its ring without waiting.
  double& due = puddleSteps[actor.objectId];
  if (frame.now < due) return;
  const Rhythm& step = actor.running ? PuddleRun : PuddleWalk;
  due = frame.now + step.every;
  ripples.Spawn(feet, step.size, step.life);
}

bool ActorTracks::ShowsRingsAt(Vec3 place, float range) const {
  const std::optional<Vec3> own = EffectsOn() ? player() : std::nullopt;
  return own && glm::distance(*own, place) < range;
}

void ActorTracks::Tick() {
  const std::optional<Vec3> own = player();
  ripples.Tick(float(frame.step));
  // Without a player the focus is a mere placeholder: the last argument is then false, which
  // clears the prints.
  footprints.Tick(float(frame.step), frame.now, own.value_or(Vec3(0)), own && EffectsOn());
}

void ActorTracks::Forget(int id) {
  swimRipples.erase(id);
  puddleSteps.erase(id);
}

void ActorTracks::Clear() {
  footprints.Clear();
  ripples.Clear();
  swimRipples.clear();
  puddleSteps.clear();
}

}  // namespace orvessa
