/*
 * Computes the eight clips of an animal from its skeleton and a BeastRig. A motion turns share,
 * the passed part of a clip from 0 to 1, into a Bearing, which describes the posture without
 * naming bones. Standing turns that into a Stance: first the body and the parts on it, then the
 * legs. Calling builds on Waiting, Attacking on Threatening and Leaping on Attacking, so an edit
 * to one motion can alter others.
 */
#include "cast/beast.h"
#include "cast/posture.h"

namespace modelling::cast {
namespace {

/// An animal's posture at one moment of a clip. Parts that it does not have are ignored.
struct Bearing {
  Vec3 shift, turn;  // of the body
  Vec3 head, tail;
  float jaw = 0;
  float spread = 0, flap = 0;  // of the wings: 0 folded to 1, and in turns
  float claws = 0;             // raised, 0 to 1
  float tucked = 0;            // at 1 the feet go with the body instead of standing
  // Gives a foot's offset from its resting place; left empty, the feet stay there.
  std::function<Vec3(const BeastRig::Leg&)> step;
};

class Animal {
 public:
  // Only references are kept, so skeleton and rig must outlive the animal.
  Animal(const Skeleton& skeleton, const BeastRig& rig) : skeleton(skeleton), rig(rig) {}

  Bearing Waiting(float share) const;
  Bearing Walking(float share) const { return Going(rig.walk, &BeastRig::Leg::walkPhase, share); }
  Bearing Running(float share) const;
  Bearing Threatening(float share) const;
  Bearing Attacking(float share) const;
  Bearing Leaping(float share) const;
  Bearing Calling(float share) const;
  Bearing Dying(float share) const;
  Stance Standing(const Bearing& bearing) const;

 private:
  Bearing Going(const BeastGait& gait, float BeastRig::Leg::* phase, float share) const;
  Bearing Flying(float turns, float height) const;
  void Wings(Stance& s, const Bearing& bearing) const;
  bool Hovers() const { return rig.flight == BeastRig::Flight::Always; }
  // Movements are scaled by this resting height of the body, so they suit small and large animals
  // alike.
  float Height() const { return skeleton[BeastRig::Body].joint.y; }

