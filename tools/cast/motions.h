// How people move. Each motion takes the share of its clip that has passed; all stay on the spot.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "cast/posture.h"

namespace modelling::cast {

/// How what is in the hands is carried and used. `Lamp` is `Sword` with the lantern held up.
enum class Grip { Hand, Sword, Greatsword, Dual, Pole, Bow, Lamp };

struct Motion {
  std::string name;  // without the body's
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
/// Magic between the hands, and thrown. It leaves them at ThrowShot.
Posture Gathering(float share);
Posture Throwing(float share);
constexpr float ThrowShot = 0.35f, CastShot = 0.7f, StrikeShot = 0.5f;

/// What a player's body has with it; the bare hands come first, because the client falls back on the first it finds.
std::vector<Motion> BodyMotions();
/// What is fetched when it is needed.
std::vector<Motion> BankMotions();
std::vector<Motion> NpcMotions(Grip grip);

}  // namespace modelling::cast
