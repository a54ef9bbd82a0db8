// Captured material graphs as they are written: the serialized objects of one source package that belong to one root.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

// Values of a node's `className`.
struct MaterialClass {
  static constexpr std::string_view Texture = "Engine.Texture", Shader = "Engine.Shader", Combiner = "Engine.Combiner",
                                    FinalBlend = "Engine.FinalBlend", Cubemap = "Engine.Cubemap",
                                    Palette = "Engine.Palette", Panner = "Engine.TexPanner",
                                    EnvironmentMap = "Engine.TexEnvMap", Glow = "Engine.GlowModifier",
                                    Fire = "Fire.FireTexture";
};

struct MaterialProperty {
  enum Type { ByteType = 1, IntegerType, BooleanType, FloatType, ObjectType, StructureType = 10 };

  std::string name, data;  // the data in Base64
  int type = 0, index = 0;
  bool boolean = false;
  bool operator==(const MaterialProperty&) const = default;
};
void Fields(auto& json, MaterialProperty& property) {
  json("name", property.name);
  json("data", property.data);
  json("type", property.type);
  json("index", property.index);
  json("bool", property.boolean);
}

struct MaterialLink {
  std::string field, object, className;
  int index = 0;  // above 0 an export of the package, below 0 one of its imports, 0 nothing
  bool operator==(const MaterialLink&) const = default;
};
void Fields(auto& json, MaterialLink& link) {
  json("field", link.field);
  json("object", link.object);
  json("class", link.className);
  json("index", link.index);
}

struct MaterialNode {
  int exportIndex = 0;
  std::string object, className, serializedSha256;
  std::vector<MaterialProperty> properties;
  std::vector<MaterialLink> references;
  bool operator==(const MaterialNode&) const = default;
};
void Fields(auto& json, MaterialNode& node) {
  json("export_index", node.exportIndex);
  json("object", node.object);
  json("class", node.className);
  json("serialized_sha256", node.serializedSha256);
  json("properties", node.properties);
  json("references", node.references);
}

// Its contents are ignored; only the number of references is used.
struct MaterialExternalReference {};
void Fields(auto&, MaterialExternalReference&) {}

struct MaterialGraph {
  std::string package, object, sourceSha256, error;
  int rootExportIndex = 0;
  std::vector<MaterialNode> nodes;
  std::vector<MaterialExternalReference> externalReferences;
};
void Fields(auto& json, MaterialGraph& graph) {
  json("package", graph.package);
  json("object", graph.object);
  json("source_sha256", graph.sourceSha256);
  json("error", graph.error);
  json("root_export_index", graph.rootExportIndex);
  json("nodes", graph.nodes);
  json("external_references", graph.externalReferences);
}

struct MaterialGraphSet {
  std::vector<MaterialGraph> graphs;
};
void Fields(auto& json, MaterialGraphSet& set) { json("graphs", set.graphs); }

// Each word is the 32 bits of a float.
struct MaterialPlaneBits {
  std::string name;
  std::int64_t xBits = 0, yBits = 0, zBits = 0, wBits = 0;
};
void Fields(auto& json, MaterialPlaneBits& plane) {
  json("name", plane.name);
  json("x_bits", plane.xBits);
  json("y_bits", plane.yBits);
  json("z_bits", plane.zBits);
  json("w_bits", plane.wBits);
}

struct MaterialMatrixBits {
  std::vector<MaterialPlaneBits> planes;
};
void Fields(auto& json, MaterialMatrixBits& matrix) { json("planes", matrix.planes); }

// One node of one exact version of a package.
struct MaterialNodeLocation {
  std::string package, sourceSha256;
  MaterialNode node;
};

// Key that identifies a node in all material catalogs.
inline std::string MaterialNodeKey(const std::string& package, const std::string& sourceSha256, int exportIndex) {
  return package + '\0' + sourceSha256 + '\0' + std::to_string(exportIndex);
}

}  // namespace orvessa
