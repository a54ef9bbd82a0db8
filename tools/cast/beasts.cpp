/*
 * Builds the animals out of bones and facets written down as numbers. MakeBeast picks a maker by
 * template id; the maker drives one Whittler, which writes bones straight into the Creature and
 * collects facets in its own shape. Carving follows the bone added last, so the order of calls
 * decides what moves with what: add a bone, carve its part, then go on to the next. The rig
 * gathers bone indices and gait numbers on the way. Finish comes last, because it copies the shape
 * and makes the clips from the skeleton and rig as they stand then.
 */
#include "cast/beast.h"
#include "cast/figure.h"
#include "cast/paints.h"
#include "modelling/carver.h"

namespace modelling::cast {
namespace {

using namespace paints;
constexpr int Body = BeastRig::Body;

/// A cut across an animal that looks along +z.
struct Section {
  // Width and height are measured from the middle to the edge, so a section at y 0.64 with height
  // 0.11 spans about 0.53 to 0.75. A section with both at zero closes the tube to a point.
  float z, y, width, height;
};

// Tube picks among these three by how far a facet faces up or down.
struct Fur {
  uint32_t back, flank, belly;
};

/// Builds an animal's bones and shape together.
class Whittler : public Carver {
 public:
  // Assigning the skeleton drops whatever bones the creature had. The first bone that AddBone
  // appends therefore gets index 2, and what is carved before that belongs to the body.
  Whittler(Creature& creature, Vec3 bodyJoint) : Carver(71), creature(creature) {
    variation = 0.06f;
    creature.skeleton = {{"Bip01", -1, {}}, {"Body", BeastRig::Root, bodyJoint}};
    BindTo(Body);
  }

  /// Adds a bone, which moves everything that is carved after it.
  int AddBone(std::string name, int parent, Vec3 joint) {
    // Joints are given in the same coordinates as the carved points, not relative to the parent. A
    // parent has to be added before its children, since its index is needed here.
    creature.skeleton.push_back({std::move(name), parent, joint});
    BindTo(int(creature.skeleton.size()) - 1);
    return int(creature.skeleton.size()) - 1;
  }

  /// Carves a body from the tail to the nose. Each facet is coloured by the direction that it faces.
  void Tube(const std::vector<Section>& sections, const Fur& fur, int sides = 8) {
    const auto point = [&](int i, int j) {
      // The half step puts a facet, not an edge, at the very top and bottom. Facet i lies between
      // points i and i + 1, so its middle is at (i + 1) * 2 * Pi / sides, which is the angle used
      // for the colour below.
      const float angle = (i + 0.5f) * 2 * Pi / sides;
      return Vec3(-std::sin(angle) * sections[j].width, sections[j].y + std::cos(angle) * sections[j].height,
                  sections[j].z);
    };
    for (int i = 0; i < sides; ++i) {
      // With 8 sides the middles are 45 degrees apart: cosines 1 and 0.71 give three back facets,
      // 0 gives two flanks, and the other three are belly. With 6 sides the cosines are 1, 0.5,
      // -0.5 and -1, so the flank colour doesn't appear at all.
      const float up = std::cos((i + 1) * 2 * Pi / sides);
      Paint(up > 0.45f ? fur.back : up < -0.45f ? fur.belly : fur.flank);
      Sheet(1, int(sections.size()) - 1, [&](int di, int j) { return point(i + di, j); });
    }
  }

  /// Carves spikes on both sides, given for the right one.
  void Spikes(uint32_t paint, Vec3 from, Vec3 to, float radius, float tip = 0.002f) {
    // Multiplying x by s mirrors the spike, so callers pass a positive x.
    Paint(paint);
    for (const float s : {-1.0f, 1.0f}) Rod(from * Vec3(s, 1, 1), to * Vec3(s, 1, 1), radius, tip, 4);
  }
  void Eyes(uint32_t paint, Vec3 place, float radius) {
    Paint(paint);
    for (const float s : {-1.0f, 1.0f}) Ball(place * Vec3(s, 1, 1), Vec3(radius), 3, 5);
  }

