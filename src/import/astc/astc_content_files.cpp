/*
 * Turns a job and a geometry path into a verified local set of files. Bind fetches the small
 * describing documents first and builds the binding from them. Prepare then hands the binding's
 * file list to EnsureAll, which transfers several files at once. ASTCProfileDelivery follows the
 * same course for a job with fixed file names, with a manifest in place of the companion. Expected
 * sizes and hashes come from the job index, so a document is checked against the job's declaration
 * before it is decoded.
 */
#include "import/astc/astc_content_files.h"

#include "content/local/local_asset_reader.h"
#include "content/parallel_steps.h"
#include "content/trust/sha256_digest.h"
#include "runtime/file.h"

namespace orvessa {
namespace {

using Session = ASTCContentFiles::Session;

DeclaredFile IdentityOf(const CatalogDeliveryFile& file) { return {file.path, file.sha256, file.bytes}; }

// The declared size is checked before the transfer, so an empty or oversized document costs no
// download. `unbounded` is the message for that failure.
Task<Bytes> FetchDocument(Session session, std::string jobID, DeclaredFile file, const char* unbounded,
                          CancelToken token, FileProgressSink progress) {
  Demand(file.bytes >= 1 && file.bytes <= ASTCContentBinding::LargestMetadata, unbounded);
  co_await session->EnsureFile(std::move(jobID), file.path, token, std::move(progress));
  co_return co_await LocalAssetReader::ReadVerified(session->Root().string(), std::move(file), token);
}

}  // namespace

Task<Snapshot<ASTCContentBinding>> ASTCContentFiles::Bind(Session session, std::string jobID, std::string geometryPath,
                                                          CancelToken token, FileProgressSink progress) {
  if (!session || (session->Role() != "models" && session->Role() != "world"))
    throw ArgumentError("Authenticated models/world session required");
  token.ThrowIfCancelled();
  co_await ToWorker();
  const Snapshot<ContentJobIndex> job = co_await session->LoadJob(jobID, token);
  const Bytes metadata =
      co_await FetchDocument(session, jobID, IdentityOf(job->File(Concat(geometryPath, ASTCCompanionSuffix))),
                             "Bounded ASTC metadata required", token, progress);
  Bytes profile;
  // Schema 2 marks geometry-only content. The session must allow it before the profile is
  // transferred. For other content the profile stays empty and is passed to the binding like that.
  if (GeometryOnlyContent::IsSchema2(metadata)) {
    Demand(session->GeometryOnlyEnabled(), "Geometry-only requires signed ABI3 before dependency transfers");
    profile = co_await FetchDocument(session, jobID, IdentityOf(job->File(Concat(geometryPath, SourceProfileSuffix))),
                                     "Bounded explicit geometry profile required", token, progress);
  }
  co_return std::make_shared<const ASTCContentBinding>(metadata, profile, *job, geometryPath, session->Capabilities());
}

Task<PreparedASTCContent> ASTCContentFiles::Prepare(Session session, std::string jobID, std::string geometryPath,
                                                    CancelToken token, FileProgressSink progress) {
  co_await ToWorker();
  Snapshot<ASTCContentBinding> binding = co_await Bind(session, jobID, std::move(geometryPath), token, progress);
  // The companion is not in Files(), but Bind has already made it local.
  co_await EnsureAll(session, std::move(jobID), binding->Files(), token, std::move(progress));
  token.ThrowIfCancelled();
  co_return PreparedASTCContent{session->Root().string(), std::move(binding)};
}

// The parameters are taken by value because the steps refer to them until the last transfer has
// ended.
Task<> ASTCContentFiles::EnsureAll(Session session, std::string jobID, std::vector<DeclaredFile> files,
                                   CancelToken token, FileProgressSink progress) {
  // Drops the path that EnsureFile yields, since a step returns nothing.
  const auto ensure = [](Task<FilePath> file) -> Task<> { co_await file; };
  const auto step = [&](int index, CancelToken stop) {
    // The transfer watches the token that the runner gives to this step, not the caller's token
    // directly.
    return ensure(session->EnsureFile(jobID, files[index].path, std::move(stop), progress));
  };
  co_await RunParallelSteps(static_cast<int>(files.size()), TransfersAtOnce, step, token);
}

Task<PreparedASTCProfile> ASTCProfileDelivery::Prepare(Session session, std::string id, CancelToken token,
                                                       FileProgressSink progress) {
  if (!session || session->Role() != "world") throw ArgumentError("Authenticated world session is required");
  co_await ToWorker();
  const Snapshot<ContentJobIndex> job = co_await session->LoadJob(id, token);
  const DeclaredFile manifest = IdentityOf(job->File("astc-manifest.json"));
  const CatalogDeliveryFile &geometry = job->File(GeometryFile), &profile = job->File("profile.json");
  // The manifest's size also sets the buffer that Read allocates. Of the profile only the declared
  // hash is used below; the file itself is not transferred here.
  Demand(std::max(manifest.bytes, profile.bytes) <= ASTCContentBinding::LargestMetadata,
         "ASTC dependency metadata exceeds limit");

  const FilePath path = co_await session->EnsureFile(id, manifest.path, token, progress);
  auto index = std::make_shared<const ImageProfileASTCIndex>(DecodeASTCManifest(Read(path, manifest, token)));
  // The manifest names the geometry and the profile it belongs to. Both hashes must equal those of
  // the job, or the textures could belong to another model.
  Demand(geometry.sha256 == index->GeometryHash() && profile.sha256 == index->ProfileHash(),
         "Signed ASTC geometry/profile binding differs");
  std::vector<DeclaredFile> files{IdentityOf(geometry)};
  for (DeclaredFile& mip : index->ASTCFiles()) {
    const CatalogDeliveryFile& ofJob = job->File(mip.path);
    // The manifest alone cannot introduce a file: the job must declare each level with the same
    // hash and size.
    Demand(ofJob.sha256 == mip.sha256 && ofJob.bytes == mip.bytes, "Signed ASTC mip dependency differs");
    files.push_back(std::move(mip));
  }
  co_await ASTCContentFiles::EnsureAll(session, std::move(id), std::move(files), token, std::move(progress));
  token.ThrowIfCancelled();
  co_return PreparedASTCProfile{session->Root().string(), std::move(index)};
}

// Compares the size before allocating, then demands a full read, and hashes last. A file that
// changed after its transfer therefore fails here instead of reaching the decoder.
Bytes ASTCProfileDelivery::Read(const FilePath& path, const DeclaredFile& file, const CancelToken& token) {
  token.ThrowIfCancelled();
  File source(path, File::Mode::Read);
  Demand(source.Size() == file.bytes, "ASTC metadata size changed");
  Bytes bytes(file.bytes);
  if (source.Read(bytes) != bytes.size()) throw EndOfStreamError("ASTC metadata truncated");
  Demand(FastSha256::Hash(bytes).Matches(file.sha256), "ASTC metadata hash changed");
  return bytes;
}

}  // namespace orvessa
