#pragma once

#include <optional>
#include <vector>

#include "content/cache/delivered_file.h"

namespace orvessa {

// Files one after the other, as a gzip stream.
struct EffectBankPack {
  DeliveredFile blob;
  std::int64_t rawBytes = 0;
  std::string rawSha256;
};
void Fields(auto& json, EffectBankPack& pack) {
  json("blob", pack.blob);
  json("raw_bytes", pack.rawBytes);
  json("raw_sha256", pack.rawSha256);
}

struct EffectBankManifest {
  std::int32_t schemaVersion = 0;
  std::string version;
  std::int32_t files = 0;
  std::optional<EffectBankPack> index;  // a line for each file: name, pack, offset and length, with tabs between
  std::vector<std::optional<EffectBankPack>> packs;
};
void Fields(auto& json, EffectBankManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("version", manifest.version);
  json("files", manifest.files);
  json("index", manifest.index);
  json("packs", manifest.packs);
}

}  // namespace orvessa
