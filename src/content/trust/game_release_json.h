#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "content/trust/strict_json_reader.h"

namespace orvessa {

// Names the signed release of one content role.
struct GameReleaseRole {
  std::string role, version, originPath, manifestSha256, envelopeSha256;
  std::uint64_t sequence = 0;
  std::int64_t envelopeBytes = 0;

  friend bool operator==(const GameReleaseRole&, const GameReleaseRole&) = default;
};

// The game release as it was written. Its values are judged by GameReleaseIndex.
struct GameReleaseSet {
  static constexpr int MinRoles = 4, MaxRoles = 8;

  int schemaVersion = 0, minApkVersionCode = 0, rendererAbi = 0, catalogAbi = 0;
  std::string protocol, textureEncoding;
  bool astcYFlip = false;
  std::vector<GameReleaseRole> roles;
};

struct GameReleaseJson {
  using Reader = StrictJsonReader;

  // Exactly one JSON value within `limit` bytes (0: 8 MiB).
  static void ValidateDocument(ByteSpan bytes, int baseDepth = 0, std::int64_t limit = 0);
  // For each of `names` that the root has: true for an object, false for null.
  static std::map<std::string, bool> ReadOptionalRootObjects(ByteSpan bytes, const std::vector<std::string>& names);

  static GameReleaseSet Decode(ByteSpan bytes);
  static GameReleaseRole Role(Reader& reader);
  // The "version" of any role's manifest.
  static std::string RoleVersion(ByteSpan bytes);
};

}  // namespace orvessa
