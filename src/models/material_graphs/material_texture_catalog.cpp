/*
 * Turns a material manifest into a table of delivered textures that can be searched by source
 * node. The constructor first checks the manifest's own fields, then builds the blob table against
 * which documents, descriptors and mips are checked, and then adds the textures one by one. The
 * mobile profile comes last because it is compared with the finished table. Resolve forms the same
 * key from a graph node and accepts the record only if the rest of its identity agrees too.
 */
#include "models/material_graphs/material_texture_catalog.h"

#include <algorithm>
#include <bit>
#include <unordered_set>

#include "content/delivery/content_delivery_index.h"
#include "content/delivery/ui_delivery_data.h"
#include "content/trust/sha256_digest.h"
#include "import/astc/astc_chain_layout.h"
#include "import/astc/etc2_texture_data.h"
#include "models/material_graphs/material_graph_reader.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

constexpr std::size_t MaxTextures = 32'768, MaxBlobs = 100'000;
// MaxSourceSide bounds the original textures of a mobile profile; the other two bound the size to
// which the profile reduces them.
constexpr int MaxSourceSide = 16'384, SmallestLimit = 32, LargestLimit = 2048;

// Serves both delivered records and mobile profile entries, which name their source with the same
// three members.
bool IsSource(const auto& texture) {
  return ContentDeliveryIndex::SafePath(texture.package) && IsHash(texture.sourceSha256) && texture.exportIndex >= 1;
}
// Records, profile entries and graph nodes are matched through this one key, so its parts must
// stay the same in Resolve.
std::string KeyOf(const auto& texture) {
  return MaterialNodeKey(texture.package, texture.sourceSha256, texture.exportIndex);
}

// Size of one mip level with its container.
std::int64_t MipBytes(bool etc2, int width, int height) {
  return etc2 ? ETC2TextureData::HeaderBytes + ETC2TextureData::PayloadBytes(width, height)
              : ASTCChainLayout::FileHeaderBytes + UIDeliveryData::PayloadBytes(width, height);
}

// ETC2 needs schema 3, a mobile profile and both provenance hashes. ASTC may have any of the three
// schemas but must leave those hashes empty.
void ValidateShape(const MaterialDeliveryManifest& manifest) {
  const bool etc2 = manifest.textureEncoding == MaterialTextureCatalog::Etc2;
  // Any third encoding is refused here, which lets the later code treat everything that is not
  // ETC2 as ASTC.
  Demand(manifest.schemaVersion >= 1 && manifest.schemaVersion <= 3 && IsHash(manifest.version) &&
             IsHash(manifest.sourceManifestSha256) && IsHash(manifest.graphsSha256) &&
             IsHash(manifest.coverageSha256) && (etc2 || manifest.textureEncoding == MaterialTextureCatalog::Astc) &&
             manifest.coordinateOrigin == "top-left" && !manifest.textures.empty() &&
             manifest.textures.size() <= MaxTextures && manifest.blobs.size() <= MaxBlobs,
         "Invalid material delivery manifest");
  if (etc2) {
    Demand(manifest.schemaVersion == 3 && manifest.mobileProfile && IsHash(manifest.etc2SourceMaterialManifestSha256) &&
               IsHash(manifest.etc2SourcePlanSha256),
           "ETC2 material bank requires authenticated mobile source provenance");
  } else {
    Demand(manifest.etc2SourceMaterialManifestSha256.empty() && manifest.etc2SourcePlanSha256.empty(),
           "ASTC material bank cannot declare ETC2 provenance");
  }
}

// The table is keyed by content hash, so the same content may be listed only once, and the listed
// sizes must add up to the manifest's total.
BlobTable TableOf(const MaterialDeliveryManifest& manifest) {
  BlobTable blobs;
  std::int64_t total = 0;
  for (const DeliveredFile& blob : manifest.blobs) {
    ValidateBlob(blob);
    Demand(blobs.emplace(blob.sha256, blob).second, "Duplicate material blob");
    total += blob.bytes;
  }
  Demand(total == manifest.bytes, "Material byte total differs");
  return blobs;
}

void ValidateDocuments(const MaterialDeliveryManifest& manifest, const BlobTable& blobs) {
  ValidateReference(manifest.graphs, blobs);
  ValidateReference(manifest.coverage, blobs);
  // The manifest states these hashes twice, on its own and within the file entries, and both must
  // agree.
  Demand(manifest.graphs.sha256 == manifest.graphsSha256 && manifest.coverage.sha256 == manifest.coverageSha256,
         "Material evidence hashes differ");
  // From the given schema on, the document goes to ValidateReference, an absent one as a default
  // DeliveredFile; before it, the document must be absent. With schema 2, native imports are thus
  // checked as a reference while renderer inputs must be missing.
  const auto since = [&](int schema, const std::optional<DeliveredFile>& document, std::string_view tooEarly) {
    manifest.schemaVersion >= schema ? ValidateReference(document.value_or(DeliveredFile()), blobs)
                                     : Demand(!document, tooEarly);
  };
  since(2, manifest.nativeImports, "Legacy material bank cannot declare native imports");
  since(3, manifest.nativeRenderInputs, "Legacy material bank cannot declare renderer inputs");
}

}  // namespace

// An empty encoding would select the ASTC list, which is why Add fills in the encoding before it
// calls this.
const std::vector<MaterialTextureMip>& MaterialTextureRecord::Mips() const {
  return textureEncoding == MaterialTextureCatalog::Etc2 ? etc2Mips : astcMips;
}