  const Skeleton& skeleton;
  const BeastRig& rig;
};

Bearing Animal::Flying(float turns, float height) const {
  // The body moves against the wings, as Wings adds the same wave that is subtracted here.
  return {.shift = {0, height - 0.05f * Height() * Wave(turns), 0},
          .turn = {8, 0, 0},
          .head = {4, 0, 0},
          .tail = {4 * Wave(turns), 0, 0},
          .spread = 1,
          .flap = turns,
          .tucked = 1};
}

Bearing Animal::Waiting(float share) const {
  // Four beats in a clip of five run lengths, so a hovering animal flaps slower when waiting than
  // when walking or running.
  if (Hovers()) return Flying(4 * share, 0);
  const float sniffing = During(0.3f, 0.42f, 0.1f, share), looking = During(0.66f, 0.8f, 0.08f, share);
  return {.shift = {0, Height() * (0.008f * Wave(3 * share) - 0.015f), 0},
          .turn = {2 * sniffing, 0, 0},
          .head = {32 * sniffing - 5 * looking, 28 * looking - 10 * sniffing, 0},
          .tail = {0, 12 * Wave(3 * share), 0},
          .claws = 0.12f + 0.1f * Wave(2 * share) + 0.3f * looking};
}

Bearing Animal::Going(const BeastGait& gait, float BeastRig::Leg::* phase, float share) const {
  if (Hovers()) return Flying(share, 0);
  const auto step = [gait, phase, share](const BeastRig::Leg& leg) {
    const float turns = share + leg.*phase, t = turns - std::floor(turns);
    const float air = Saturate((t - gait.grounded) / (1 - gait.grounded));
    // On the ground the foot moves evenly from half a stride ahead to half behind, then returns
    // through the air. With grounded = 0.6, t = 0.3 has it at its resting place, and t = 0.8 gives
    // air = 0.5, the highest point.
    const float along = t < gait.grounded ? 0.5f - t / gait.grounded : Ease(0, 1, air) - 0.5f;
    // The max keeps a sine that rounding has put just below zero from giving the root of a
    // negative number.
    return Vec3(0, gait.lift * std::sqrt(std::max(0.0f, std::sin(air * Pi))), along * gait.stride);
  };
  return {.shift = {0, Height() * (0.012f * Wave(2 * share) - 0.06f), 0},
          .turn = {0, 2 * Wave(share), 2 * Wave(share)},
          .head = {8 + 3 * Wave(2 * share), -3 * Wave(share), 0},
          .tail = {0, 10 * Wave(share - 0.2f), 0},
          .claws = 0.25f,
          .step = step};
}

Bearing Animal::Running(float share) const {
  if (rig.flight != BeastRig::Flight::Never) return Flying(share, Hovers() ? 0 : 1.5f * Height());
  Bearing b = Going(rig.run, &BeastRig::Leg::runPhase, share);
  // Animals without a head bone keep the plain gait, only with the run's stride and phases.
  if (rig.head == BeastRig::None) return b;
  // A gallop: the hind legs land at 0, the forelegs near the middle.
  b.shift.y = Height() * (0.035f * Wave(share - 0.55f) - 0.09f);
  b.turn = {6 * Wave(share - 0.3f), 0, 0};
  // Takes back the body's pitch: whether the body is at 6 or -6, the two add up to 14 and the head
  // stays steady.
  b.head = {14 - b.turn.x, 0, 0};
  b.tail = {32 + 10 * Wave(share), 0, 0};
  b.jaw = 10;
  return b;
}

Bearing Animal::Threatening(float share) const {
  if (Hovers()) return Flying(share, 0);
  return {.shift = {0, Height() * (0.012f * Wave(share) - 0.12f), -0.1f * rig.lunge},
          .turn = {5, 0, 0},
          .head = {12, 3 * Wave(share), 0},
          .tail = {24, 5 * Wave(2 * share), 0},
          .jaw = 12 + 3 * Wave(2 * share),
          .spread = 0.6f,
          .claws = 0.7f + 0.08f * Wave(share)};
}

Bearing Animal::Attacking(float share) const {
  Bearing b = Threatening(0);
  const float back = During(0.28f, 0.3f, 0.28f, share) * Ease(0.46f, 0.32f, share);
  const float out = Ease(0.32f, 0.48f, share) * Ease(1, 0.58f, share);
  // First up to 0.35 of the lunge backwards, then the whole of it forwards; out fades again
  // towards share = 1, so the animal returns.
  b.shift += Vec3(0, 0, rig.lunge * (out - 0.35f * back));
  b.head.x += Mix(-22 * back + 6 * out, 18 * back - 45 * out, rig.tossing);
  b.jaw += 30 * During(0.36f, 0.44f, 0.08f, share) - 12 * During(0.54f, 0.7f, 0.06f, share);
  b.claws += 0.5f * back - 0.8f * out;
  b.flap = share * 2;
  // The forelegs go along.
  b.step = [this, out, share](const BeastRig::Leg& leg) {
    const float hop = During(0.4f, 0.4f, 0.09f, share) + During(0.8f, 0.8f, 0.2f, share);
    return skeleton[leg.foot].joint.z > 0 ? Vec3(0, rig.walk.lift * hop, rig.lunge * out) : Vec3();
  };
  return b;
}

Bearing Animal::Leaping(float share) const {
  Bearing b = Attacking(share);
  const float up = During(0.34f, 0.36f, 0.2f, share);
  b.shift.y += 0.35f * Height() * up;
  b.turn.x -= 26 * up;
  b.tucked = std::max(b.tucked, 0.8f * up);
  return b;
}

Bearing Animal::Calling(float share) const {
  Bearing b = Waiting(0);
  const float calling = During(0.25f, 0.75f, 0.22f, share);
  b.turn.x -= 5 * calling;
  b.shift.y -= 0.05f * Height() * calling;
  b.head.x -= 52 * calling;
  b.jaw = (24 + 4 * Wave(6 * share)) * calling;
  b.claws += calling * (0.7f + 0.2f * Wave(4 * share));
  b.spread = std::max(b.spread, calling);
  b.flap = 3 * share;
  return b;
}

Bearing Animal::Dying(float share) const {
  // Squaring makes the fall gather speed: it begins at 0.18, has gone a quarter of the way at
  // 0.405 and ends at 0.63.
  const float hit = During(0.1f, 0.16f, 0.1f, share), fallen = Square(Saturate((share - 0.18f) / 0.45f));
  const float tumble = 0.25f * std::sin(fallen * Pi), rebound = 0.03f * During(0.7f, 0.7f, 0.07f, share);
  return {.shift = {0, (rig.deadHeight - Height()) * fallen + Height() * (tumble + rebound), 0},
          .turn = {-8 * hit, 0, rig.deadRoll * fallen},
          .head = {-25 * hit + 16 * fallen, -14 * fallen, 0},
          .tail = {0, 16 * fallen, 0},
          .jaw = 22 * hit + 10 * fallen,
          .claws = hit,
          .tucked = Ease(0.12f, 0.4f, share)};
}

void Animal::Wings(Stance& s, const Bearing& b) const {
  // The sign mirrors the wings. Standing tests just the left one, so a rig with a left wing needs
  // a right one too.
  for (const auto& [wing, sign] : {std::pair(rig.wings.left, -1.0f), std::pair(rig.wings.right, 1.0f)}) {
    const Quat folded = Turn({-62, 94 * sign, 0}), open = Turn({0, 0, sign * (8 + 30 * Wave(b.flap))});
    s[wing].rotation = glm::slerp(folded, open, b.spread);
    s[wing].scale = Vec3(Mix(0.62f, 1, b.spread));
    // The outer bone follows 0.18 of a beat later, which makes the wing bend.
    s.Bend(wing + 1, {0, 0, sign * b.spread * (-14 + 24 * Wave(b.flap - 0.18f))});
  }
}

Stance Animal::Standing(const Bearing& b) const {
  Stance s(skeleton);
  s[BeastRig::Body].position += b.shift;
  s.Bend(BeastRig::Body, b.turn);
  if (rig.head != BeastRig::None) s.Bend(rig.head, b.head);
  if (rig.jaw != BeastRig::None) s.Bend(rig.jaw, {b.jaw, 0, 0});
  if (rig.tail != BeastRig::None) s.Bend(rig.tail, b.tail);
  if (rig.wings.left != BeastRig::None) Wings(s, b);
  for (const int claw : {rig.claws.left, rig.claws.right}) {
    if (claw == BeastRig::None) continue;
    s.Bend(claw, {-55 * b.claws, 0, 0});
    // Attacking can push claws outside 0 to 1; this outer bone is held to that range, while the
    // first one follows further.
    s.Bend(claw + 1, {-35 * Saturate(b.claws), 0, 0});
  }
  // Must come after the body's shift and turn, since the tucked feet are placed relative to the
  // result.
  const Pose body = s.InModel(BeastRig::Body);
  // Threatening and Calling set spread for wingless animals too, whose legs must not be drawn up
  // as in flight.
  const float flying = rig.wings.left == BeastRig::None ? 0 : b.spread;
  for (const BeastRig::Leg& leg : rig.legs) {
    const Vec3 rest = skeleton[leg.foot].joint, lifted = b.step ? b.step(leg) : Vec3();
    const Vec3 drawnUp = (rest - skeleton[BeastRig::Body].joint) * Vec3(0.9f, Mix(0.72f, 0.4f, flying), 1) -
                         Vec3(0, 0, Mix(0.15f, 0.62f, flying) * Height());
    s.Reach(leg.foot, glm::mix(rest + lifted, body(drawnUp), b.tucked), body.rotation * leg.bendsTo);
    // 200 degrees for each unit of lift, up to 40: a lift of 0.1 tips the foot by 20.
    const Quat trailing = Turn({std::min(40.0f, 200 * lifted.y), 0, 0});
    s.Aim(leg.foot, glm::slerp(trailing, body.rotation * Turn({Mix(45, 150, flying), 0, 0}), b.tucked));
  }
  return s;
}

}  // namespace

std::vector<Clip> BeastClips(const Skeleton& skeleton, const BeastRig& rig) {
  const Animal animal(skeleton, rig);
  const auto clip = [&](const char* name, float seconds, int frames, Bearing (Animal::*motion)(float) const) {
    // The rate follows from the frame count, so wait with 48 frames in 6 seconds has 8 each
    // second. The lambda refers to locals and must be used up before clip returns.
    return Record(name, seconds, frames / seconds,
                  [&](float share) { return animal.Standing((animal.*motion)(share)); });
  };
  const bool hovers = rig.flight == BeastRig::Flight::Always;
  return {clip("wait", hovers ? 5 * rig.run.seconds : 6, 48, &Animal::Waiting),
          clip("walk", hovers ? rig.run.seconds : rig.walk.seconds, 32, &Animal::Walking),
          clip("run", rig.run.seconds, 32, &Animal::Running),
          clip("atk01", 1, 24, &Animal::Attacking),
          clip("atkwait", 1.2f, 12, &Animal::Threatening),
          clip("SpAtk01", 1.3f, 28, &Animal::Leaping),
          clip("social01", 2.4f, 32, &Animal::Calling),
          clip("death", 1.3f, 26, &Animal::Dying)};
}

}  // namespace modelling::cast
