/*
 * Proves that a companion, a source profile and a GLB describe the same mesh without images. The
 * constructor checks the client's capabilities, then the declared sizes and the profile's hash,
 * and only then parses the two documents and compares their fields. It sees only the declaration
 * of the GLB, so ValidateGeometry must be called with the bytes to tie them to it.
 */
#include "import/geometry/geometry_only_content.h"

#include "content/release/geometry_only_format.h"
#include "content/trust/sha256_digest.h"
#include "import/geometry/geometry_only_glb.h"
#include "import/geometry/geometry_only_json.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

constexpr std::int64_t LargestProfile = 8 * Mebibyte;

const std::string& Digest(const GeometryOnlyJson& document, std::string_view key) {
  const std::string& digest = document.Required(key).String();
  // Without this test, two equal but malformed texts would pass as matching digests.
  Demand(IsHash(digest), "Geometry metadata digest differs");
  return digest;
}

std::int64_t Number(const GeometryOnlyJson& document, std::string_view key) { return document.Required(key).Integer(); }

bool IsOfThisKind(const GeometryOnlyJson& document) {
  return Number(document, "schema_version") == GeometryOnlyFormat::MetadataSchema &&
         document.Required("content_mode").String() == GeometryOnlyFormat::ContentMode;
}

}  // namespace

bool GeometryOnlyContent::IsSchema2(ByteSpan metadata) {
  return GeometrySchemaHeader::Read(metadata) == GeometryOnlyFormat::MetadataSchema;
}

GeometryOnlyContent::GeometryOnlyContent(ByteSpan metadataBytes, ByteSpan profileBytes, const DeclaredFile& geometry,
                                         const DeclaredFile& sourceProfile,
                                         const std::optional<GameReleaseCapabilities>& capabilities)
    : geometry(geometry), profileHash(sourceProfile.sha256) {
  constexpr int Abi = GameReleaseCapabilities::GeometryOnlyABI;
  // Absent capabilities count as no support. The version code and the renderer ABI must both admit
  // the format.
  Demand(capabilities && capabilities->ApplicationVersionCode() >= GameReleaseCapabilities::FirstVersionCodeOf(Abi) &&
             capabilities->SupportsRendererABI(Abi),
         "Geometry-only requires the linked ABI3 client/code34");
  // The conditions run from cheap to costly: the profile is hashed only when its length is within
  // bounds and equal to the declared one.
  Demand(geometry.bytes >= GeometryOnlyGLB::SmallestFile && geometry.bytes <= GeometryOnlyGLB::LargestFile &&
             IsHash(geometry.sha256) && sourceProfile.bytes >= 1 && sourceProfile.bytes <= LargestProfile &&
             sourceProfile.bytes == std::ssize(profileBytes) && FastSha256::Hash(profileBytes).Matches(profileHash),
         "Same-job geometry/profile evidence differs");

  const auto metadata = GeometryOnlyJson::Parse(metadataBytes), profile = GeometryOnlyJson::Parse(profileBytes);
  metadata.Exact({"schema_version", "content_mode", "version", "profile_sha256", "geometry_sha256", "geometry_bytes",
                  "image_bindings", "textures", "rgba_mip_chain_bytes", "astc_payload_bytes"});
  profile.Exact({"schema_version", "content_mode", "source_sha256", "geometry_sha256", "geometry_bytes", "images"});
  // The absence of images has to be stated: the three lists must be empty and both totals 0.
  Demand(IsOfThisKind(metadata) && IsOfThisKind(profile) && profile.Array("images").empty() &&
             metadata.Array("image_bindings").empty() && metadata.Array("textures").empty() &&
             Number(metadata, "rgba_mip_chain_bytes") == 0 && Number(metadata, "astc_payload_bytes") == 0,
         "Explicit zero-image geometry schema required");
  // The profile must name the geometry itself as its source, so its source and geometry hashes are
  // equal. Both documents must also agree with the declared file on hash and length.
  Demand(
      Digest(metadata, "geometry_sha256") == geometry.sha256 && Digest(profile, "geometry_sha256") == geometry.sha256 &&
          Digest(profile, "source_sha256") == geometry.sha256 && Number(metadata, "geometry_bytes") == geometry.bytes &&
          Number(profile, "geometry_bytes") == geometry.bytes && Digest(metadata, "profile_sha256") == profileHash,
      "Geometry-only source bytes/hash binding differs");
  // The version is derived from the profile bytes, so a changed profile cannot keep the old
  // version.
  Demand(Digest(metadata, "version") == GeometryOnlyFormat::VersionOf(profileBytes),
         "Geometry-only version must bind exact source profile bytes/domain");
}

void GeometryOnlyContent::ValidateGeometry(ByteSpan glb, const CancelToken& token) const {
  token.ThrowIfCancelled();
  // The length is compared first and spares the hash of a file that cannot match. The structure is
  // examined only once the bytes are known to be the declared ones.
  Demand(std::ssize(glb) == geometry.bytes && FastSha256::Hash(glb).Matches(geometry.sha256),
         "Byte-exact geometry-only GLB identity differs");
  GeometryOnlyGLB::Validate(glb, token);
}

}  // namespace orvessa
