/*
 * Installs game files by downloading whole archives and unpacking the members that are needed.
 * InstallArchive leads the way: it counts what is missing, reserves disk space, completes the
 * download and extracts. An archive grows in a partial file that a later attempt can resume, and
 * gets its final name only once its hash matches. Members are likewise checked against the
 * catalog's hashes before they are published. Permits let the callers for one archive take turns,
 * and a lease protects each target file while it is written.
 */
#include "content/archives/channel_archives.h"

#include <unordered_map>

#include "content/cache/incoming_file.h"
#include "content/game_update_progress.h"
#include "content/parallel_steps.h"
#include "content/transfer/asset_headers.h"
#include "content/transfer/asset_transport_policy.h"
#include "content/trust/release_names.h"
#include "protocol/localization.h"
#include "runtime/buffers.h"
#include "runtime/disk_full_error.h"
#include "runtime/zip.h"

namespace orvessa {
namespace {

// Bits of an entry's Unix mode that are set for folders, links, devices and pipes, but never for plain files.
constexpr std::uint32_t SpecialFileBits = 0x7000u << 16;

// The mode lies in the upper 16 bits. A plain file's type 0x8000 shares no bit with 0x7000, while
// a link's 0xA000 leaves 0x2000.
FilePath PartialOf(const FilePath& local) { return WithSuffix(local, ".part"); }

// Returns the offset in the archive at which the response body begins.
std::int64_t StartOf(const HttpResponse& response, std::int64_t offset, std::int64_t size) {
  // With 1000 bytes in total and 400 present, a partial response must cover the remaining 600, and
  // the result is 400. A full response gives 0, as the server ignored the offset and sends
  // everything again. A partial response to a request from the start is an error.
  if (response.status == HttpNotFound || response.status == HttpGone) throw ArchiveUnavailableError();
  const auto range = response.headers.Find("Content-Range");
  if (response.status == HttpOk && !range) return 0;
  if (response.status != HttpPartial || offset == 0)
    throw HttpError(Concat("Archive response status ", response.status));
  Demand(range && ContentRange::Parse(*range).value().IsRestOf(offset, size), "Archive Content-Range differs");
  return offset;
}

// The member for each entry. The archive must hold exactly the catalog's members, as plain files of their sizes.
std::vector<const DeliveredFile*> MembersOf(std::span<const ZipEntry> entries, const DownloadArchive& archive) {
  Demand(entries.size() == archive.files.size(), "Archive member count differs");
  std::unordered_map<std::string_view, const DeliveredFile*> expected;
  for (const DeliveredFile& member : archive.files) expected.emplace(member.path, &member);
  std::vector<const DeliveredFile*> members;
  for (const ZipEntry& entry : entries) {
    // Taking the member out of the map makes a second entry of the same name fail. Together with
    // the equal counts, this means that no member is left over.
    const auto found = expected.extract(entry.name);
    Demand(found && std::cmp_equal(entry.size, found.mapped()->bytes) && !(entry.attributes & SpecialFileBits),
           "Unexpected archive path, type or size");
    members.push_back(found.mapped());
  }
  return members;
}

}  // namespace

// Unpacks the members of one archive. They are read one after another, but flushed to the device together.
struct ChannelArchives::Extraction {
  // Keeps a reference to the install, which must outlive this object. `zip` is declared before
  // `members`, because the members are matched against its entries.
  Extraction(const ArchiveInstall& install, const FilePath& local)
      : install(install), zip(local), members(MembersOf(zip.Entries(), install.Archive())) {
    for (int entry = 0; entry < std::ssize(members); ++entry) {
      if (install.needed->contains(members[entry]->path)) wanted.push_back(entry);
    }
  }

  int Count() const { return static_cast<int>(wanted.size()); }

  // The caller must hold a permit of `reading`.
  void Unpack(int entry, IncomingFile& file, const CancelToken& token) {
    const DeliveredFile& member = *members[entry];
    Unpacker content = zip.Open(entry);
    const PooledBuffer buffer = RentBuffer(64 * Kibibyte);
    while (const std::size_t count = content.Read(buffer)) {
      token.ThrowIfCancelled();
      // Checked before writing, so the file never grows beyond its declared size. Of a member with
      // 100000 bytes, at most 34464 may follow after the first 65536.
      Demand(std::cmp_less_equal(count, member.bytes - file.Size()), "Archive member exceeds size");
      file.Append(buffer.Span().first(count));
    }
    // Also catches a member that ended too early.
    Demand(file.Size() == member.bytes && file.HasHash(member.sha256, token), "Archive member SHA-256 differs");
  }

