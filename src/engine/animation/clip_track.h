#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/math.h"

namespace engine {

enum class ClipProperty : std::uint8_t {
  PositionX,
  PositionY,
  PositionZ,
  RotationX,
  RotationY,
  RotationZ,
  RotationW,
  ScaleX,
  ScaleY,
  ScaleZ
};

/// A segment is cubic with its two slopes; an infinite slope on either side holds the left value.
struct ClipKey {
  float time = 0, value = 0, slopeIn = 0, slopeOut = 0;
};

/// Weighted values for the ten properties of one node.
class PoseMix {
 public:
  void Add(const PoseMix& other, float weight);
  /// The weighted mean of what was added; `rest` gives the properties that nothing has touched.
  Pose Over(const Pose& rest) const;

 private:
  friend class ClipTrack;
  enum Part : std::uint8_t { Position, Rotation, Scale };

  std::array<Vec4, 3> sums{}, weights{};
};

/// The curves of one node.
class ClipTrack {
 public:
  explicit ClipTrack(std::string path) : path(std::move(path)) {}

  const std::string& Path() const { return path; }
  void SetCurve(ClipProperty property, std::span<const ClipKey> keys);
  float Length() const;
  /// The values at `time`, with weight 1. The first key's values hold before it, and the last key's after it.
  PoseMix At(float time) const;
  /// Prefetches the keys of all tracks at that share of their length. A crowd's keys are never in the cache, and At
  /// would wait for them one by one.
  static void Prefetch(std::span<const ClipTrack> tracks, float share);

 private:
  /// The curves of a position, rotation or scale that have their keys at the same times, which they nearly always do:
  /// one search and one polynomial then serve all of them.
  struct Channel {
    struct Key {
      Vec4 value{}, slopeIn{}, slopeOut{};
    };

    Vec4 At(float time) const;
    std::size_t SegmentAt(float time) const;

    PoseMix::Part part;
    Vec4 used{};  // 1 for the components that it holds; the others are 0 in all keys
    std::vector<float> times;
    std::vector<Key> keys;
  };

  std::string path;
  std::vector<Channel> channels;
};

}  // namespace engine
