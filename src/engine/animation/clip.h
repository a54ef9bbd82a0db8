#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/animation/clip_track.h"
#include "engine/scene/object.h"

namespace engine {

enum class ClipWrap {
  Once,      // stops at its end and leaves the pose
  Loop,      // wraps in both directions
  HoldLast,  // stays enabled at its end
};

/// Curves for nodes that are named by their path below the player. One clip may sit in any number of players.
class Clip final : public Object {
 public:
  static Owned<Clip> Create(std::string name, ClipWrap wrap = ClipWrap::Loop);

  /// Replaces the earlier curve of that property; an empty `keys` removes it. ArgumentError unless times and values are
  /// finite and times in order.
  void SetCurve(const std::string& path, ClipProperty property, std::vector<ClipKey> keys);
  /// Replaces all curves of the track's path. For large clips: a track can be put together on any thread.
  void SetTrack(ClipTrack track);
  /// `fill` is called once, when the curves are first needed. Until then the clip has the given length, or else that
  /// of the curves which are set already; with neither, asking for the length fills it.
  void FillLater(std::function<void(Clip&)> fill, std::optional<float> length = {});
  void Fill();
  bool IsFilled() const { return !pendingFill; }

  /// The time of the latest key.
  float Length() const;
  /// All tracks, after filling the clip. The span is valid until the next SetCurve; a track keeps its index for ever.
  std::span<const ClipTrack> Tracks();

  ClipWrap wrap;

 private:
  Clip(std::string name, ClipWrap wrap) : Object(std::move(name)), wrap(wrap) {}
  void Dispose() override;

  std::vector<ClipTrack> tracks;
  std::unordered_map<std::string, std::size_t> trackOfPath;
  std::function<void(Clip&)> pendingFill;
  mutable std::optional<float> length;
};

}  // namespace engine