  // Positions are those of the standing animal, with the ground at y = 0.
  struct LegCut {
    Vec3 hip, knee, ankle;  // of the right one
    Vec3 radii;             // at these three
    Vec3 paw;               // half its size
    uint32_t upper, lower, sole;
  };
  /// The client measures the pace by the first pair. The phases are the left leg's and the right one's.
  void Legs(const LegCut& cut, Vec2 walkPhases, Vec2 runPhases) {
    // The first pair has no number, the next are "2" and "3". This is read before the loop pushes
    // two more legs: with two present it gives 2 / 2 + 1 = 2 for both sides.
    const std::string pair = rig.legs.empty() ? "" : std::to_string(rig.legs.size() / 2 + 1);
    for (const int side : {0, 1}) {
      // Side 0 is the left leg at negative x, side 1 the right one. The same index picks the phase
      // from each Vec2.
      const Vec3 mirror(side ? 1 : -1, 1, 1), hip = cut.hip * mirror, knee = cut.knee * mirror,
                                              ankle = cut.ankle * mirror;
      const std::string name = side ? "Bip01_R_" : "Bip01_L_";
      const int thigh = AddBone(name + "Thigh" + pair, Body, hip);
      Paint(cut.upper);
      // The balls at hip and knee cover the ends of the rods, so that no gap opens when the leg
      // bends.
      Ball(hip, Vec3(0.8f, 1.15f, 1.15f) * cut.radii.x, 4, 6);
      Rod(hip, knee, 0.9f * cut.radii.x, cut.radii.y, 6);
      const int shin = AddBone(name + "Calf" + pair, thigh, knee);
      Ball(knee, Vec3(1.08f * cut.radii.y), 3, 6);
      Paint(cut.lower);
      Rod(knee, ankle, cut.radii.y, cut.radii.z, 6);
      const int foot = AddBone(name + "Foot" + pair, shin, ankle);
      Paint(cut.sole);
      // The paw stands on the ground under the ankle: its rings are heights from y = 0, and the
      // last one reaches slightly above the ankle. The fourth number shifts a ring forwards, which
      // puts the toes ahead of the leg.
      Lathe({ankle.x, 0, ankle.z},
            {{0, 0},
             {0, cut.paw.x, cut.paw.z, 0.4f * cut.paw.z},
             {cut.paw.y, cut.paw.x, cut.paw.z, 0.3f * cut.paw.z},
             {ankle.y + cut.paw.y, 0.8f * cut.radii.z}},
            6);
      // Only the foot is stored; shin and thigh are its parents in the skeleton. The vector runs
      // from the middle between hip and ankle to the knee and so tells which way the leg bends.
      // For the wolf's hind leg its z is -0.46 + 0.35 = -0.11, backwards.
      rig.legs.push_back({foot, knee - (hip + ankle) / 2.0f, walkPhases[side], runPhases[side]});
    }
  }

  void Finish(float size) {
    // The shape is handed over unscaled, and the size goes beside it. Bones or rig values changed
    // after this call would not reach the clips.
    creature.shape = shape;
    creature.size = size;
    creature.clips = BeastClips(creature.skeleton, rig);
  }

  BeastRig rig{};

