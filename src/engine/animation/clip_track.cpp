#include "engine/animation/clip_track.h"

#include <algorithm>
#include <cmath>

namespace engine {

void PoseMix::Add(const PoseMix& other, float weight) {
  // q and -q are the same turn, but their mean is none.
  const float sign = glm::dot(sums[Rotation], other.sums[Rotation]) < 0 ? -1 : 1;
  for (const Part part : {Position, Rotation, Scale}) {
    sums[part] += other.sums[part] * (part == Rotation ? weight * sign : weight);
    weights[part] += other.weights[part] * weight;
  }
}

Pose PoseMix::Over(const Pose& rest) const {
  const auto mean = [&](Part part, Vec4 values) {
    for (int i = 0; i < 4; ++i) {
      if (weights[part][i] > 0) values[i] = sums[part][i] / weights[part][i];
    }
    return values;
  };
  Pose pose{mean(Position, Vec4(rest.position, 0)), rest.rotation, mean(Scale, Vec4(rest.scale, 0))};
  if (weights[Rotation] != Vec4(0)) {
    const Vec4 turn = mean(Rotation, {rest.rotation.x, rest.rotation.y, rest.rotation.z, rest.rotation.w});
    pose.rotation = glm::normalize(Quat(turn.w, turn.x, turn.y, turn.z));
  }
  return pose;
}

void ClipTrack::SetCurve(ClipProperty property, std::span<const ClipKey> keys) {
  const auto [part, first] = property >= ClipProperty::ScaleX ? std::pair(PoseMix::Scale, ClipProperty::ScaleX)
                             : property >= ClipProperty::RotationX
                                 ? std::pair(PoseMix::Rotation, ClipProperty::RotationX)
                                 : std::pair(PoseMix::Position, ClipProperty::PositionX);
  const int component = int(property) - int(first);

  for (Channel& channel : channels) {
    if (channel.part != part || channel.used[component] == 0) continue;
    channel.used[component] = 0;
    for (Channel::Key& key : channel.keys) key.value[component] = key.slopeIn[component] = key.slopeOut[component] = 0;
  }
  std::erase_if(channels, [](const Channel& channel) { return channel.used == Vec4(0); });
  if (keys.empty()) return;

  auto channel = std::ranges::find_if(channels, [&](const Channel& other) {
    return other.part == part && std::ranges::equal(other.times, keys, {}, {}, &ClipKey::time);
  });
  if (channel == channels.end()) {
    channel = channels.insert(channel, {.part = part});
    channel->times.resize(keys.size());
    channel->keys.resize(keys.size());
  }
  channel->used[component] = 1;
  for (std::size_t i = 0; i < keys.size(); ++i) {
    channel->times[i] = keys[i].time;
    channel->keys[i].value[component] = keys[i].value;
    channel->keys[i].slopeIn[component] = keys[i].slopeIn;
    channel->keys[i].slopeOut[component] = keys[i].slopeOut;
    channel->hasSteps |= std::isinf(keys[i].slopeIn) || std::isinf(keys[i].slopeOut);
  }
}

float ClipTrack::Length() const {
  float latest = 0;
  for (const Channel& channel : channels) latest = std::max(latest, channel.times.back());
  return latest;
}

PoseMix ClipTrack::At(float time) const {
  PoseMix mix;
  for (const Channel& channel : channels) {
    mix.sums[channel.part] += channel.At(time);
    mix.weights[channel.part] += channel.used;
  }
  return mix;
}

std::size_t ClipTrack::Channel::SegmentAt(float time) const {
  // Exported clips have evenly spaced keys, so that this guess is right.
  const float share = (time - times.front()) / (times.back() - times.front());
  const std::size_t guess = share < 1 ? std::size_t(share * float(times.size() - 1)) : 0;
  if (guess + 1 < times.size() && times[guess] <= time && time < times[guess + 1]) return guess;
  return std::size_t(std::ranges::upper_bound(times, time) - times.begin()) - 1;
}

Vec4 ClipTrack::Channel::At(float time) const {
  if (time >= times.back()) return keys.back().value;
  if (!(time >= times.front())) return keys.front().value;
  const std::size_t segment = SegmentAt(time);
  const Key &left = keys[segment], &right = keys[segment + 1];
  const float duration = times[segment + 1] - times[segment];
  const float t = (time - times[segment]) / duration, rest = 1 - t;
  Vec4 value = left.value + (right.value - left.value) * (t * t * (3 - 2 * t)) +
               (left.slopeOut * rest - right.slopeIn * t) * (t * rest * duration);
  if (hasSteps) {
    for (int i = 0; i < 4; ++i) {
      if (std::isinf(left.slopeOut[i]) || std::isinf(right.slopeIn[i])) value[i] = left.value[i];
    }
  }
  return value;
}

}  // namespace engine
