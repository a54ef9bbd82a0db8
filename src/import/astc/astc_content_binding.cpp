/*
 * Ties a geometry file to its ASTC companion and source profile, and checks the files they refer
 * to against the declared hashes and sizes. Both constructors supply a lookup from a path to its
 * declared file and leave the rest to Bind. Bind verifies the metadata against the declared
 * companion before it parses them, then sets up either geometry-only content or the texture index.
 * The list of files starts with the geometry, followed by what that choice adds.
 */
#include "import/astc/astc_content_binding.h"

#include <set>

#include "content/delivery/content_job_index.h"
#include "content/local/local_asset_reader.h"
#include "content/trust/sha256_digest.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// The fewest are the geometry, its companion and its profile, which Bind looks up in every case.
constexpr std::size_t FewestFiles = 3, MostFiles = 65'536;
constexpr std::int64_t LargestFile = 512 * Mebibyte;

}  // namespace

ASTCContentBinding::ASTCContentBinding(ByteSpan metadata, ByteSpan verifiedProfile, const ContentJobIndex& job,
                                       const std::string& geometryPath, const Capabilities& capabilities) {
  const auto declared = [&](const std::string& path) -> const DeclaredFile& { return job.Membership().File(path); };
  Bind(metadata, verifiedProfile, declared, geometryPath, capabilities);
}

ASTCContentBinding::ASTCContentBinding(ByteSpan metadata, ByteSpan verifiedProfile,
                                       std::span<const DeclaredFile> declaredFiles, const std::string& geometryPath,
                                       const Capabilities& capabilities) {
  if (declaredFiles.size() < FewestFiles || declaredFiles.size() > MostFiles)
    throw ArgumentError("Complete selected ASTC job required");
  std::map<std::string_view, const DeclaredFile*, OrderNoCase> byPath;
  for (const DeclaredFile& file : declaredFiles) {
    Demand(file.bytes >= 1 && file.bytes <= LargestFile && IsHash(file.sha256), "Invalid declared ASTC file");
    LocalAssetLocation::Validate(file.path);
    // The map ignores case, so two paths that differ only in case are refused as duplicates.
    Demand(byPath.emplace(file.path, &file).second, "Duplicate/aliased declared ASTC path");
  }
  const auto declared = [&](const std::string& path) -> const DeclaredFile& {
    const auto found = byPath.find(path);
    // The map also finds a path in another case, so the spelling is compared as well: a request
    // for "A.glb" is refused when "a.glb" is declared.
    Demand(found != byPath.end() && found->first == path, "ASTC dependency is outside selected job");
    return *found->second;
  };
  Bind(metadata, verifiedProfile, declared, geometryPath, capabilities);
}

void ASTCContentBinding::Bind(ByteSpan metadata, ByteSpan verifiedProfile, const Lookup& declared,
                              const std::string& geometryPath, const Capabilities& capabilities) {
  const DeclaredFile& geometry = declared(geometryPath);
  const DeclaredFile& companion = declared(Concat(geometryPath, ASTCCompanionSuffix));
  const DeclaredFile& profile = declared(Concat(geometryPath, SourceProfileSuffix));
  // Checks the declared sizes first, so that oversized content is refused before any hashing or
  // parsing.
  Demand(companion.bytes <= LargestMetadata && profile.bytes <= LargestMetadata && geometry.bytes <= MaxBlobBytes,
         "ASTC metadata/geometry exceeds bounded local load budget");
  VerifyBytes(metadata, DeliveredFile::Of(companion.sha256, companion.bytes));

  files.push_back(geometry);
  if (GeometryOnlyContent::IsSchema2(metadata)) {
    // The index stays null on this path, which is why Index() throws for such content.
    geometryOnly.emplace(metadata, verifiedProfile, geometry, profile, capabilities);
    files.push_back(profile);
    return;
  }
  index = std::make_shared<const ImageProfileASTCIndex>(DecodeASTCManifest(metadata));
  Demand(geometry.sha256 == index->GeometryHash() && profile.sha256 == index->ProfileHash(),
         "ASTC companion geometry/profile identity differs");
  // Starts with the geometry, which is already in the list of files, so that a path named by
  // several levels is added only once.
  std::set<std::string> listed{geometry.path};
  for (DeclaredFile& mip : index->ASTCFiles()) {
    const DeclaredFile& ofJob = declared(mip.path);
    // The manifest's own hash and size must agree with the job's, so that both describe the same
    // file.
    Demand(ofJob.sha256 == mip.sha256 && ofJob.bytes == mip.bytes, "ASTC mip differs from selected job");
    if (listed.insert(mip.path).second) files.push_back(std::move(mip));
  }
}

const Snapshot<ImageProfileASTCIndex>& ASTCContentBinding::Index() const {
  if (!index) throw InvalidOperationError("Geometry-only content has no ASTC texture index");
  return index;
}

}  // namespace orvessa