  void CountDone() {
    AssetTransferActivity::Touch();
    const std::lock_guard lock(reporting);
    // The callback runs under the lock, so the counts reach it in rising order. The last member is
    // marked as such for the pace.
    if (pace.Due(++done == Count()) && install.extractionProgress) install.extractionProgress(done, Count());
  }

  const ArchiveInstall& install;
  ZipReader zip;
  const std::vector<const DeliveredFile*> members;  // member for each entry
  std::vector<int> wanted;                          // indices of entries
  Semaphore reading{1};
  std::mutex reporting;  // guards the members below
  ReportPace pace;
  int done = 0;
};

// `owner` has been moved from, so `retained` must use the member, which therefore has to be
// declared first.
ChannelArchives::ChannelArchives(std::shared_ptr<AssetBlobDownloader> owner)
    : downloader(std::move(owner)), retained(downloader->CacheRoot(), downloader->Options().availableSpace) {}

// Offers the downloader a way to get single files out of archives; a null catalog withdraws it.
void ChannelArchives::UseChannelArchives(Snapshot<DownloadArchiveCatalog> catalog) {
  if (!catalog) return downloader->ServeFromArchives({});
  // This object holds the downloader, so a strong pointer in the function given to it would form a
  // cycle. The task returned for a file does hold a strong one, which keeps this object alive
  // until the work is done.
  downloader->ServeFromArchives([weak = std::weak_ptr(Shared(this)),
                                 catalog](const AssetBlobIdentity& blob) -> std::function<Task<>(CancelToken)> {
    const int index = catalog->IndexOf(blob.Path());
    auto self = weak.lock();
    if (index < 0 || !self) return nullptr;
    // Only the requested file is unpacked, although the whole archive is downloaded.
    auto needed = std::make_shared<const std::unordered_set<std::string>>(std::unordered_set{blob.Path()});
    return [=](CancelToken token) { return self->InstallArchive({catalog, index, needed}, token); };
  });
}

Task<> ChannelArchives::InstallArchive(ArchiveInstall install, CancelToken token) {
  const DownloadArchive& archive = install.Archive();
  // Callers for the same archive wait here for each other. The missing bytes are counted only
  // afterwards, so the later one notices what the earlier one has installed.
  const Permit turn = co_await archiveGates.Acquire(archive.sha256, token);
  co_await ToWorker();
  const std::int64_t extractionBytes = MissingBytes(install, token);
  if (extractionBytes == 0) co_return;

  // Held until the end, so it limits the extraction too and not just the transfer.
  const Permit slot = co_await archiveTransfers.Acquire(token);
  const FilePath local = downloader->CacheRoot() / PackArchivePath(archive.sha256);
  RetainedArchives::Use use(retained, archive.sha256);
  const std::int64_t transferBytes = BytesToTransfer(archive, local, token);
  // The archive and its unpacked files exist side by side. With 300 MB to unpack and 150 MB of the
  // archive still to come, 450 MB are reserved.
  use.Reserve(extractionBytes + transferBytes);
  // The pointer stays valid because `install` is a parameter kept in this coroutine's frame, and
  // the call is awaited.
  if (transferBytes > 0) co_await FetchArchive(&install, local, extractionBytes, token);
  const Permit extracting = co_await extraction.Acquire(token);
  co_await ExtractArchive(&install, local, token);
}

// Counts unpacked sizes, and only of needed members whose cached file does not match.
std::int64_t ChannelArchives::MissingBytes(const ArchiveInstall& install, const CancelToken& token) {
  std::int64_t missing = 0;
  for (const DeliveredFile& member : install.Archive().files) {
    if (install.needed->contains(member.path) &&
        !downloader->VerifiedFiles().Matches(downloader->CacheRoot() / member.path, member.sha256, member.bytes,
                                             token)) {
      missing += member.bytes;
    }
  }
  return missing;
}

// Returns the number of bytes still to download. Afterwards there is either the verified archive, a shorter partial
// file, or neither.
std::int64_t ChannelArchives::BytesToTransfer(const DownloadArchive& archive, const FilePath& local,
                                              const CancelToken& token) {
  CacheLinks.MakeFolder(local.parent_path());
  if (CacheLinks.CheckFile(local)) {
    if (downloader->VerifiedFiles().Matches(local, archive.sha256, archive.bytes, token)) return 0;
    DeleteFile(local);
  }
  const auto partial = CacheLinks.CheckFile(PartialOf(local));
  if (!partial) return archive.bytes;
  // Says nothing yet about the content: 400 of 1000 bytes leave 600 to fetch, and FetchArchive
  // checks the hash of the whole.
  if (partial->size < archive.bytes) return archive.bytes - partial->size;

  // A partial file of full size can remain if the process ended before publishing it. It is
  // published now if the hash matches; a wrong or longer one is deleted.
  IncomingFile file(partial->path, IncomingFile::Resumed);
  if (file.Size() != archive.bytes || !file.HasHash(archive.sha256, token)) {
    DeleteFile(partial->path);
    return archive.bytes;
  }
  file.Flush();
  file.Publish(local, archive.sha256, downloader->VerifiedFiles());
  return 0;
}

Task<> ChannelArchives::FetchArchive(const ArchiveInstall* install, FilePath local, std::int64_t extractionBytes,
                                     CancelToken token) {
  const DownloadArchive& archive = install->Archive();
  const FilePath partial = PartialOf(local);
  const std::int64_t offset = SizeOf(partial);
  AssetHttpTransport& transport = downloader->ArchiveTransport();
  const HttpResponse response = co_await transport.Send(transport.RequestFor(archive.path, offset), token);
  const std::int64_t start = StartOf(response, offset, archive.bytes), expected = archive.bytes - start;
  Demand(response.length.value_or(expected) == expected, "Archive response length differs");
  // Checked after the response, because only then is it known whether the download resumes. If the
  // server sends everything again, the full size is needed.
  if (downloader->Options().availableSpace(downloader->CacheRoot()) <
      expected + extractionBytes + RetainedArchives::SpareBytes) {
    throw DiskFullError(L::T("Недостаточно свободного места для архива и распаковки"));
  }

  IncomingFile file(partial, start == 0 ? IncomingFile::Fresh : IncomingFile::Resumed);
  // The size may have changed since it was read for the request, and the body would then be
  // appended at the wrong place.
  if (file.Size() != start) throw IoError("Partial archive changed");
  const auto report = [&] {
    if (install->transferProgress) install->transferProgress(file.Size(), archive.bytes);
  };
  ReportPace pace;
  const auto arrived = [&](std::int64_t) {
    if (pace.Due()) report();
  };
  report();
  try {
    co_await ReceiveBody(response.body, &file, archive.bytes, "Archive exceeds declared size", arrived, token);
  } catch (const DataError&) {
    DeleteFile(partial);
    throw;
  }
  if (file.Size() != archive.bytes) throw IoError("Archive transfer interrupted");
  co_await file.FlushAside();
  // Reports once more, since the pace may have skipped the last bytes.
  report();
  // The partial file must go, as resuming from wrong content could never produce the right hash.
  if (!file.HasHash(archive.sha256, token)) {
    DeleteFile(partial);
    throw ArchiveChangedError();
  }
  token.ThrowIfCancelled();
  file.Publish(local, archive.sha256, downloader->VerifiedFiles());
}

Task<> ChannelArchives::ExtractArchive(const ArchiveInstall* install, FilePath local, CancelToken token) {
  // The steps share this object through a pointer, so they must all have ended before this
  // coroutine does.
  Extraction from(*install, local);
  co_await RunParallelSteps(from.Count(), FilesUnderWay, std::bind_front(&ChannelArchives::ExtractMember, this, &from),
                            token);
  downloader->SaveVerificationIndex();
}

Task<> ChannelArchives::ExtractMember(Extraction* from, int number, CancelToken token) {
  const int entry = from->wanted[number];
  const DeliveredFile& member = *from->members[entry];
  const Permit lease = co_await downloader->BlobLeases().Acquire(member.path, token);
  const FilePath target = downloader->CacheRoot() / member.path;
  CacheLinks.MakeFolder(target.parent_path());
  // Checked again under the lease, because the file may have arrived by another way since
  // MissingBytes ran. It still counts as done, so that the progress reaches its total.
  if (CacheLinks.CheckFile(target) && downloader->VerifiedFiles().Matches(target, member.sha256, member.bytes, token)) {
    co_return from->CountDone();
  }

  // The lease guarantees exclusive use of this name. It is always the same, so that a file left by a killed process is
  // overwritten by the next one.
  const FilePath temporary = WithSuffix(target, ".unpacking");
  CacheLinks.CheckFile(temporary);
  IncomingFile file(temporary, IncomingFile::Fresh);
  // Removes the temporary file on any failure or cancellation. Disk faults are ignored here so
  // that they don't take the place of the original error.
  AtExit discard([&] { IgnoringDiskFaults([&] { DeleteFile(temporary); }); });
  {
    // The permit ends with this block, so the next member can be read while this one is being
    // flushed.
    const Permit turn = co_await from->reading.Acquire(token);
    from->Unpack(entry, file, token);
  }
  co_await file.FlushAside();
  token.ThrowIfCancelled();
  file.Publish(target, member.sha256, downloader->VerifiedFiles());
  // From here on the content belongs to the target file, and there is nothing left to clean up.
  discard.Dismiss();
  from->CountDone();
}

}  // namespace orvessa
