/*
 * Turns an animation manifest into a lookup from clip names to files. The constructor makes all
 * the checks, so an existing bank holds only accepted entries, which the other methods just
 * return.
 */
#include "models/previews/model_animation_bank.h"

#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::string_view Algorithm = "exact-clip-glb-v1";
constexpr std::size_t MostClips = 4096;
constexpr int MostChannels = 4096, LongestName = 256;

}  // namespace

ModelAnimationBank::ModelAnimationBank(const ModelAnimationManifest& manifest) : geometry(manifest.geometry) {
  Demand(manifest.schemaVersion == 1 && manifest.algorithm == Algorithm && !manifest.clips.empty() &&
             manifest.clips.size() <= MostClips,
         "Complete animation bank required");
  ValidateBlob(geometry);
  for (const ModelClipRecord& clip : manifest.clips) {
    // The list of names holds the clips accepted so far, so the indices must run 0, 1, 2 without
    // gaps: the third clip needs index 2. A repeated name makes the insertion fail.
    Demand(!clip.name.empty() && Length16(clip.name) <= LongestName && clip.sourceAnimationIndex == std::ssize(names) &&
               clip.channels >= 1 && clip.channels <= MostChannels && clips.emplace(clip.name, clip.blob).second,
           "Invalid/repeated/noncontiguous animation clip");
    ValidateBlob(clip.blob);
    names.push_back(clip.name);
  }
}

const DeliveredFile& ModelAnimationBank::Clip(std::string_view name) const {
  const auto clip = clips.find(name);
  Demand(clip != clips.end(), "Animation clip outside validated bank");
  return clip->second;
}

}  // namespace orvessa