MaterialTextureCatalog::MaterialTextureCatalog(const MaterialDeliveryManifest& manifest)
    : encoding(manifest.textureEncoding),
      graphs(manifest.graphs),
      nativeImports(manifest.nativeImports),
      nativeRenderInputs(manifest.nativeRenderInputs) {
  ValidateShape(manifest);
  const BlobTable blobs = TableOf(manifest);
  ValidateDocuments(manifest, blobs);
  for (const MaterialTextureRecord& record : manifest.textures) Add(record, blobs);
  // An ETC2 bank never leaves here, since ValidateShape has already demanded a profile for it.
  if (!manifest.mobileProfile) return;
  // Must follow the loop: it finds records through `places` and compares the number of textures.
  ValidateMobile(*manifest.mobileProfile, manifest.schemaVersion);
  mobileMaxDimension = manifest.mobileProfile->maxDimension;
  mobileSource = manifest.mobileProfile->sourceMaterialManifestSha256;
}

// Takes its own copy, because it may fill in the encoding and then moves the record into the list.
void MaterialTextureCatalog::Add(MaterialTextureRecord record, const BlobTable& blobs) {
  const bool etc2 = encoding == Etc2;
  if (record.textureEncoding.empty()) record.textureEncoding = encoding;
  // The list of the other encoding must be empty, so a record cannot carry two sets of mips.
  Demand(IsSource(record) && IsHash(record.serializedSha256) && !record.object.empty() &&
             record.className == MaterialClass::Texture && record.textureEncoding == encoding &&
             std::ssize(record.Mips()) == UIDeliveryData::MipCount(record.width, record.height) &&
             (etc2 ? record.astcMips : record.etc2Mips).empty(),
         "Invalid source material texture identity");
  ValidateReference(record.sourceDescriptor, blobs);
  // Levels must run 0, 1, 2 and so on in list order, with no gap.
  for (int level = 0; const MaterialTextureMip& mip : record.Mips()) {
    Demand(mip.level == level, "Noncontiguous material mips");
    ValidateReference(mip.blob, blobs);
    // Each level halves both sides, but neither falls below 1: at level 7 a texture of 256 by 64
    // measures 2 by 1.
    Demand(mip.blob.bytes == MipBytes(etc2, std::max(1, record.width >> level), std::max(1, record.height >> level)),
           "Material mip size differs");
    ++level;
  }
  // The current size is the position that the record gets in the next step. The key has to be
  // formed before the record is moved away.
  Demand(places.emplace(KeyOf(record), textures.size()).second, "Duplicate source material texture");
  textures.push_back(std::move(record));
}

// Repeats the reduction for each source texture and demands the same result as the delivered
// record has.
void MaterialTextureCatalog::ValidateMobile(const MaterialMobileProfile& profile, int schema) const {
  const int limit = profile.maxDimension;
  // The limit must be a power of two from 32 to 2048. The range is tested first, so the cast to
  // unsigned never sees a negative number.
  Demand(schema != 2 && profile.algorithm == "select-source-astc-mip-v1" &&
             IsHash(profile.sourceMaterialManifestSha256) && limit >= SmallestLimit && limit <= LargestLimit &&
             std::has_single_bit(unsigned(limit)) && profile.textures.size() == textures.size(),
         "Invalid authenticated mobile material profile");
  // Equal counts and no record matched twice mean that the profile covers each delivered texture
  // exactly once.
  std::unordered_set<const MaterialTextureRecord*> covered;
  for (const MaterialMobileTexture& source : profile.textures) {
    int width = source.sourceWidth, height = source.sourceHeight, steps = 0;
    Demand(IsSource(source) && std::min(width, height) >= 1 && std::max(width, height) <= MaxSourceSide,
           "Invalid original mobile texture dimensions/identity");
    const MaterialTextureRecord* record = Find(KeyOf(source));
    Demand(record && covered.insert(record).second, "Mobile source texture coverage differs");
    // With a limit of 1024, a source of 4096 by 1024 goes to 2048 by 512 and then 1024 by 256.
    // That makes two steps, so `baseMip` must be 2 and the record must measure 1024 by 256.
    for (; std::max(width, height) > limit; ++steps) width = std::max(1, width / 2), height = std::max(1, height / 2);
    Demand(steps == source.baseMip && width == record->width && height == record->height,
           "Mobile texture does not follow its authenticated mip policy");
  }
}

// A bad index is the caller's mistake, hence a RangeError and not the DataError used for content.
const MaterialTextureRecord& MaterialTextureCatalog::Texture(int index) const {
  if (index < 0 || index >= std::ssize(textures)) throw RangeError("There is no such material texture", "index");
  return textures[index];
}

const MaterialTextureRecord& MaterialTextureCatalog::Resolve(const MaterialGraph& graph, int exportIndex) const {
  // Each call validates the whole graph again. The temporary reader lasts until the inner call has
  // returned, and the result refers to the catalog's own record, not to the reader.
  return Resolve({graph.package, graph.sourceSha256, MaterialGraphReader(graph).Node(exportIndex)});
}

const MaterialTextureRecord& MaterialTextureCatalog::Resolve(const MaterialNodeLocation& location) const {
  const MaterialNode& node = location.node;
  const MaterialTextureRecord* record =
      Find(MaterialNodeKey(location.package, location.sourceSha256, node.exportIndex));
  // The key covers package, source hash and export index only; class, object name and serialized
  // hash must be compared separately.
  Demand(record && record->className == node.className && record->object == node.object &&
             record->serializedSha256 == node.serializedSha256,
         "Captured source texture has no exact delivery binding");
  return *record;
}

// Returns null for an unknown key and leaves it to the callers to refuse.
const MaterialTextureRecord* MaterialTextureCatalog::Find(const std::string& nodeKey) const {
  const auto found = places.find(nodeKey);
  return found == places.end() ? nullptr : &textures[found->second];
}

}  // namespace orvessa
