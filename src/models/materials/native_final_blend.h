#pragma once

#include <optional>

#include "models/material_graphs/material_graph.h"

namespace orvessa {

// Blend mode of a source material.
struct NativeFinalBlend {
  struct BlendFactors {
    int source, destination;  // the engine's codes
    bool operator==(const BlendFactors&) const = default;
  };

  // Returns nothing for a node without a blend mode. DataError for a node that must not have one.
  static std::optional<int> TryRead(const MaterialNode& node);
  // NotSupportedError for a mode whose meaning is not established.
  static BlendFactors Factors(int mode);
};

}  // namespace orvessa
