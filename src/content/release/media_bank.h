#pragma once

#include <string_view>

namespace orvessa {

enum class PartialBanks { Refused, Allowed };

// A role whose signed manifest is that of a bank, with a place of its own on the origin and in the media cache.
struct MediaBank {
  std::string_view role;
  int schemaVersion;
  std::string_view originFolder;  // also contains the manifest, as "VERSION.json"
  std::string_view cacheFolder;
  std::string_view cacheFamily;          // begins the names of all generations of that folder
  std::string_view metadata, truncated;  // names, in messages, of its documents and of a truncated one
};

inline constexpr MediaBank TextureMediaBank{
    "texture",           1, "textures/", "texture-bank-shared-v2", "texture-bank-shared-", "texture bank metadata",
    "response truncated"};
inline constexpr MediaBank AudioMediaBank{
    "audio", 2, "audio/", "audio-bank-shared-v3", "audio-bank-shared-", "audio metadata", "is truncated"};

}  // namespace orvessa
