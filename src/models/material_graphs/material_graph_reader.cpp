/*
 * Checks untrusted-shaped graph data once, up front, and then answers typed questions about it.
 * The graph reader's constructor copies the nodes into a map by export index, and Node and
 * Combiner look them up there. Byte, Boolean and Link are static and search one node's own lists
 * by name, so a repeated name is refused when it is asked for, not at construction. The matrix
 * reader follows the same pattern for the planes of a UV matrix, kept as raw bits until floats are
 * wanted.
 */
#include "models/material_graphs/material_graph_reader.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "content/byte_sizes.h"
#include "content/trust/sha256_digest.h"
#include "runtime/base64.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

// The two data limits count characters of Base64 text, not decoded bytes.
constexpr std::size_t MaxNodes = 512, MaxInNode = 4096, MaxPropertyData = Mebibyte, MaxGraphData = 16 * Mebibyte;

// Returns the only element with that name; null when there is none.
template <class T>
const T* Only(const std::vector<T>& all, std::string T::* key, std::string_view name, std::string_view repeated) {
  // Counting comes first because find alone would quietly take the first of several matches.
  Demand(std::ranges::count(all, name, key) <= 1, repeated);
  const auto found = std::ranges::find(all, name, key);
  return found == all.end() ? nullptr : &*found;
}

}  // namespace

MaterialGraphReader::MaterialGraphReader(const MaterialGraph& graph) : root(graph.rootExportIndex) {
  Demand(graph.error.empty() && IsHash(graph.sourceSha256) && !graph.package.empty() && !graph.object.empty() &&
             !graph.nodes.empty() && graph.nodes.size() <= MaxNodes,
         "Invalid material graph evidence");
  // `data` is declared in the loop head, so it adds up over the whole graph and does not restart
  // with each node.
  for (std::size_t data = 0; const MaterialNode& node : graph.nodes) {
    Demand(node.properties.size() <= MaxInNode && node.references.size() <= MaxInNode,
           "Incomplete or oversized material node");
    // The insertion stands last in the condition, so a node enters the map only after its fields
    // pass; a false `second` means that the export index was already taken.
    Demand(node.exportIndex >= 1 && IsHash(node.serializedSha256) && !node.object.empty() && !node.className.empty() &&
               nodes.emplace(node.exportIndex, node).second,
           "Invalid or duplicate material graph node");
    for (const MaterialProperty& property : node.properties) {
      Demand(!property.name.empty() && property.index >= 0, "Invalid material property");
      Demand(property.data.size() <= MaxPropertyData, "Material property exceeds limit");
      // Sixteen properties of the largest size just fit; one more character after them is refused.
      Demand((data += property.data.size()) <= MaxGraphData, "Material graph properties exceed limit");
      // The decoded bytes are not kept; Byte decodes the text again when it needs the value.
      FromBase64(property.data);
    }
  }
  // This needs a second pass, since a node may refer to one that stands later in the list.
  for (const MaterialNode& node : graph.nodes) {
    for (const MaterialLink& link : node.references) {
      Demand(!link.field.empty(), "Invalid material reference");
      const auto target = nodes.find(link.index);
      // A link may lead out of the captured graph. Only when its target was captured must object
      // and class agree with it.
      Demand(
          target == nodes.end() || (target->second.object == link.object && target->second.className == link.className),
          "Material reference identity differs");
    }
  }
  // Index 0 stands for no root and skips the check; any other root must be a captured node that
  // bears the graph's own object name.
  Demand(root == 0 || (nodes.contains(root) && nodes.at(root).object == graph.object),
         "Material root identity is not captured");
}

const MaterialNode& MaterialGraphReader::Node(int exportIndex) const {
  const auto found = nodes.find(exportIndex);
  Demand(found != nodes.end(), "Material graph target is not captured");
  return found->second;
}

