#pragma once

#include <optional>

#include "models/material_graphs/material_graph.h"

namespace orvessa {

// How the source blends a material with what lies behind it.
struct NativeFinalBlend {
  struct BlendFactors {
    int source, destination;  // the engine's codes
    bool operator==(const BlendFactors&) const = default;
  };

  // None for a node that says nothing of it. DataError for one that may not.
  static std::optional<int> TryRead(const MaterialNode& node);
  // NotSupportedError for a mode whose meaning is not established.
  static BlendFactors Factors(int mode);
};

}  // namespace orvessa
