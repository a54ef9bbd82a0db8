// Renderer inputs of a material release, in their stored form. One document contains both manifests.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "models/material_graphs/material_graph.h"

namespace orvessa {

// The catalog accepts stages 0 to 6, each at most once in a list, with the dimension "2d" or
// "cube".
struct NativeRenderSampler {
  int stage = 0;
  std::string dimension;
};
// Each `Fields` function pairs the members of a type with their keys in the document. `json` can
// be anything callable with a key and a member, and a new member stays unknown to it until it gets
// a line here.
void Fields(auto& json, NativeRenderSampler& sampler) {
  json("stage", sampler.stage);
  json("dimension", sampler.dimension);
}

// Materials refer to a program by `sha256`, which must be the hash of `source` and unique within a
// manifest.
struct NativeRenderProgram {
  std::string sha256, source;
  std::vector<NativeRenderSampler> samplers;
};
void Fields(auto& json, NativeRenderProgram& program) {
  json("sha256", program.sha256);
  json("source", program.source);
  json("samplers", program.samplers);
}

// A string as the source package stores it: its bytes in Base64 with the closing zero, which `count` includes.
struct NativeRenderString {
  int count = 0;
  // The catalog knows two encodings: "empty", with a count of 0 and no data, and "ansi-bytes".
  // `text` repeats the decoded bytes without the closing zero and must be ASCII.
  std::string encoding, data, text;
};
void Fields(auto& json, NativeRenderString& string) {
  json("count", string.count);
  json("encoding", string.encoding);
  json("data", string.data);
  json("text", string.text);
}

// A stage as the source package holds it, with bare strings only. Its position in the list is its
// stage number, and the NativeRenderStage at the same position describes the same stage.
struct NativeRenderSourceStage {
  NativeRenderString texture;
  std::vector<NativeRenderString> modifiers;
};
void Fields(auto& json, NativeRenderSourceStage& stage) {
  // The keys do not name their content. The catalog compares the first with the reference of the
  // stage's texture and the second, item by item, with those of its modifiers.
  json("unknown_1", stage.texture);
  json("unknown_2", stage.modifiers);
}

// The raw counterpart of a material's description. The catalog accepts only one pair of versions
// and needs as many stages here as in the description.
struct NativeRenderLayout {
  int packageVersion = 0, licenseeVersion = 0;
  NativeRenderString shaderCode;
  std::vector<NativeRenderSourceStage> stages;
};
void Fields(auto& json, NativeRenderLayout& layout) {
  json("package_version", layout.packageVersion);
  json("licensee_version", layout.licenseeVersion);
  json("shader_code", layout.shaderCode);
  json("stages", layout.stages);
}

// Describes a captured node by place and content. `reference` must equal the stored string
// exactly, and the node's qualified name apart from letter case.
struct NativeRenderNode {
  // May be 0 for an undelivered fire texture, which is then looked up through the procedural
  // source.
  int exportIndex = 0;
  std::string package, object, className, serializedSha256, reference;
  std::string issue;  // why the texture is not delivered
  // For a stage's texture this decides about `issue`: it must be empty when the texture is
  // delivered and filled when it is not. The catalog reads neither of them for modifiers.
  bool inTextureBank = false;
};
void Fields(auto& json, NativeRenderNode& node) {
  json("export_index", node.exportIndex);
  json("package", node.package);
  json("object", node.object);
  json("class", node.className);
  json("serialized_sha256", node.serializedSha256);
  json("reference", node.reference);
  json("issue", node.issue);
  json("in_texture_bank", node.inTextureBank);
}

// The owner and program fields repeat values of the enclosing material, and the catalog refuses a
// stage where they differ. `stage` must equal the position in the list.
struct NativeRenderStage {
  int stage = 0, ownerExportIndex = 0;
  std::string ownerPackage, programSha256, programSampleDimension;
  bool sampledByProgram = false;
  NativeRenderNode texture;
  std::vector<NativeRenderNode> modifiers;
};
void Fields(auto& json, NativeRenderStage& stage) {
  json("stage", stage.stage);
  json("owner_export_index", stage.ownerExportIndex);
  json("owner_package", stage.ownerPackage);
  json("program_sha256", stage.programSha256);
  json("program_sample_dimension", stage.programSampleDimension);
  json("sampled_by_program", stage.sampledByProgram);
  json("texture", stage.texture);
  json("modifiers", stage.modifiers);
}

// A manifest may describe a package and export index only once. `samplers` must repeat those of
// the program, and both stay empty when there is no code.
struct NativeRenderMaterial {
  int exportIndex = 0;
  std::string package, object, className, serializedSha256;
  std::string programSha256;  // empty when the material has no code
  std::vector<NativeRenderSampler> samplers;
  std::vector<NativeRenderStage> stages;
  NativeRenderLayout nativeLayout;
};
void Fields(auto& json, NativeRenderMaterial& material) {
  json("export_index", material.exportIndex);
  json("package", material.package);
  json("object", material.object);
  json("class", material.className);
  json("serialized_sha256", material.serializedSha256);
  json("program_sha256", material.programSha256);
  json("samplers", material.samplers);
  json("stages", material.stages);
  json("native_layout", material.nativeLayout);
}

// The catalog finds the captured node by export index, object, class and hash together. It does
// not read the offset and the sizes.
struct NativeSerializedObject {
  int exportIndex = 0;
  int nativeOffset = 0, nativeBytes = 0, bytes = 0;  // the native body is the last part of the object
  std::string object, className, sha256;
};
void Fields(auto& json, NativeSerializedObject& object) {
  json("export_index", object.exportIndex);
  json("native_offset", object.nativeOffset);
  json("native_bytes", object.nativeBytes);
  json("bytes", object.bytes);
  json("object", object.object);
  json("class", object.className);
  json("sha256", object.sha256);
}

struct NativeProceduralSource {
  // Identifies the package. Nodes are looked up by this hash and not by a name.
  std::string sourcePackageSha256;
  std::vector<MaterialGraph> graphs;  // `package` is only a file name
  // A stage's texture is matched here by object and class, so one such pair may lead to only one
  // node.
  std::vector<NativeSerializedObject> serializedObjects;
};
void Fields(auto& json, NativeProceduralSource& source) {
  json("source_package_sha256", source.sourcePackageSha256);
  json("graphs", source.graphs);
  json("serialized_objects", source.serializedObjects);
}

// Input of NativeRenderCatalog, which demands schema version 1 and at least one program and one
// material. Each program must be used by some material.
struct NativeRenderManifest {
  // `unresolvedStageOccurrences` counts per stage, so a missing texture used by three stages
  // counts 3.
  int schemaVersion = 0, unresolvedStageOccurrences = 0;
  std::vector<NativeRenderProgram> programs;
  std::vector<NativeRenderMaterial> materials;
  // Needed only when a stage has a procedural texture without an export index. The catalog refuses
  // such a stage if this is absent.
  std::optional<NativeProceduralSource> proceduralSource;
};
void Fields(auto& json, NativeRenderManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("unresolved_stage_occurrences", manifest.unresolvedStageOccurrences);
  json("programs", manifest.programs);
  json("materials", manifest.materials);
  json("procedural_source", manifest.proceduralSource);
}

struct NativeCubeFace {
  int sourceSlot = 0, reference = 0, exportIndex = 0;
  std::string object, className, serializedSha256;
};
void Fields(auto& json, NativeCubeFace& face) {
  json("source_slot", face.sourceSlot);
  json("reference", face.reference);
  json("export_index", face.exportIndex);
  json("object", face.object);
  json("class", face.className);
  json("serialized_sha256", face.serializedSha256);
}

// A cubemap together with its faces. Each face carries its own export index, class and serialized
// hash, so it can be identified apart from the cube.
struct NativeCubeObject {
  int exportIndex = 0;
  std::string object, serializedSha256;
  std::vector<NativeCubeFace> faces;
};
void Fields(auto& json, NativeCubeObject& cube) {
  json("export_index", cube.exportIndex);
  json("object", cube.object);
  json("serialized_sha256", cube.serializedSha256);
  json("faces", cube.faces);
}

struct NativeCubeSource {
  std::string sourcePackage;  // a mere file name
  // As the name is no package path, this hash is what tells which package is meant.
  std::string sourcePackageSha256;
  NativeCubeObject cubemap;
};
void Fields(auto& json, NativeCubeSource& source) {
  json("source_package", source.sourcePackage);
  json("source_package_sha256", source.sourcePackageSha256);
  json("cubemap", source.cubemap);
}

// Has the same identity fields as NativeSerializedObject, but carries the data itself as Base64 in
// place of an offset and sizes.
struct NativeProceduralPayload {
  int exportIndex = 0;
  std::string object, className, sha256, dataBase64;
};
void Fields(auto& json, NativeProceduralPayload& payload) {
  json("export_index", payload.exportIndex);
  json("object", payload.object);
  json("class", payload.className);
  json("sha256", payload.sha256);
  json("data_base64", payload.dataBase64);
}

// The second manifest of the document. Its procedural source is a plain member, while
// NativeRenderManifest may leave its own out.
struct NativeSpecialInputManifest {
  int schemaVersion = 0;
  NativeCubeSource cubemapSource;
  NativeProceduralSource proceduralSource;
  std::vector<NativeProceduralPayload> proceduralPayloads;
};
void Fields(auto& json, NativeSpecialInputManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("cubemap_source", manifest.cubemapSource);
  json("procedural_source", manifest.proceduralSource);
  json("procedural_payloads", manifest.proceduralPayloads);
}

}  // namespace orvessa
