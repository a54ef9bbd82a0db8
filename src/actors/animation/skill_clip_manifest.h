#pragma once

#include <optional>
#include <string>
#include <vector>

#include "content/cache/delivered_file.h"

namespace orvessa {

// One GLB file with one clip of this name, and no material.
struct SkillClipEntry {
  std::string name;
  DeliveredFile blob;
};

struct SkillClipBody {
  std::string body;
  std::optional<std::vector<SkillClipEntry>> clips;
};

// The manifest of a release of the kind "skillclips".
struct SkillClipManifest {
  static constexpr int MaximumBodies = 64, MaximumClips = 4096, LongestName = 128;
  static constexpr std::int64_t MaximumClipBytes = 4 << 20;

  // Throws DataError.
  void Validate() const;

  int schemaVersion = 0;
  std::string version;
  std::optional<std::vector<SkillClipBody>> bodies;
};

void Fields(auto& json, SkillClipEntry& entry) {
  json("name", entry.name);
  json("blob", entry.blob);
}

void Fields(auto& json, SkillClipBody& body) {
  json("body", body.body);
  json("clips", body.clips);
}

void Fields(auto& json, SkillClipManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("version", manifest.version);
  json("bodies", manifest.bodies);
}

}  // namespace orvessa
