/*
 * Describes the material manifest as plain structures and declares the catalog that checks and
 * indexes it. Each structure has a Fields function that hands every member to `json` under its
 * external name. The structures enforce nothing themselves: their rules are applied when a filled
 * manifest goes through the catalog's constructor. After that, callers work with the catalog's own
 * copies and no longer need the manifest.
 */
#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/cache/delivered_file.h"
#include "models/material_graphs/material_graph.h"

namespace orvessa {

struct MaterialTextureMip {
  // Must equal the mip's position in its list; level 0 has the full size of the record.
  int level = 0;
  DeliveredFile blob;
};
// The names in the Fields functions are the external format; renaming a member is harmless, but
// changing a string is not.
void Fields(auto& json, MaterialTextureMip& mip) {
  json("level", mip.level);
  json("blob", mip.blob);
}

struct MaterialTextureRecord {
  // Package and source hash form the lookup key together with the export index. An empty encoding
  // is allowed in a manifest and takes on that of the bank.
  std::string package, sourceSha256, object, className, serializedSha256, textureEncoding;
  // Export indices start at 1, so an entry whose index was left at 0 is refused. The sides are
  // those of the delivered level 0, not of the original texture.
  int exportIndex = 0, width = 0, height = 0;
  // Only the list that matches the encoding may be filled.
  std::vector<MaterialTextureMip> astcMips, etc2Mips;
  DeliveredFile sourceDescriptor;

  // Returns the mips of the record's encoding.
  const std::vector<MaterialTextureMip>& Mips() const;
};
void Fields(auto& json, MaterialTextureRecord& record) {
  json("package", record.package);
  json("source_sha256", record.sourceSha256);
  json("object", record.object);
  json("class", record.className);
  json("serialized_sha256", record.serializedSha256);
  json("texture_encoding", record.textureEncoding);
  json("export_index", record.exportIndex);
  json("width", record.width);
  json("height", record.height);
  json("astc_mips", record.astcMips);
  json("etc2_mips", record.etc2Mips);
  json("source_descriptor", record.sourceDescriptor);
}

struct MaterialMobileTexture {
  std::string package, sourceSha256;
  // `baseMip` counts the halvings from the source size to the delivered one: 2048 by 512 under a
  // limit of 512 gives 512 by 128 and a `baseMip` of 2.
  int exportIndex = 0, sourceWidth = 0, sourceHeight = 0, baseMip = 0;
};
void Fields(auto& json, MaterialMobileTexture& texture) {
  json("package", texture.package);
  json("source_sha256", texture.sourceSha256);
  json("export_index", texture.exportIndex);
  json("source_width", texture.sourceWidth);
  json("source_height", texture.sourceHeight);
  json("base_mip", texture.baseMip);
}

// Tells for each delivered texture which mip of its source it was made from.
struct MaterialMobileProfile {
  std::string algorithm, sourceMaterialManifestSha256;
  // The default lies below the smallest accepted limit, so a profile has to state one.
  int maxDimension = 0;
  std::vector<MaterialMobileTexture> textures;
};
void Fields(auto& json, MaterialMobileProfile& profile) {
  json("algorithm", profile.algorithm);
  json("source_material_manifest_sha256", profile.sourceMaterialManifestSha256);
  json("max_dimension", profile.maxDimension);
  json("textures", profile.textures);
}

// The manifest of the role "material".
struct MaterialDeliveryManifest {
  int schemaVersion = 0;
  // `version` must have the form of a hash too, and `coordinateOrigin` has one accepted value,
  // "top-left".
  std::string version, sourceManifestSha256, graphsSha256, coverageSha256, textureEncoding, coordinateOrigin;
  DeliveredFile graphs, coverage;
  // Imports belong to schema 2 and later, renderer inputs to schema 3; an earlier schema must not
  // declare them.
  std::optional<DeliveredFile> nativeImports, nativeRenderInputs;
  std::vector<MaterialTextureRecord> textures;
  // The other file entries of the manifest are checked against this list.
  std::vector<DeliveredFile> blobs;
  // Must equal the sum of the sizes in `blobs`.
  std::int64_t bytes = 0;
  // Required for ETC2 and optional for ASTC, but refused with schema 2.
  std::optional<MaterialMobileProfile> mobileProfile;
  // Both are hashes in an ETC2 bank and both are empty in an ASTC bank.
  std::string etc2SourceMaterialManifestSha256, etc2SourcePlanSha256;
};
void Fields(auto& json, MaterialDeliveryManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("version", manifest.version);
  json("source_manifest_sha256", manifest.sourceManifestSha256);
  json("graphs_sha256", manifest.graphsSha256);
  json("coverage_sha256", manifest.coverageSha256);
  json("texture_encoding", manifest.textureEncoding);
  json("coordinate_origin", manifest.coordinateOrigin);
  json("graphs", manifest.graphs);
  json("coverage", manifest.coverage);
  json("native_imports", manifest.nativeImports);
  json("native_render_inputs", manifest.nativeRenderInputs);
  json("textures", manifest.textures);
  json("blobs", manifest.blobs);
  json("bytes", manifest.bytes);
  json("mobile_profile", manifest.mobileProfile);
  json("etc2_source_material_manifest_sha256", manifest.etc2SourceMaterialManifestSha256);
  json("etc2_source_plan_sha256", manifest.etc2SourcePlanSha256);
}

// A validated material manifest. Finds the delivered texture for a node of a captured graph. Immutable. Invalid content
// is always a DataError.
class MaterialTextureCatalog {
 public:
  // These are compared with the manifest's text character by character, so a change here refuses
  // manifests written with the old name.
  static constexpr std::string_view Astc = "ASTC-6x6-sRGB", Etc2 = "ETC2-RGBA8-sRGB";

  // Throws on the first broken rule, so a catalog that exists has passed them all.
  explicit MaterialTextureCatalog(const MaterialDeliveryManifest& manifest);

  // In the manifest's order, each with the encoding of the bank.
  const std::vector<MaterialTextureRecord>& Textures() const { return textures; }
  // Throws RangeError for an invalid index.
  const MaterialTextureRecord& Texture(int index) const;
  // Validates the graph on every call; the other overload avoids that cost for callers that
  // already hold a node's location. Both return references that last only as long as the catalog.
  const MaterialTextureRecord& Resolve(const MaterialGraph& graph, int exportIndex) const;
  const MaterialTextureRecord& Resolve(const MaterialNodeLocation& location) const;

  const DeliveredFile& Graphs() const { return graphs; }
  const std::optional<DeliveredFile>& NativeImports() const { return nativeImports; }
  const std::optional<DeliveredFile>& NativeRenderInputs() const { return nativeRenderInputs; }
  // 0 and empty without a mobile profile.
  int MobileMaxDimension() const { return mobileMaxDimension; }
  const std::string& MobileSourceManifestSHA256() const { return mobileSource; }
  const std::string& TextureEncoding() const { return encoding; }

 private:
  void Add(MaterialTextureRecord record, const BlobTable& blobs);
  void ValidateMobile(const MaterialMobileProfile& profile, int schema) const;
  const MaterialTextureRecord* Find(const std::string& nodeKey) const;

  // `encoding` is set before the constructor's body runs, as Add depends on it.
  std::string encoding, mobileSource;
  DeliveredFile graphs;
  std::optional<DeliveredFile> nativeImports, nativeRenderInputs;
  int mobileMaxDimension = 0;
  std::vector<MaterialTextureRecord> textures;
  // Holds positions in `textures` and not addresses, which would go stale when the vector grows.
  std::unordered_map<std::string, std::size_t> places;  // by node key
};

}  // namespace orvessa
