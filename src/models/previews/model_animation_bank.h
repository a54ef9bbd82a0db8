#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "content/cache/delivered_file.h"

namespace orvessa {

struct ModelClipRecord {
  std::string name;
  int sourceAnimationIndex = 0, channels = 0;
  DeliveredFile blob;
};
void Fields(auto& json, ModelClipRecord& clip) {
  json("name", clip.name);
  json("source_animation_index", clip.sourceAnimationIndex);
  json("channels", clip.channels);
  json("blob", clip.blob);
}

struct ModelAnimationManifest {
  static constexpr const char* FileName = "animation-manifest.json";

  int schemaVersion = 0;
  std::string algorithm;
  DeliveredFile geometry;
  std::vector<ModelClipRecord> clips;
};
void Fields(auto& json, ModelAnimationManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("algorithm", manifest.algorithm);
  json("geometry", manifest.geometry);
  json("clips", manifest.clips);
}

// The files of a model whose clips are delivered apart: one GLB of its geometry, and one for each clip. Immutable.
class ModelAnimationBank {
 public:
  // DataError for a manifest that breaks a rule.
  explicit ModelAnimationBank(const ModelAnimationManifest& manifest);

  const DeliveredFile& Geometry() const { return geometry; }
  // In the manifest's order.
  const std::vector<std::string>& Names() const { return names; }
  // The name is case-sensitive. DataError for an unknown one.
  const DeliveredFile& Clip(std::string_view name) const;

 private:
  DeliveredFile geometry;
  std::map<std::string, DeliveredFile, std::less<>> clips;
  std::vector<std::string> names;
};

}  // namespace orvessa
