#pragma once

#include <functional>
#include <optional>

#include "effects/tracks/snow_footprints.h"
#include "effects/tracks/water_ripples.h"

namespace engine {
struct Frame;
}

namespace orvessa {

class WorldWeather;
struct WorldEntity;

// What actors leave behind: prints in snow, and rings on water.
class ActorTracks {
 public:
  // `player` gives where he is, if there is one.
  ActorTracks(Drawing& drawing, const Frame& frame, const WorldWeather& weather,
              std::function<std::optional<Vec3>()> player);

  // For each shown actor, once he is placed: `feet` is where he is drawn, `logical` where the server has him.
  // The server leaves him "moving" after he has arrived, so `underWay` says whether he still is.
  void Observe(const WorldEntity& actor, Vec3 feet, Vec3 logical, bool underWay);
  // After all actors.
  void Tick();
  void Forget(int id);
  void Clear();

  SnowFootprints footprints;
  WaterRipples ripples;

 private:
  void ObserveWaterActor(const WorldEntity& actor, Vec3 logical, bool moves);
  void ObservePuddleStep(const WorldEntity& actor, Vec3 feet);
  bool ShowsRingsAt(Vec3 place, float range) const;

  const Frame& frame;
  const WorldWeather& weather;
  std::function<std::optional<Vec3>()> player;
  std::unordered_map<int, double> swimRipples, puddleSteps;  // when an actor's next ring is due
};

}  // namespace orvessa
