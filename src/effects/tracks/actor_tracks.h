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

// Tracks of actors: footprints in snow, and rings on water.
class ActorTracks {
 public:
  // `player` returns the player's position, if there is one.
  ActorTracks(Drawing& drawing, const Frame& frame, const WorldWeather& weather,
              std::function<std::optional<Vec3>()> player);

  // Called for each shown actor after it has been placed: `feet` is where it is drawn, `logical` the server's position.
  // The server leaves actors "moving" after they have arrived, so `underWay` tells whether it is really still moving.
  void Observe(const WorldEntity& actor, Vec3 feet, Vec3 logical, bool underWay);
  // Called after all actors have been observed.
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
  std::unordered_map<int, double> swimRipples, puddleSteps;  // time of each actor's next ring
};

}  // namespace orvessa
