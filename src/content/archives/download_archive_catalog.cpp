/*
 * Checks a list of archives and builds the lookup from blob path to archive index. A separately
 * signed manifest first passes through ArchivesOf, which ties it to one game release, and then
 * goes through the same checks as a list from the release itself. A catalog that was constructed
 * has therefore passed all of them.
 */
#include "content/archives/download_archive_catalog.h"

#include <unordered_set>
#include <utility>

#include "content/trust/release_names.h"

namespace orvessa {
namespace {

constexpr const char* OtherRelease = "Archive index belongs to another game release";

std::vector<DownloadArchive> ArchivesOf(DownloadArchiveManifest source, const GameSnapshotIdentity& identity) {
  // cmp_equal compares by value even when the signedness differs, so a negative sequence cannot
  // match a large unsigned one.
  Demand(source.schemaVersion == 1 && std::cmp_equal(source.gameSequence, identity.Sequence()) &&
             source.gameManifestSha256 == identity.ManifestSHA256(),
         OtherRelease);
  return std::move(source.archives);
}

}  // namespace

DownloadArchiveCatalog::DownloadArchiveCatalog(std::vector<DownloadArchive> given) : archives(std::move(given)) {
  Demand(!archives.empty() && archives.size() <= MaxChannelArchives, OtherRelease);
  // The views point into strings owned by `archives`, which does not change during the loop.
  std::unordered_set<std::string_view> paths;
  for (int index = 0; const DownloadArchive& archive : archives) {
    Demand(IsHash(archive.sha256) &&
               (archive.path == PackArchivePath(archive.sha256) || IsStableArchivePath(archive.path)) &&
               paths.insert(archive.path).second && archive.bytes >= 1 && archive.bytes <= MaximumArchiveBytes &&
               archive.unpackedBytes >= 1 && archive.unpackedBytes <= MaximumUnpackedBytes && !archive.files.empty() &&
               archive.files.size() <= MaximumArchiveFiles,
           "Invalid download archive");
    // Cannot overflow: at most 32,768 members of at most 32 MiB each add up to 1 TiB.
    std::int64_t unpacked = 0;
    for (const DeliveredFile& member : archive.files) {
      ValidateBlob(member);
      // The limit and the uniqueness span all archives, so IndexOf has a single answer for each
      // path.
      Demand(members.size() < MaximumFiles && members.emplace(member.path, index).second, "Repeated archive member");
      unpacked += member.bytes;
    }
    Demand(unpacked == archive.unpackedBytes, "Archive unpacked size differs");
    ++index;
  }
}

DownloadArchiveCatalog::DownloadArchiveCatalog(DownloadArchiveManifest source, const GameSnapshotIdentity& identity)
    : DownloadArchiveCatalog(ArchivesOf(std::move(source), identity)) {}

int DownloadArchiveCatalog::IndexOf(const std::string& blobPath) const {
  const auto found = members.find(blobPath);
  return found == members.end() ? -1 : found->second;
}

std::string DownloadArchiveCatalog::IndexPath(const GameSnapshotIdentity& identity) {
  return "downloads/" + identity.ToString() + "/" + ReleaseFileName(ArchiveIndexKind);
}

}  // namespace orvessa
