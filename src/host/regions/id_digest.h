#pragma once

#include <bit>
#include <cstdint>

#include "runtime/text.h"
#include "world/regions/region_stream_chunk.h"

namespace orvessa {

// Digest of a set of ids in any order. It shows whether a view has changed, without keeping or sorting the lists.
struct IdDigest {
  IdDigest() = default;
  explicit IdDigest(const ChunkIds& ids) : count(ids.size()) {
    for (const std::string& id : ids) {
      std::uint64_t hash = TextHash64(id);
      hash = (hash ^ hash >> 33) * 0xff51afd7ed558ccd;  // ids that differ in one digit must not have similar sums
      hash ^= hash >> 33;
      sum += hash;
      mix ^= std::rotl(hash, 23);
    }
  }
  bool operator==(const IdDigest&) const = default;

  std::uint64_t sum = 0, mix = 0;
  std::size_t count = 0;
};

}  // namespace orvessa
