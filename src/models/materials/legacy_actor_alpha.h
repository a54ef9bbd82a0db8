#pragma once

#include <span>
#include <vector>

#include "engine/render/material.h"
#include "runtime/collections.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Corrects the transparency of an actor's materials, using the captured source material in the `extras` of its file.
struct LegacyActorAlpha {
  static constexpr std::size_t CachedPolicies = 256;

  // Indices are those of the file's materials.
  struct Policy {
    std::vector<float> cutoffs;  // one for each material, or empty; below 0 means unchanged
    std::vector<int> opaqueShaders, brightenShaders;
  };

  // The shared policy for files that need no correction.
  static const Snapshot<Policy>& None();
  // Any thread. Files with the same JSON share one; the cache is process-wide.
  static Snapshot<Policy> Compute(ByteSpan glb);
  static Task<Snapshot<Policy>> Prepare(SharedBytes glb);
  // Applies the policy to the materials of an import, on the main thread. Returns the number of changes.
  static int Apply(std::span<const Ref<Material>> materials, const Policy& policy);
};

}  // namespace orvessa
