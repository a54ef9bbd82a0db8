#pragma once

#include <cstdint>
#include <string>

#include "engine/render/values.h"
#include "settings/base.h"

namespace orvessa {

// Celestial bodies other than the sun: its small companion, a giant that passes for three hours in every fifty, and the
// ice moon. Their positions depend only on the clocks, so all players see the same.
class SkyBodies {
 public:
  static constexpr double GiantPassPeriod = 180'000, GiantPassSeconds = 10'800;

  // The sky's latest values that the bodies depend on.
  struct Sky {
    Vec3 sun{0, 1, 0};
    float minute = -1;  // minute of the game's day; below 0 while the sky stands still
    float clear = 1, day = 1;
  };

  // Start of the pass, in seconds since 1970.
  static double GiantPassStart(std::int64_t pass);
  // The sun at a minute of the game's day: it rises at 6:00, is highest towards `heading` at 15:00, and sets at
  // midnight.
  static Vec3 SunAt(float minute, Vec3 heading, float winter);

  // Once a frame. `utcSeconds` count from 1970, `now` is the frame's time.
  void Place(Values& globals, bool show, const Sky& sky, double utcSeconds, double now);

  bool Shown() const { return shown; }
  bool GiantUp() const { return giantProgress >= 0 && giantProgress < 1; }
  bool MoonUp() const { return moonUp; }
  Vec3 GiantDirection() const { return giant; }
  Vec3 IceMoonDirection() const { return moon; }
  // Two lines for developers; empty while they are not shown.
  std::string BodiesStatus() const;

  // For developers.
  double bodyOffset = 0;  // seconds
  float bodySpeed = 1;
  bool previewGiant = false;  // the giant passes all the time
  int nightShift = 0, giantShift = 0;

 private:
  void PlaceCompanion(Values& globals, Vec3 sun) const;
  void PlaceGiant(Values& globals);
  void PlaceMoon(Values& globals, float minute);

  bool shown = false, moonUp = false;
  double seconds = 0, last = -1;
  float giantProgress = -1, moonPhase = 0, moonLit = 1;
  Vec3 giant{}, moon{};
};

}  // namespace orvessa
