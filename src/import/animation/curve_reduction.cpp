/*
 * Shrinks sampled animation channels to curves with fewer keys. ReduceCurves makes two passes: the
 * first checks sizes, aligns the signs of rotations and notes which properties of which nodes
 * move; the second turns the channels of those into one curve per component. The first must be
 * complete before the second starts, since movement in the last clip also decides about channels
 * of the first. Only linear channels lose keys within a curve; stepped and cubic ones keep all of
 * theirs.
 */
#include "import/animation/curve_reduction.h"

#include <algorithm>
#include <set>

#include "runtime/demand.h"

namespace orvessa {
namespace {

using Target = gltf::AnimationSink::Target;
using Between = gltf::AnimationSink::Between;

constexpr double ValueEpsilon = 0.00002, RestEpsilon = 0.00001;
constexpr float Infinite = std::numeric_limits<float>::infinity();

ClipProperty PropertyOf(Target target, int component) {
  // Indexed by Target, so the order must match that enum. The components of a property must also
  // follow one another in ClipProperty: rotation with component 2 gives the value two after
  // RotationX.
  constexpr ClipProperty Firsts[] = {ClipProperty::PositionX, ClipProperty::RotationX, ClipProperty::ScaleX};
  return static_cast<ClipProperty>(static_cast<int>(Firsts[static_cast<int>(target)]) + component);
}

// Makes interpolation take the shorter way: q and -q are the same rotation, but the way from one to the other is not
// the shortest.
void TakeShortTurns(std::span<float> values) {
  // Compares with the sample before, which may have been negated already, so the signs agree along
  // the whole channel: q, -q, q becomes q, q, q.
  for (std::size_t at = 4; at < values.size(); at += 4) {
    float dot = 0;
    for (int i = 0; i < 4; ++i) dot += values[at + i] * values[at + i - 4];
    if (dot < 0)
      for (float& value : values.subspan(at, 4)) value = -value;
  }
}

bool IsAtRest(const SampledChannel& channel) {
  // Without a known rest pose a channel counts as moving. So does a cubic one, whose values also
  // contain slopes.
  if (!channel.rest || channel.between == Between::Cubic) return false;
  const int components = channel.Components();
  const auto equals = [&](std::size_t at, Vec4 rest) {
    for (int i = 0; i < components; ++i)
      if (std::abs(channel.values[at + i] - rest[i]) > RestEpsilon) return false;
    return true;
  };
  // The negated rest quaternion is the same rotation, so it counts as rest too.
  for (std::size_t at = 0; at < channel.values.size(); at += components)
    if (!equals(at, *channel.rest) && !(channel.target == Target::Rotation && equals(at, -*channel.rest))) return false;
  return true;
}

// Needs only one pass: each skipped sample narrows the range of slopes for the line from the last kept one.
std::vector<ClipKey> WithoutStraightRuns(std::span<const ClipKey> samples) {
  // Needs at least one sample and strictly rising times, or the divisions by time fail.
  // ReduceCurves checks the former, and KeysOf sees to the latter.
  std::vector<ClipKey> keys{samples.front()};
  double least = -Infinite, most = Infinite;
  for (std::size_t i = 1; i + 1 < samples.size(); ++i) {
    const ClipKey &from = keys.back(), &here = samples[i], &next = samples[i + 1];
    const double rise = double(here.value) - from.value, run = double(here.time) - from.time;
    // A line from the last kept key passes within ValueEpsilon of all skipped samples if its slope
    // is between least and most. For values 0, 1, 2, 2 at times 0 to 3, sample 1 is dropped, as
    // the slope to sample 2 is 1. At sample 2 the slope to sample 3 is 0.67, below the least of
    // 0.99999, so sample 2 is kept.
    least = std::max(least, (rise - ValueEpsilon) / run);
    most = std::min(most, (rise + ValueEpsilon) / run);
    const double slope = (double(next.value) - from.value) / (double(next.time) - from.time);
    if (slope >= least && slope <= most) continue;
    keys.push_back(here);
    least = -Infinite;
    most = Infinite;
  }
  if (samples.size() > 1) keys.push_back(samples.back());
  for (std::size_t i = 1; i < keys.size(); ++i)
    keys[i].slopeIn = keys[i - 1].slopeOut = (keys[i].value - keys[i - 1].value) / (keys[i].time - keys[i - 1].time);
  return keys;
}

std::vector<ClipKey> KeysOf(const SampledChannel& channel, int component) {
  // In a cubic channel each key has three groups: slope in, value, slope out. Component 2 of a
  // rotation's value at key 1 is at (3 * 1 + 1) * 4 + 2 = 18.
  const auto value = [&](std::size_t index) { return channel.values[index * channel.Components() + component]; };
  std::vector<ClipKey> keys;
  keys.reserve(channel.times.size());
  for (std::size_t i = 0; i < channel.times.size(); ++i) {
    const float time = channel.times[i];
    if (channel.between == Between::Step)
      keys.push_back({time, value(i), Infinite, 0});
    else if (channel.between == Between::Cubic)
      keys.push_back({time, value(3 * i + 1), value(3 * i), value(3 * i + 2)});
    else if (keys.empty() || time > keys.back().time)
      keys.push_back({time, value(i)});
  }
  return channel.between == Between::Linear ? WithoutStraightRuns(keys) : keys;
}

}  // namespace

AnimationCurveCache::Data ReduceCurves(std::vector<std::string> clips, std::vector<SampledChannel> channels) {
  const std::int64_t started = Nanoseconds();
  // A property that moves in one clip keeps its curves in all clips; otherwise it would stay where the last clip left
  // it.
  std::set<std::pair<int, Target>> moving;
  for (SampledChannel& channel : channels) {
    // The later indexing relies on this. Ten cubic rotation keys need 10 * 3 * 4 = 120 values.
    Demand(!channel.times.empty() &&
               channel.values.size() == channel.times.size() * channel.ValuesPerKey() * channel.Components(),
           "Animation sampler sizes differ");
    if (channel.target == Target::Rotation && channel.between == Between::Linear) TakeShortTurns(channel.values);
    if (!IsAtRest(channel)) moving.emplace(channel.node, channel.target);
  }

  AnimationCurveCache::Data data{.clips = std::move(clips), .curves = {}};
  for (const SampledChannel& channel : channels) {
    data.sourceKeys += channel.Components() * std::ssize(channel.times);
    if (!moving.contains({channel.node, channel.target})) {
      data.droppedCurves += channel.Components();
      continue;
    }
    for (int component = 0; component < channel.Components(); ++component) {
      data.curves.push_back(
          {channel.clip, channel.path, PropertyOf(channel.target, component), KeysOf(channel, component)});
      data.keptKeys += std::ssize(data.curves.back().keys);
    }
  }
  data.reduceMilliseconds = (Nanoseconds() - started) / 1'000'000;
  return data;
}

}  // namespace orvessa
