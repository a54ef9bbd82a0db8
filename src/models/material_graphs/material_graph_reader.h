#pragma once

#include <array>
#include <map>
#include <optional>
#include <string_view>

#include "models/material_graphs/legacy_combiner.h"
#include "models/material_graphs/material_graph.h"

namespace orvessa {

// A combiner node: its arithmetic and its inputs.
struct CombinerBinding : LegacyCombiner {
  std::optional<MaterialLink> first, second, mask;
};

// One graph that has passed every rule. Immutable. Every refusal is a DataError.
class MaterialGraphReader {
 public:
  explicit MaterialGraphReader(const MaterialGraph& graph);

  // Returns 0 when there is no root.
  int RootExportIndex() const { return root; }
  const MaterialNode& Node(int exportIndex) const;
  CombinerBinding Combiner(int exportIndex) const;

  // Returns the property's value or, when it is absent, `missing`. DataError when both are absent.
  static int Byte(const MaterialNode& node, std::string_view name, std::optional<int> missing = {});
  static bool Boolean(const MaterialNode& node, std::string_view name);
  static std::optional<MaterialLink> Link(const MaterialNode& node, std::string_view field);

 private:
  std::map<int, MaterialNode> nodes;
  int root;
};

// The four planes of a source UV matrix.
class MaterialMatrixReader {
 public:
  explicit MaterialMatrixReader(const MaterialMatrixBits& matrix);

  std::array<std::uint32_t, 4> PlaneBits(std::string_view name) const;
  // Throws DataError for values that are not finite.
  std::array<float, 4> PlaneFloats(std::string_view name) const;

 private:
  std::map<std::string, std::array<std::uint32_t, 4>, std::less<>> planes;
};

}  // namespace orvessa
