/*
 * Follows one fixed chain of nodes: a final blend, its shader, three textures and an environment
 * map, and the texture behind that map. Form that is readable but not handled fails through
 * Support, while missing, duplicate or contradictory data fails through Demand. Since unlisted
 * properties and extra links are refused, no source state is dropped silently.
 */
#include "models/materials/legacy_surface_binding.h"

#include <algorithm>

#include "measure/base.h"
#include "models/material_graphs/material_graph_reader.h"
#include "models/materials/exact_property.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

void Support(bool holds, const char* message) {
  if (!holds) throw NotSupportedError(message);
}

// Checks only that no other name occurs. Missing names pass, so required ones have to be read
// through Need or Target.
bool HasOnly(const MaterialNode& node, std::initializer_list<std::string_view> names) {
  return std::ranges::all_of(node.properties, [&](const MaterialProperty& property) {
    return std::ranges::find(names, property.name) != names.end();
  });
}

const MaterialProperty& Need(const MaterialNode& node, std::string_view name, int type) {
  const std::string refusal = Concat("Explicit legacy property required: ", name);
  const MaterialProperty* property = ExactProperty(node, name, type, refusal);
  // ExactProperty gives null for a missing property, which becomes an error with the same text
  // here.
  Demand(property, refusal);
  return *property;
}
bool Boolean(const MaterialNode& node, std::string_view name) {
  return Need(node, name, MaterialProperty::BooleanType).boolean;
}
int Byte(const MaterialNode& node, std::string_view name) {
  return ByteOf(Need(node, name, MaterialProperty::ByteType), Concat("Legacy byte property size differs: ", name));
}

const MaterialNode& Target(const MaterialGraphReader& reader, const MaterialNode& node, std::string_view field,
                           std::string_view className) {
  const auto link = std::ranges::find(node.references, field, &MaterialLink::field);
  // The count is tested first, so the link is only dereferenced when there is exactly one.
  Demand(std::ranges::count(node.references, field, &MaterialLink::field) == 1 && link->index >= 1,
         Concat("Exact legacy link required: ", field));
  const MaterialNode& target = reader.Node(link->index);
  // The link repeats the object and class of its target, and both must agree with the node found
  // by index.
  Demand(target.className == className && link->object == target.object && link->className == target.className,
         Concat("Legacy link identity differs: ", field));
  return target;
}

}  // namespace

LegacySurfaceBinding::LegacySurfaceBinding(const MaterialGraph& graph) {
  constexpr int AlphaBlending = 2, SphericalMap = 2, WorldSource = 10;
  Support(graph.externalReferences.empty(), "Legacy surface requires package-local captured inputs");
  const MaterialGraphReader reader(graph);
  const MaterialNode& root = reader.Node(reader.RootExportIndex());
  Demand(root.className == MaterialClass::FinalBlend, "Legacy FinalBlend root required");
  Support(HasOnly(root, {"FrameBufferBlending", "AlphaTest", "TwoSided", "AlphaRef", "Material"}) &&
              root.references.size() == 1,
          "Legacy FinalBlend contains unhandled source state");
  Support(Boolean(root, "AlphaTest"), "Legacy profile requires explicit source alpha test");
  alphaReference = Byte(root, "AlphaRef");
  blendMode = Byte(root, "FrameBufferBlending");
  Support(blendMode == AlphaBlending, "Legacy profile requires captured alpha blending");
  twoSided = Boolean(root, "TwoSided");

  const MaterialNode& shader = Target(reader, root, "Material", MaterialClass::Shader);
  Support(HasOnly(shader, {"Diffuse", "Opacity", "Specular", "SpecularityMask", "TwoSided"}),
          "Legacy Shader contains unhandled source properties");
  // The value is not used, since twoSided comes from the root, but the property must be present
  // and a boolean.
  Boolean(shader, "TwoSided");
  // The four links are then looked up by four different field names, each of which must occur
  // once, so none can be left over.
  Support(shader.references.size() == 4, "Legacy Shader has extra source links");
  // The members are copies of the nodes, so the binding does not depend on the graph afterwards.
  diffuse = Target(reader, shader, "Diffuse", MaterialClass::Texture);
  opacity = Target(reader, shader, "Opacity", MaterialClass::Texture);
  mask = Target(reader, shader, "SpecularityMask", MaterialClass::Texture);

  const MaterialNode& environment = Target(reader, shader, "Specular", MaterialClass::EnvironmentMap);
  // Byte throws DataError if a property is missing or malformed; only a readable but different
  // value counts as unsupported.
  Support(Byte(environment, "EnvMapType") == SphericalMap && Byte(environment, "TexCoordSource") == WorldSource,
          "Legacy profile requires a captured spherical environment map with a world environment source");
  Support(HasOnly(environment, {"EnvMapType", "TexCoordSource", "Material"}) && environment.references.size() == 1,
          "Legacy environment contains unhandled source properties");
  reflection = Target(reader, environment, "Material", MaterialClass::Texture);
}

}  // namespace orvessa
