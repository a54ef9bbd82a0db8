/*
 * Stores a node's animation curves, evaluates them at a time and blends the results into a pose.
 * SetCurve takes the curve of one component, clears the old one and joins the new one to a channel
 * of the same part where their keys can be combined. At evaluates each channel and returns sums
 * and weights for each component, which PoseMix::Add accumulates and PoseMix::Over finally
 * divides. A stored channel has at least one key, and the searches need its times in ascending
 * order. SetCurve does not sort, so its caller must pass sorted keys.
 */
#include "engine/animation/clip_track.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

namespace engine {

namespace {

// The compiler keeps these in one register on every processor, which it does not manage for a Vec4.
using Lanes = float __attribute__((ext_vector_type(4)));

Lanes LanesOf(const Vec4& v) { return {v.x, v.y, v.z, v.w}; }
Vec4 VectorOf(Lanes v) { return {v.x, v.y, v.z, v.w}; }
float Dot(Lanes a, Lanes b) {
  const Lanes product = a * b;
  return product.x + product.y + (product.z + product.w);
}

// Returns a key that can be added at `time` without changing the channel's curves.
template <class Channel>
auto KeyAt(const Channel& channel, float time) {
  using Key = typename Channel::Key;
  const std::vector<float>& times = channel.times;
  const auto key = std::size_t(std::ranges::lower_bound(times, time) - times.begin());
  // Beyond its ends a curve is level.
  if (key == times.size()) return Key{.value = channel.keys.back().value};
  if (times[key] == time) {
    Key same = channel.keys[key];
    // The outer slope of an end key shapes nothing in its own channel, but in a joined channel a
    // segment may lie on that side. A slope of 0 keeps that segment level.
    if (key == 0) same.slopeIn = Vec4(0);
    if (key + 1 == times.size()) same.slopeOut = Vec4(0);
    return same;
  }
  if (key == 0) return Key{.value = channel.keys.front().value};
  const Key &left = channel.keys[key - 1], &right = channel.keys[key];
  const float duration = times[key] - times[key - 1], t = (time - times[key - 1]) / duration;
  // This is the derivative of the cubic in Channel::At. At t = 0 it equals left.slopeOut and at t
  // = 1 right.slopeIn. From 0 to 1 in 2 seconds with level slopes, the middle has 1 * (6 * 0.5 *
  // 0.5 / 2) = 0.75.
  Vec4 slope = (right.value - left.value) * (6 * t * (1 - t) / duration) + left.slopeOut * ((3 * t - 4) * t + 1) +
               right.slopeIn * ((3 * t - 2) * t);
  // A component that steps must still step on both sides of the new key, so it gets an infinite
  // slope. The formula above could give NaN for it.
  for (int i = 0; i < 4; ++i)
    if (std::isinf(left.slopeOut[i]) || std::isinf(right.slopeIn[i])) slope[i] = std::numeric_limits<float>::infinity();
  return Key{.value = channel.At(time), .slopeIn = slope, .slopeOut = slope};
}

// True when two channels can share one list of keys. They cannot where a time occurs twice, because a curve jumps
// there.
template <class Channel>
bool CanShareKeys(const Channel& a, const Channel& b) {
  const auto jumps = [](const Channel& one) { return std::ranges::adjacent_find(one.times) != one.times.end(); };
  // Equal lists are joined index by index, which keeps jumps. Otherwise KeyAt looks keys up by
  // time and finds only the first of two at the same time: with times 0, 1, 1, 2 both keys at 1
  // would get the value before the jump.
  return a.part == b.part && (a.times == b.times || (!jumps(a) && !jumps(b)));
}

// Merges two channels into one, so that one search and one polynomial evaluate the curves of both. The merged keys also
// take less memory.
template <class Channel>
Channel Joined(const Channel& a, const Channel& b) {
  // The sum stays 0 or 1, because SetCurve clears a component everywhere before it adds a curve
  // for it.
  Channel both{.part = a.part, .used = a.used + b.used};
  const auto add = [&](const auto& x, const auto& y) {  // keys are 0 for components that their channel does not hold
    both.keys.push_back({x.value + y.value, x.slopeIn + y.slopeIn, x.slopeOut + y.slopeOut});
  };
  if (a.times == b.times) {
    both.times = a.times;
    both.keys.reserve(a.keys.size());
    for (std::size_t i = 0; i < a.keys.size(); ++i) add(a.keys[i], b.keys[i]);
    return both;
  }
  std::vector<float> times;
  // A time found in both lists is kept once: 0, 1, 2 and 0, 2, 3 give 0, 1, 2, 3. KeyAt then fills
  // in the key that either channel lacks.
  std::ranges::set_union(a.times, b.times, std::back_inserter(times));
  both.times.assign(times.begin(), times.end());
  both.keys.reserve(times.size());
  for (const float time : times) add(KeyAt(a, time), KeyAt(b, time));
  return both;
}

}  // namespace

void PoseMix::Add(const PoseMix& other, float weight) {
  // q and -q are the same rotation, but they would cancel out in a mean.
  const bool opposed = Dot(LanesOf(sums[Rotation]), LanesOf(other.sums[Rotation])) < 0;
  // Only the rotation's sum is flipped, while its weight is added as it is. Adding (0, 0, 0, 1)
  // and (0, 0, 0, -1) with 0.5 each gives the sum (0, 0, 0, 1) and the weight 1, not a sum of
  // zero.
  const float factors[] = {weight, opposed ? -weight : weight, weight};
  for (int part = 0; part < 3; ++part) {
    sums[part] = VectorOf(LanesOf(sums[part]) + LanesOf(other.sums[part]) * factors[part]);
    weights[part] = VectorOf(LanesOf(weights[part]) + LanesOf(other.weights[part]) * weight);
  }
}

Pose PoseMix::Over(const Pose& rest) const {
  const auto mean = [&](Part part, Lanes untouched) {
    const Lanes weight = LanesOf(weights[part]);
    // The choice is made for each component: when only x of a position has a curve, y and z come
    // from the rest pose. The quotient of a component without weight is discarded.
    return weight > 0 ? LanesOf(sums[part]) / weight : untouched;
  };
  const Lanes position = mean(Position, Lanes{rest.position.x, rest.position.y, rest.position.z, 0});
  const Lanes scale = mean(Scale, Lanes{rest.scale.x, rest.scale.y, rest.scale.z, 0});
  Lanes turn = mean(Rotation, Lanes{rest.rotation.x, rest.rotation.y, rest.rotation.z, rest.rotation.w});
  // The mean of several unit quaternions is shorter than 1 and must be normalized. A rest rotation
  // that no curve has touched passes through unchanged, and a sum of zero length becomes the
  // identity.
  if (weights[Rotation] != Vec4(0)) {
    const float squared = Dot(turn, turn);
    turn = squared > 0 ? turn / std::sqrt(squared) : Lanes{0, 0, 0, 1};
  }
  return {{position.x, position.y, position.z}, {turn.w, turn.x, turn.y, turn.z}, {scale.x, scale.y, scale.z}};
}

void ClipTrack::SetCurve(ClipProperty property, std::span<const ClipKey> keys) {
  // The tests go from the last group to the first and rely on the order of ClipProperty. RotationZ
  // is 5 and RotationX is 3, so its component is 2.
  const auto [part, first] = property >= ClipProperty::ScaleX ? std::pair(PoseMix::Scale, ClipProperty::ScaleX)
                             : property >= ClipProperty::RotationX
                                 ? std::pair(PoseMix::Rotation, ClipProperty::RotationX)
                                 : std::pair(PoseMix::Position, ClipProperty::PositionX);
  const int component = int(property) - int(first);

  for (Channel& channel : channels) {
    if (channel.part != part || channel.used[component] == 0) continue;
    channel.used[component] = 0;
    // Joined adds keys, so a value left here would be added to the new curve. The times stay, even
    // those that only the old curve needed.
    for (Channel::Key& key : channel.keys) key.value[component] = key.slopeIn[component] = key.slopeOut[component] = 0;
  }
  std::erase_if(channels, [](const Channel& channel) { return channel.used == Vec4(0); });
  // An empty list thus removes the curve. It also keeps channels without keys out, on which
  // front() and back() would fail.
  if (keys.empty()) return;

  Channel curve{.part = part};
  curve.used[component] = 1;
  curve.times.reserve(keys.size());
  curve.keys.resize(keys.size());
  for (std::size_t i = 0; i < keys.size(); ++i) {
    curve.times.push_back(keys[i].time);
    curve.keys[i].value[component] = keys[i].value;
    curve.keys[i].slopeIn[component] = keys[i].slopeIn;
    curve.keys[i].slopeOut[component] = keys[i].slopeOut;
  }
  const auto other = std::ranges::find_if(channels, [&](const Channel& known) { return CanShareKeys(known, curve); });
  if (other != channels.end())
    *other = Joined(*other, curve);
  else
    channels.push_back(std::move(curve));
}

float ClipTrack::Length() const {
  float latest = 0;
  for (const Channel& channel : channels) latest = std::max(latest, channel.times.back());
  return latest;
}

PoseMix ClipTrack::At(float time) const {
  PoseMix mix;
  for (const Channel& channel : channels) {
    Vec4 &sum = mix.sums[channel.part], &weight = mix.weights[channel.part];
    // Plain sums suffice even when two channels hold the same part, since a component is used by
    // one of them and is 0 in the other.
    sum = VectorOf(LanesOf(sum) + LanesOf(channel.At(time)));
    weight = VectorOf(LanesOf(weight) + LanesOf(channel.used));
  }
  return mix;
}

void ClipTrack::Prefetch(std::span<const ClipTrack> tracks, float share) {
  // The channel arrays are requested for all tracks first, because the second loop has to read
  // them to find the addresses of the keys.
  for (const ClipTrack& track : tracks) __builtin_prefetch(track.channels.data());
  for (const ClipTrack& track : tracks) {
    for (const Channel& channel : track.channels) {
      // The same guess as in SegmentAt, for evenly spaced keys: with 5 keys a share of 0.5 gives
      // key 2. The share must lie between 0 and 1, since it becomes an index.
      const int last = int(channel.times.size()) - 1, left = int(share * float(last));
      for (const int key : {0, left, last}) __builtin_prefetch(&channel.times[key]);
      const Channel::Key& right = channel.keys[std::min(left + 1, last)];
      // The two keys are neighbours, so what At reads of them is one stretch of memory, from the
      // left value to the right slopeIn. These addresses cover its start, middle and end.
      __builtin_prefetch(&channel.keys[left].value);
      __builtin_prefetch(&right.value);
      __builtin_prefetch(&right.slopeIn.w);
    }
  }
}

// The time must be at or after the first key and before the last, as At ensures. The divisor is
// then above zero and a next key exists.
inline std::size_t ClipTrack::Channel::SegmentAt(float time) const {
  // Exported clips have evenly spaced keys, so that this guess is right.
  const float share = (time - times.front()) / (times.back() - times.front());
  const std::size_t guess = share < 1 ? std::size_t(int(share * float(int(times.size()) - 1))) : 0;
  if (guess + 1 < times.size() && times[guess] <= time && time < times[guess + 1]) return guess;
  // The search finds the first later key and steps back one. With times 0, 1, 1, 2 and time 1 it
  // returns 2, the segment after the jump, so a segment of no duration is never chosen.
  return std::size_t(std::ranges::upper_bound(times, time) - times.begin()) - 1;
}

inline Vec4 ClipTrack::Channel::At(float time) const {
  if (time >= times.back()) return keys.back().value;
  // Written as a negation so that a NaN time also ends here instead of reaching the search. A
  // channel with one key always returns by this line.
  if (!(time >= times.front())) return keys.front().value;
  const std::size_t segment = SegmentAt(time);
  const Key &left = keys[segment], &right = keys[segment + 1];
  const float duration = times[segment + 1] - times[segment];
  const float t = (time - times[segment]) / duration, rest = 1 - t;
  const Lanes from = LanesOf(left.value), leaving = LanesOf(left.slopeOut), arriving = LanesOf(right.slopeIn);
  // A cubic Hermite curve, written as an eased blend plus the part of the slopes. From 0 to 1 with
  // level slopes, t = 0.25 gives 0.0625 * 2.5 = 0.15625.
  const Lanes value = from + (LanesOf(right.value) - from) * (t * t * (3 - 2 * t)) +
                      (leaving * rest - arriving * t) * (t * rest * duration);
  // Zero times a slope is zero unless the slope is infinite, which makes a step.
  return VectorOf(leaving * 0 + arriving * 0 == 0 ? value : from);
}

}  // namespace engine
