#pragma once

#include <span>
#include <vector>

#include "engine/render/material.h"
#include "runtime/collections.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Corrects the transparency of an actor's materials by the capture of their source that the file carries in `extras`.
struct LegacyActorAlpha {
  static constexpr std::size_t CachedPolicies = 256;

  // Numbers are those of the file's materials.
  struct Policy {
    std::vector<float> cutoffs;  // one for each material, or none; below 0 leaves it alone
    std::vector<int> opaqueShaders, brightenShaders;
  };

  // The policy of all files that need none.
  static const Snapshot<Policy>& None();
  // Any thread. Files with the same JSON share one; the cache is process-wide.
  static Snapshot<Policy> Compute(ByteSpan glb);
  static Task<Snapshot<Policy>> Prepare(SharedBytes glb);
  // To the materials of an import, on the main thread. Gives the number of changes.
  static int Apply(std::span<const Ref<Material>> materials, const Policy& policy);
};

}  // namespace orvessa