// A missing AlphaOperation falls back to MaskAlpha, whereas a missing CombineOperation is refused
// because no default is passed for it.
CombinerBinding MaterialGraphReader::Combiner(int exportIndex) const {
  const MaterialNode& node = Node(exportIndex);
  Demand(node.className == MaterialClass::Combiner, "Expected Engine.Combiner");
  const int color = Byte(node, "CombineOperation"), alpha = Byte(node, "AlphaOperation", LegacyCombiner::MaskAlpha);
  // Upper bounds are enough here, as Byte yields a single unsigned byte or the default.
  Demand(color <= LegacyCombiner::MaskColor && alpha <= LegacyCombiner::SecondAlpha, "Invalid Combiner enum");
  return {{color, alpha, Boolean(node, "InvertMask"), Boolean(node, "Modulate2X"), Boolean(node, "Modulate4X")},
          Link(node, "Material1"),
          Link(node, "Material2"),
          Link(node, "Mask")};
}

// `missing` replaces only an absent property; one that is present but badly encoded is still
// refused. The search goes by name alone, so two entries that differ just in their index count as
// duplicates.
int MaterialGraphReader::Byte(const MaterialNode& node, std::string_view name, std::optional<int> missing) {
  const MaterialProperty* property = Only(node.properties, &MaterialProperty::name, name, "Duplicate enum property");
  Demand(property || missing, "Source enum is not known");
  if (!property) return *missing;
  const Bytes data = FromBase64(property->data);
  Demand(property->type == MaterialProperty::ByteType && property->index == 0 && data.size() == 1,
         "Invalid enum encoding");
  return data[0];
}

bool MaterialGraphReader::Boolean(const MaterialNode& node, std::string_view name) {
  const MaterialProperty* property = Only(node.properties, &MaterialProperty::name, name, "Duplicate boolean property");
  if (!property) return false;
  Demand(property->type == MaterialProperty::BooleanType && property->index == 0, "Invalid boolean encoding");
  return property->boolean;
}

// Hands out a copy, and none for an unconnected input. The link's target may be uncaptured, in
// which case Node throws for its index.
std::optional<MaterialLink> MaterialGraphReader::Link(const MaterialNode& node, std::string_view field) {
  const MaterialLink* link = Only(node.references, &MaterialLink::field, field, "Duplicate material input");
  return link ? std::optional(*link) : std::nullopt;
}

MaterialMatrixReader::MaterialMatrixReader(const MaterialMatrixBits& matrix) {
  constexpr std::string_view Names[] = {"XPlane", "YPlane", "ZPlane", "WPlane"};
  constexpr const char* Invalid = "Invalid or duplicate source UV plane";
  // Four planes, known names and no repeats together prove that each name occurs exactly once.
  Demand(matrix.planes.size() == std::size(Names), "Incomplete source UV matrix");
  // The words arrive as 64-bit integers, so -1 or 4294967296 must be refused before the cast would
  // wrap them.
  const auto word = [&](std::int64_t bits) {
    Demand(std::in_range<std::uint32_t>(bits), Invalid);
    return static_cast<std::uint32_t>(bits);
  };
  for (const MaterialPlaneBits& plane : matrix.planes) {
    const std::array words{word(plane.xBits), word(plane.yBits), word(plane.zBits), word(plane.wBits)};
    Demand(std::ranges::count(Names, plane.name) && planes.emplace(plane.name, words).second, Invalid);
  }
}

// After construction this fails only for a name other than the four.
std::array<std::uint32_t, 4> MaterialMatrixReader::PlaneBits(std::string_view name) const {
  const auto found = planes.find(name);
  Demand(found != planes.end(), "Source UV plane is absent");
  return found->second;
}

// Reinterprets the bits without converting them: 1065353216, or 0x3F800000, becomes 1.0. An
// infinity such as 0x7F800000 is refused here but can still be read through PlaneBits.
std::array<float, 4> MaterialMatrixReader::PlaneFloats(std::string_view name) const {
  const auto values = std::bit_cast<std::array<float, 4>>(PlaneBits(name));
  Demand(std::ranges::all_of(values, [](float value) { return std::isfinite(value); }),
         "Nonfinite UV matrix requires source diagnosis");
  return values;
}

}  // namespace orvessa
