/*
 * Holds the curves of a clip as one track per path and can put off making them until they are
 * needed. A pending fill runs through Fill and builds the clip with the same setters that anyone
 * else uses. The length is cached, and the setters drop it only when no fill is pending, so that a
 * length given in advance survives.
 */
#include "engine/animation/clip.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

// Infinite slopes pass, as do keys at equal times.
void CheckKeys(std::span<const ClipKey> keys) {
  for (const ClipKey& key : keys) {
    if (!std::isfinite(key.time) || !std::isfinite(key.value) || std::isnan(key.slopeIn) || std::isnan(key.slopeOut)) {
      throw ArgumentError("A key of a curve is no number", "keys");
    }
  }
  if (!std::ranges::is_sorted(keys, {}, &ClipKey::time)) throw ArgumentError("The keys are out of order", "keys");
}

}  // namespace

Owned<Clip> Clip::Create(std::string name, ClipWrap wrap) { return Owned<Clip>(new Clip(std::move(name), wrap)); }

void Clip::SetCurve(const std::string& path, ClipProperty property, std::vector<ClipKey> keys) {
  CheckMainThread("Changing a clip");
  CheckKeys(keys);
  // The map holds indices into `tracks`, which stay right because tracks are only ever appended
  // until Dispose.
  const auto [found, isNew] = trackOfPath.try_emplace(path, tracks.size());
  if (isNew) tracks.emplace_back(path);
  tracks[found->second].SetCurve(property, keys);
  if (!pendingFill) length.reset();
}

void Clip::SetTrack(ClipTrack track) {
  CheckMainThread("Changing a clip");
  const auto [found, isNew] = trackOfPath.try_emplace(track.Path(), tracks.size());
  (isNew ? tracks.emplace_back(std::string()) : tracks[found->second]) = std::move(track);
  if (!pendingFill) length.reset();
}

void Clip::FillLater(std::function<void(Clip&)> fill, std::optional<float> knownLength) {
  pendingFill = std::move(fill);
  length = knownLength;
}

void Clip::Fill() {
  if (!pendingFill) return;
  length.reset();
  // Empties pendingFill before the call, so that the setters inside drop the cached length and a
  // call of Tracks there does not start the fill again.
  std::exchange(pendingFill, {})(*this);
}

float Clip::Length() const {
  if (length) return *length;
  if (tracks.empty()) const_cast<Clip*>(this)->Fill();
  float latest = 0;
  for (const ClipTrack& track : tracks) latest = std::max(latest, track.Length());
  return *(length = latest);
}

std::span<const ClipTrack> Clip::Tracks() {
  Fill();
  return tracks;
}

void Clip::Dispose() {
  // Assigning a new vector gives the memory back, which clear() would not do.
  tracks = std::vector<ClipTrack>();
  trackOfPath.clear();
  pendingFill = nullptr;
}

}  // namespace engine
