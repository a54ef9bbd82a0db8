/*
 * Reads animation channels into checked curves in engine space, and later turns these into clip
 * tracks with one curve for each component. UnpackAnimations does all the reading, checking and
 * mirroring, and pays for the memory of both steps. TracksOf then needs neither the layout nor the
 * allowance: it computes keys with slopes and gathers the curves of a node in one track.
 */
#include "engine/gltf/read/curves.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>

#include "engine/gltf/read/space.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

using Target = AnimationSink::Target;
using Between = AnimationSink::Between;

int ComponentsOf(Target target) { return target == Target::Rotation ? 4 : 3; }

// Flips the x axis: a translation (1, 2, 3) becomes (-1, 2, 3), and a rotation keeps x and w but
// negates y and z. Scales have no side, so they stay. The slopes of cubic curves stand among the
// values and are mirrored with them.
void Mirror(Curve& curve) {
  if (curve.target == Target::Scale) return;
  const int components = ComponentsOf(curve.target);
  const Vec4 signs = curve.target == Target::Rotation ? Vec4(1, -1, -1, 1) : Vec4(-1, 1, 1, 1);
  for (std::size_t i = 0; i < curve.values.size(); ++i) curve.values[i] *= signs[i % components];
}

Curve UnpackCurve(const Layout& layout, const Layout::Channel& channel, std::string path, Allowance& allowance) {
  const Accessor &times = layout.accessors[channel.times], &values = layout.accessors[channel.values];
  // A cubic curve stores a slope, a value and another slope for each time, so 4 times need 12
  // values.
  if (values.Count() != times.Count() * (channel.between == Between::Cubic ? 3 : 1))
    throw DataError(Concat("accessors[", channel.values, "] has not one value for each time of its curve"));
  allowance.Spend(path.size() + times.Count() * 3 * sizeof(Vec4));  // memory that the clip will take
  Curve curve{channel.node,
              std::move(path),
              channel.target,
              channel.between,
              times.Floats(1, "times", allowance),
              values.Floats(ComponentsOf(channel.target), "a curve", allowance)};
  // An accessor is never empty, so there is a first time. Equal neighbours pass, and Join copes
  // with them.
  if (curve.times.front() < 0 || !std::ranges::is_sorted(curve.times))
    throw DataError(Concat("accessors[", channel.times, "] has times that are negative or out of order"));
  Mirror(curve);
  return curve;
}

struct Key {
  Vec4 value, slopeIn, slopeOut;
};

Vec4 ValueAt(const Curve& curve, std::size_t index) {
  const int components = ComponentsOf(curve.target);
  Vec4 value;
  for (int i = 0; i < components; ++i) value[i] = curve.values[index * components + i];
  return value;
}

// Sets the slopes for an even movement from one key to the next: along a line, or for a rotation along the shorter arc.
void Join(Key& from, Key& to, float seconds, bool isRotation) {
  float cosine = 1, stretch = 1;
  if (isRotation) {
    // A quaternion and its negative are the same turn. The key itself is changed, because the next
    // Join must start from the sign chosen here; so keys have to be joined in order.
    if (glm::dot(from.value, to.value) < 0) to.value = -to.value;
    // Rounding can lift the product slightly above 1, for which acos has no result.
    cosine = std::min(glm::dot(from.value, to.value), 1.0f);
    const float angle = std::acos(cosine);
    // For a quarter turn about z in one second, the cosine is 0.707, the angle 0.785 and the
    // stretch 1.11. The outgoing slope is then 0.785 in z and 0 in w.
    if (angle > 0) stretch = angle / std::sin(angle);
  }
  // Two keys at the same time make a jump, and dividing by zero seconds would give no usable
  // slope.
  if (seconds <= 0) return;
  from.slopeOut = (to.value - from.value * cosine) * stretch / seconds;
  to.slopeIn = (to.value * cosine - from.value) * stretch / seconds;
}

std::vector<Key> KeysOf(const Curve& curve) {
  const bool isRotation = curve.target == Target::Rotation;
  std::vector<Key> keys(curve.times.size());
  for (std::size_t i = 0; i < keys.size(); ++i) {
    Key& key = keys[i];
    // Key 2 takes its incoming slope from value 6, itself from 7 and its outgoing slope from 8.
    // These values are not passed through TurnOf or Join, since a changed value would no longer
    // fit its stored slopes.
    if (curve.between == Between::Cubic) {
      key = {ValueAt(curve, 3 * i + 1), ValueAt(curve, 3 * i), ValueAt(curve, 3 * i + 2)};
      continue;
    }
    key.value = ValueAt(curve, i);
    if (isRotation) {
      const Quat turn = TurnOf(key.value);
      key.value = {turn.x, turn.y, turn.z, turn.w};
    }
    if (curve.between == Between::Step)
      key.slopeOut = Vec4(std::numeric_limits<float>::infinity());
    else if (i > 0)
      Join(keys[i - 1], key, curve.times[i] - curve.times[i - 1], isRotation);
  }
  return keys;
}

void SetCurves(ClipTrack& track, const Curve& curve) {
  const ClipProperty first = curve.target == Target::Translation ? ClipProperty::PositionX
                             : curve.target == Target::Rotation  ? ClipProperty::RotationX
                                                                 : ClipProperty::ScaleX;
  const std::vector<Key> keys = KeysOf(curve);
  std::vector<ClipKey> single(keys.size());
  for (int c = 0; c < ComponentsOf(curve.target); ++c) {
    for (std::size_t i = 0; i < keys.size(); ++i)
      single[i] = {curve.times[i], keys[i].value[c], keys[i].slopeIn[c], keys[i].slopeOut[c]};
    // The components of a property must follow each other in ClipProperty, in the order x, y, z
    // and, for rotations, w.
    track.SetCurve(static_cast<ClipProperty>(static_cast<int>(first) + c), single);
  }
}

}  // namespace

std::vector<Animation> UnpackAnimations(const Layout& layout, const Tree& tree, Allowance& allowance) {
  std::vector<Animation> animations(layout.animations.size());
  std::vector<std::string*> names;
  for (std::size_t i = 0; i < animations.size(); ++i) {
    const Layout::Animation& source = layout.animations[i];
    // The pointers stay valid until MakeDistinct because `animations` has its full size from the
    // start. The third animation, if it has no name, becomes "Clip 2".
    names.push_back(&(animations[i].name = source.name.empty() ? Concat("Clip ", i) : source.name));
    for (const Layout::Channel& channel : source.channels)
      if (tree.Shows(channel.node))
        animations[i].curves.push_back(UnpackCurve(layout, channel, tree.PathOf(channel.node), allowance));
  }
  MakeDistinct(names);
  return animations;
}

std::vector<ClipTrack> TracksOf(const Animation& animation) {
  std::vector<ClipTrack> tracks;
  std::unordered_map<int, std::size_t> trackOfNode;
  for (const Curve& curve : animation.curves) {
    // Curves for the nodes 5, 7 and 5 go to the tracks 0, 1 and 0: a new node gets the next place,
    // a known one keeps its own.
    const auto [found, isNew] = trackOfNode.try_emplace(curve.node, tracks.size());
    if (isNew) tracks.emplace_back(curve.path);
    SetCurves(tracks[found->second], curve);
  }
  return tracks;
}

}  // namespace engine::gltf