 private:
  Creature& creature;
};

/// Makes what was carved since `first` larger, about `centre`.
void Enlarge(Shape& shape, size_t first, Vec3 centre, float factor) {
  // Only the corners move; joints in the skeleton stay where AddBone put them. A factor of 1
  // changes nothing.
  for (size_t i = first; i < shape.size(); ++i)
    for (Corner& corner : shape[i].corners) corner.position = centre + (corner.position - centre) * factor;
}

// The tail, the ruff with the head, and the jaw each follow their own AddBone. `headSize` applies
// to the skull alone, `size` to the whole animal.
void MakeWolf(Creature& creature, const Fur& fur, uint32_t eyes, float headSize, float size) {
  Whittler w(creature, {0, 0.62f, 0});
  w.Tube({{-0.52f, 0.66f, 0, 0},
          {-0.46f, 0.64f, 0.11f, 0.11f},
          {-0.3f, 0.64f, 0.135f, 0.13f},
          {-0.12f, 0.645f, 0.115f, 0.115f},
          {0.12f, 0.61f, 0.155f, 0.18f},
          {0.32f, 0.62f, 0.17f, 0.2f},
          {0.46f, 0.64f, 0.11f, 0.14f},
          {0.5f, 0.64f, 0, 0}},
         fur);
  w.Legs({{0.1f, 0.58f, -0.34f},
          {0.11f, 0.32f, -0.46f},
          {0.11f, 0.05f, -0.36f},
          {0.11f, 0.045f, 0.031f},
          {0.042f, 0.03f, 0.06f},
          fur.flank,
          fur.flank,
          fur.belly},
         {0, 0.5f}, {0, 0.92f});
  w.Legs({{0.115f, 0.56f, 0.3f},
          {0.115f, 0.31f, 0.23f},
          {0.11f, 0.05f, 0.31f},
          {0.09f, 0.047f, 0.032f},
          {0.044f, 0.03f, 0.06f},
          fur.flank,
          fur.flank,
          fur.belly},
         {0.75f, 0.25f}, {0.55f, 0.45f});
  // The joint sits at the thick end of the tail, inside the rump, so the tail swings from there
  // and its open end stays hidden.
  w.rig.tail = w.AddBone("Tail", Body, {0, 0.68f, -0.47f});
  w.Tube({{-0.9f, 0.36f, 0, 0},
          {-0.78f, 0.46f, 0.055f, 0.075f},
          {-0.62f, 0.6f, 0.06f, 0.08f},
          {-0.45f, 0.68f, 0.03f, 0.04f}},
         fur, 6);

  w.rig.head = w.AddBone("Bip01_head", Body, {0, 0.7f, 0.38f});
  // The ruff.
  w.Tube({{0.24f, 0.69f, 0, 0}, {0.3f, 0.68f, 0.185f, 0.21f}, {0.46f, 0.73f, 0.16f, 0.19f}, {0.6f, 0.8f, 0.09f, 0.1f}},
         fur);
  // Remembers where the head proper begins. The ruff is already carved and thus keeps its size, so
  // it still fits the body when the head is enlarged.
  const size_t skull = w.shape.size();
  w.Tube({{0.5f, 0.82f, 0, 0},
          {0.55f, 0.82f, 0.115f, 0.105f},
          {0.66f, 0.825f, 0.11f, 0.098f},
          {0.74f, 0.805f, 0.056f, 0.052f},
          {0.88f, 0.79f, 0.036f, 0.032f},
          {0.89f, 0.79f, 0, 0}},
         fur);
  w.Spikes(fur.back, {0.062f, 0.88f, 0.58f}, {0.09f, 1.02f, 0.57f}, 0.046f);
  w.Spikes(fur.belly, {0.07f, 0.79f, 0.63f}, {0.175f, 0.74f, 0.53f}, 0.05f);
  // The fangs are carved before the jaw bone is added, so they stay with the upper head when the
  // mouth opens.
  w.Spikes(Bone, {0.026f, 0.775f, 0.85f}, {0.026f, 0.738f, 0.852f}, 0.008f);
  w.Eyes(eyes, {0.058f, 0.858f, 0.695f}, 0.016f);
  w.Paint(0x1f1c1c);
  w.Ball({0, 0.803f, 0.89f}, {0.025f, 0.02f, 0.02f}, 3, 6);
  w.rig.jaw = w.AddBone("Jaw", w.rig.head, {0, 0.765f, 0.66f});
  // The back colour serves as the inside of the mouth here: with 6 sides it covers the three upper
  // facets of the jaw.
  w.Tube({{0.62f, 0.76f, 0.06f, 0.035f},
          {0.74f, 0.752f, 0.044f, 0.024f},
          {0.86f, 0.752f, 0.026f, 0.014f},
          {0.865f, 0.752f, 0, 0}},
         {0x7a2a2c, fur.belly, fur.belly}, 6);
  // Must follow the last part of the head, jaw included, because it takes in everything from
  // `skull` to the end. With 1.35 for the cub, the middle of an eye goes from z 0.695 to 0.62 +
  // 0.075 * 1.35 = 0.721.
  Enlarge(w.shape, skull, {0, 0.78f, 0.62f}, headSize);

  w.rig.walk = {0.72f, 0.56f, 0.5f, 0.07f};
  w.rig.run = {0.46f, 0.24f, 0.56f, 0.17f};
  w.rig.lunge = 0.22f;
  w.rig.deadHeight = 0.16f;
  w.Finish(size);
}

// `seat` is the top of the saddle and `width` the half width of the back under it; all measures
// scale with `width`. The saddle gets a bone of its own, a child of the body.
void CarveSaddle(Whittler& w, Vec3 seat, float width) {
  w.AddBone("Ride", Body, seat);
  constexpr int Columns = 6;
  const auto blanket = [&](float span, float length, float lift) {
    w.Sheet(Columns, 1, [&](int i, int j) {
      // Bends the sheet over the back from -span to +span. The centre of the arch lies 1.2 widths
      // below the seat: for the boar 0.85 - 0.314 = 0.536, about the middle of its body.
      const float angle = span * (2.0f * i / Columns - 1), radius = width + lift;
      return seat +
             Vec3(-std::sin(angle) * radius, std::cos(angle) * radius * 1.1f - 1.2f * width, j ? length : -length);
    });
  };
  w.Paint(OldBrass);
  // Three layers, each shorter, narrower and higher than the one before, so that the lower ones
  // show as borders and no two surfaces coincide.
  blanket(1.5f, 0.92f * width, 0.012f * width);
  w.Paint(Sea);
  blanket(1.4f, 0.82f * width, 0.035f * width);
  w.Paint(Leather);
  blanket(0.75f, 0.58f * width, 0.08f * width);
  for (const float end : {-0.6f, 0.6f})
    w.Ball(seat + Vec3(0, 0.02f, end) * width, Vec3(0.4f, 0.24f, 0.14f) * width, 4, 6);
}

void MakeBoar(Creature& creature, const Fur& fur, bool saddled) {
  Whittler w(creature, {0, 0.55f, 0});
  w.Tube({{-0.56f, 0.56f, 0, 0},
          {-0.5f, 0.55f, 0.16f, 0.17f},
          {-0.3f, 0.54f, 0.235f, 0.245f},
          {0.02f, 0.54f, 0.255f, 0.275f},
          {0.26f, 0.58f, 0.265f, 0.325f},
          {0.44f, 0.57f, 0.2f, 0.26f},
          {0.48f, 0.57f, 0, 0}},
         fur);
  w.Paint(Soot);
  // Bristles along the spine, carved while the body is still bound. Unsaddled there are nine, from
  // z -0.3 on. Under a rider only three remain, from 0.26 on, which clears the blanket's front
  // edge at -0.06 + 0.92 * 0.262 = 0.181.
  for (float z = saddled ? 0.26f : -0.3f; z < 0.45f; z += 0.085f) {
    const float back = 0.74f + 0.11f * Ease(-0.3f, 0.26f, z);
    w.Rod({0, back - 0.02f, z}, {0, back + 0.13f, z - 0.07f}, 0.055f, 0.004f, 4);
  }
  w.Legs({{0.14f, 0.46f, -0.32f},
          {0.15f, 0.25f, -0.41f},
          {0.15f, 0.05f, -0.33f},
          {0.135f, 0.052f, 0.036f},
          {0.045f, 0.035f, 0.05f},
          fur.flank,
          fur.back,
          Soot},
         {0, 0.5f}, {0, 0.92f});
  w.Legs({{0.16f, 0.46f, 0.27f},
          {0.16f, 0.25f, 0.2f},
          {0.15f, 0.05f, 0.28f},
          {0.12f, 0.054f, 0.037f},
          {0.046f, 0.035f, 0.05f},
          fur.flank,
          fur.back,
          Soot},
         {0.75f, 0.25f}, {0.55f, 0.45f});
  w.rig.tail = w.AddBone("Tail", Body, {0, 0.66f, -0.5f});
  w.Tube({{-0.66f, 0.42f, 0, 0},
          {-0.63f, 0.5f, 0.03f, 0.05f},
          {-0.59f, 0.62f, 0.014f, 0.024f},
          {-0.48f, 0.67f, 0.02f, 0.02f}},
         fur, 5);

  w.rig.head = w.AddBone("Bip01_head", Body, {0, 0.58f, 0.38f});
  w.Tube({{0.32f, 0.57f, 0, 0},
          {0.4f, 0.57f, 0.205f, 0.25f},
          {0.58f, 0.53f, 0.17f, 0.195f},
          {0.72f, 0.46f, 0.092f, 0.1f},
          {0.86f, 0.41f, 0.066f, 0.064f}},
         fur);
  // The head tube above ends open at z 0.86. This snout starts just inside it, widens over the rim
  // and closes at 0.895.
  w.Tube({{0.85f, 0.41f, 0.06f, 0.06f},
          {0.86f, 0.41f, 0.078f, 0.072f},
          {0.895f, 0.405f, 0.074f, 0.068f},
          {0.895f, 0.405f, 0, 0}},
         {0xa2838a, 0xa2838a, 0xa2838a});
  // The first pair of balls makes the nostrils on the flat of the snout, the second the eyes.
  w.Eyes(Soot, {0.028f, 0.41f, 0.892f}, 0.014f);
  w.Eyes(0x1f1c1c, {0.105f, 0.578f, 0.635f}, 0.019f);
  w.Spikes(fur.back, {0.12f, 0.68f, 0.5f}, {0.24f, 0.83f, 0.48f}, 0.065f);
  // A tusk takes two spikes: one outwards with a blunt tip of 0.021, then one upwards that starts
  // there at nearly the same radius, 0.022, so that the bend shows no step.
  w.Spikes(Bone, {0.06f, 0.39f, 0.77f}, {0.13f, 0.43f, 0.82f}, 0.024f, 0.021f);
  w.Spikes(Bone, {0.127f, 0.42f, 0.82f}, {0.145f, 0.57f, 0.82f}, 0.022f);
  if (saddled) CarveSaddle(w, {0, 0.85f, -0.06f}, 0.262f);

  w.rig.walk = {0.64f, 0.56f, 0.39f, 0.06f};
  w.rig.run = {0.4f, 0.25f, 0.45f, 0.12f};
  w.rig.lunge = 0.16f;
  w.rig.deadHeight = 0.245f;
  w.rig.tossing = 1;
  w.Finish(saddled ? 1.45f : 1);
}

void MakeCrab(Creature& creature) {
  constexpr uint32_t Shell = 0xb4533c, Limb = 0xc4683a, Pale = 0xd9c7a6;
  Whittler w(creature, {0, 0.26f, 0});
  w.Paint(Pale);
  // The pale underside ends with the ring at 0.26 from which the shell starts. Change both
  // together, or a gap opens between them.
  w.Lathe({}, {{0.15f, 0}, {0.17f, 0.2f, 0.15f}, {0.26f, 0.32f, 0.235f}}, 10);
  w.Paint(Shell);
  w.Lathe({}, {{0.26f, 0.32f, 0.235f}, {0.3f, 0.31f, 0.23f}, {0.375f, 0.19f, 0.14f}, {0.395f, 0}}, 10);
  for (const float z : {-0.08f, 0.02f, 0.11f}) w.Spikes(Shell, {0.25f, 0.3f, z}, {0.39f, 0.33f, 1.5f * z}, 0.04f);
  w.Spikes(Pale, {0.06f, 0.32f, 0.17f}, {0.075f, 0.44f, 0.21f}, 0.016f, 0.012f);
  w.Eyes(0x1f1c1c, {0.076f, 0.455f, 0.213f}, 0.028f);
  for (const int pair : {0, 1, 2}) {
    const float z = -0.13f + 0.1f * pair;
    // The middle pair steps the other way round: its right leg shares phase 0 with the left legs
    // of the outer pairs. So three feet move together while the other three are half a cycle away.
    const Vec2 phases = pair == 1 ? Vec2(0.5f, 0) : Vec2(0, 0.5f);
    w.Legs({{0.24f, 0.23f, z},
            {0.46f, 0.32f, 1.8f * z},
            {0.56f, 0.02f, 2.4f * z},
            {0.036f, 0.03f, 0.01f},
            Vec3(0.008f),
            Limb,
            Limb,
            Soot},
           phases, phases);
  }
  for (const float s : {-1.0f, 1.0f}) {
    const std::string side = s < 0 ? "L" : "R";
    const Vec3 shoulder(0.19f * s, 0.24f, 0.15f), elbow(0.33f * s, 0.22f, 0.3f), palm(0.27f * s, 0.23f, 0.42f);
    // The first claw bone carries the arm, the palm and the fixed finger. The second, a child of
    // it at the palm, carries just the upper finger, so that the claw can close.
    const int claw = w.AddBone("Claw_" + side + "1", Body, shoulder);
    (s < 0 ? w.rig.claws.left : w.rig.claws.right) = claw;
    w.Paint(Limb);
    w.Rod(shoulder, elbow, 0.035f, 0.04f, 6);
    w.Paint(Shell);
    w.Ball(glm::mix(elbow, palm, 0.6f), {0.075f, 0.085f, 0.11f}, 4, 6);
    w.Paint(Pale);
    w.Rod(palm - Vec3(0, 0.03f, 0), {0.17f * s, 0.22f, 0.6f}, 0.048f, 0.004f, 5);
    w.AddBone("Claw_" + side + "2", claw, palm + Vec3(0, 0.04f, 0));
    w.Paint(Shell);
    w.Rod(palm + Vec3(0, 0.04f, 0), {0.18f * s, 0.26f, 0.59f}, 0.038f, 0.004f, 5);
  }
  w.rig.walk = {0.6f, 0.55f, 0.2f, 0.06f};
  w.rig.run = {0.3f, 0.5f, 0.26f, 0.07f};
  w.rig.lunge = 0.12f;
  w.rig.deadHeight = 0.13f;
  w.rig.deadRoll = 178;
  w.Finish(1);
}

void CarveWing(Whittler& w, float s) {
  constexpr uint32_t Grey = 0x9fa6b6, White = 0xc6d4e2, Tip = 0x34322f;
  // From the shoulder outwards: x, and z of the leading and the trailing edge.
  constexpr Vec3 Ribs[] = {
      {0.07f, 0.12f, -0.09f}, {0.36f, 0.16f, -0.06f}, {0.6f, 0.09f, -0.07f}, {0.8f, -0.05f, -0.07f}};
  constexpr float Level = 0.345f;
  const std::string side = s < 0 ? "L" : "R";
  const int wing = w.AddBone("Wing_" + side + "1", Body, {0.085f * s, Level, 0.12f});
  w.AddBone("Wing_" + side + "2", wing, {Ribs[1].x * s, Level, 0.12f});
  (s < 0 ? w.rig.wings.left : w.rig.wings.right) = wing;
  // `wing + 1` needs the outer bone to be added right after the inner one. The margin of 0.01
  // leaves the rib at x 0.36 with the inner bone for both panels that meet there, so they don't
  // tear apart. The function refers to the local `wing`, so nothing may be carved with it after
  // CarveWing returns; the next AddBone binds anew.
  w.bind = [&](Vec3 point) { return Binding{std::abs(point.x) > Ribs[1].x + 0.01f ? wing + 1 : wing}; };
  for (int rib = 0; rib < 3; ++rib) {
    w.Paint(rib == 2 ? Tip : Grey);
    w.Sheet(
        1, 2,
        [&](int i, int j) {
          // The left wing takes its ribs in reverse, because mirroring x alone would turn the
          // sheet's upper side down. The middle row lies 30% behind the leading edge and is raised
          // by a tenth of the depth: at the shoulder 0.1 * 0.21 = 0.021.
          const Vec3 at = Ribs[rib + (s < 0 ? 1 - i : i)];
          return Vec3(at.x * s, Level + (j == 1 ? 0.1f * (at.y - at.z) : 0), Mix(at.y, at.z, j == 1 ? 0.3f : j / 2));
        },
        Rgb(rib == 2 ? Tip : White));
  }
}

void MakeGull(Creature& creature, BeastRig::Flight flight, float size, bool saddled) {
  constexpr Fur Plumage{0xc6d4e2, 0xc6d4e2, 0xc9ccc6};
  constexpr uint32_t Beak = 0xd2a445, Shank = 0xd9824a;
  Whittler w(creature, {0, 0.28f, 0});
  // The rear end stays open; the tail tube carved below reaches forward around it.
  w.Tube({{-0.24f, 0.3f, 0.03f, 0.018f},
          {-0.1f, 0.28f, 0.085f, 0.078f},
          {0.06f, 0.275f, 0.1f, 0.1f},
          {0.17f, 0.3f, 0.072f, 0.08f},
          {0.21f, 0.31f, 0, 0}},
         {0x9fa6b6, Plumage.flank, Plumage.belly});
  w.Legs({{0.04f, 0.21f, 0},
          {0.042f, 0.115f, -0.035f},
          {0.044f, 0.012f, 0.005f},
          {0.03f, 0.009f, 0.007f},
          {0.028f, 0.005f, 0.04f},
          Plumage.belly,
          Shank,
          Shank},
         {0, 0.5f}, {0, 0.5f});
  w.rig.tail = w.AddBone("Tail", Body, {0, 0.3f, -0.2f});
  w.Tube({{-0.37f, 0.315f, 0, 0}, {-0.35f, 0.315f, 0.07f, 0.006f}, {-0.18f, 0.298f, 0.045f, 0.028f}}, Plumage, 6);
  w.rig.head = w.AddBone("Bip01_head", Body, {0, 0.32f, 0.14f});
  w.Paint(Plumage.flank);
  w.Rod({0, 0.3f, 0.13f}, {0, 0.42f, 0.2f}, 0.062f, 0.045f, 7);
  w.Ball({0, 0.44f, 0.212f}, {0.05f, 0.052f, 0.064f}, 5, 7);
  w.Eyes(0x1f1c1c, {0.039f, 0.455f, 0.236f}, 0.009f);
  w.Paint(Beak);
  w.Rod({0, 0.44f, 0.26f}, {0, 0.428f, 0.355f}, 0.018f, 0.005f, 4);
  // The upper beak is already carved and belongs to the head; what follows is the lower half,
  // which opens.
  w.rig.jaw = w.AddBone("Jaw", w.rig.head, {0, 0.425f, 0.26f});
  w.Paint(Shank);
  w.Rod({0, 0.424f, 0.26f}, {0, 0.419f, 0.34f}, 0.012f, 0.004f, 4);
  for (const float s : {-1.0f, 1.0f}) CarveWing(w, s);
  if (saddled) CarveSaddle(w, {0, 0.386f, -0.01f}, 0.098f);
  w.rig.flight = flight;
  w.rig.walk = {0.42f, 0.55f, 0.13f, 0.03f};
  w.rig.run = {saddled ? 0.95f : 0.45f, 0.5f, 0, 0};
  w.rig.lunge = 0.06f;
  w.rig.deadHeight = 0.1f;
  w.Finish(size);
}

}  // namespace

// Returns false for an id without an animal here, and then leaves the creature untouched.
// Otherwise it replaces the skeleton, shape, size and clips.
bool MakeBeast(int templateId, Creature& creature) {
  using namespace sample::npcs;
  using Flight = BeastRig::Flight;
  switch (templateId) {
    case Wolf: MakeWolf(creature, {0x4a4e54, 0x77736a, 0xb3a98f}, 0xe8cf6a, 1, 1); break;
    case WhiteWolf: MakeWolf(creature, {0x9fa6b6, 0xc6d4e2, 0xc9ccc6}, 0x4a90f0, 1, 1); break;
    // The cub is the wolf at 0.55 of the size with a head 1.35 times as large in proportion.
    case Cub: MakeWolf(creature, {0x6e5642, 0x9a8a6c, 0xe2d6bc}, Soot, 1.35f, 0.55f); break;
    case Boar: MakeBoar(creature, {0x3a2a20, 0x54402f, 0x6e5642}, false); break;
    case SaddledBoar: MakeBoar(creature, {0x5e4632, 0x8a6a4b, 0xab8560}, true); break;
    case Crab: MakeCrab(creature); break;
    case Gull: MakeGull(creature, Flight::WhenRunning, 1, false); break;
    case TameGull: MakeGull(creature, Flight::Always, 1, false); break;
    case GreatGull: MakeGull(creature, Flight::Always, 3.6f, true); break;
    default: return false;
  }
  return true;
}

}  // namespace modelling::cast
