// The motions of people. Each takes the elapsed fraction of its clip; all stay on the spot.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "cast/posture.h"

namespace modelling::cast {

/// The way of holding and using a weapon. `Lamp` is `Sword` with the lantern held up.
enum class Grip { Hand, Sword, Greatsword, Dual, Pole, Bow, Lamp };

struct Motion {
  std::string name;  // name without that of the body
  float seconds, framesPerSecond;
  std::function<Posture(float share)> postureAt;
};

Clip Performed(const Figure& figure, const Motion& motion, std::string name);

Posture Waiting(Grip grip, float share);
Posture Walking(Grip grip, float share);
Posture Running(Grip grip, float share);
Posture OnGuard(Grip grip, float share);
Posture Attacking(Grip grip, float share);
Posture Dying(float share);
Posture Greeting(float share);
/// Gathering magic between the hands, and throwing it. It leaves the hands at ThrowShot.
Posture Gathering(float share);
Posture Throwing(float share);
constexpr float ThrowShot = 0.35f, CastShot = 0.7f, StrikeShot = 0.5f;

/// The motions in the file of a player's body; those with bare hands come first, because the client falls back on the
/// first that it finds.
std::vector<Motion> BodyMotions();
/// The motions that are loaded when needed.
std::vector<Motion> BankMotions();
std::vector<Motion> NpcMotions(Grip grip);

}  // namespace modelling::cast
