/*
 * Records in text files under the cache root which release, blobs and resources are installed. The
 * lists and the receipt carry a generation id, and files with another id do not count. A commit
 * withdraws the receipt, writes the lists and writes the receipt last, so that a receipt vouches
 * for finished lists. Forget marks hashes in a ledger, which ReadInstalledBlobs subtracts from the
 * inventory. `commitGate` admits one commit at a time; `gate` guards the sets in memory and is
 * free while a commit writes its lists.
 */
#include "content/cache/game_installation_store.h"

#include <algorithm>

#include "content/cache/cache_files.h"
#include "content/split.h"
#include "runtime/action.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace orvessa {

struct GameInstallationStore::List {
  // `tag` and the generation form the first line of the file; ReadList rejects a file that starts
  // differently.
  std::string_view name, tag;
  std::int64_t maximumBytes;
  const char* linkError;

  static const List Inventory, Resources, Invalidated;
};
const GameInstallationStore::List GameInstallationStore::List::Inventory{
    "installed-files-v1.txt", "OVFILES1", 64 * Mebibyte, "Installation inventory is a link"};
const GameInstallationStore::List GameInstallationStore::List::Resources{"installed-resources-v1.txt", "OVRESOURCES1",
                                                                         64 * Mebibyte, "Resource inventory is a link"};
const GameInstallationStore::List GameInstallationStore::List::Invalidated{
    "invalidated-files-v1.txt", "OVBAD1", 32 * Mebibyte, "Invalidation ledger is a link"};

namespace {

constexpr std::string_view GenerationName = "cache-generation-v1.txt", ReceiptName = "installed-v1.txt";
// Both kinds go into the same receipt file, so committing one replaces the other.
constexpr std::string_view WholeKind = "OVINSTALL1", StartupKind = "OVSTARTUP1";
constexpr LinkRule StateLinks{"Installation cache contains links", "Installation state is a link"};
constexpr std::int64_t MaxSmallBytes = 1024;
constexpr std::size_t MaxLines = 250'000;

// Returns an empty text for a file that is missing, too large or deleted meanwhile. That equals
// neither a generation nor a receipt line, so callers need no separate case.
std::string Small(const FilePath& path) {
  const auto info = StateLinks.CheckFile(path);
  if (!info || info->size > MaxSmallBytes) return {};
  try {
    const std::string text = DecodeUtf8Lossy(ReadFile(path, MaxSmallBytes));
    return std::string(Trim(SkipMark(text)));
  } catch (const NotFoundError&) {
    return {};  // a receipt may be withdrawn at any moment
  }
}

bool IsGeneration(std::string_view text) {
  return text.size() == 32 && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

}  // namespace

GameInstallationStore::GameInstallationStore(const FilePath& cacheRoot) : root(FullPath(cacheRoot)) {
  StateLinks.MakeFolder(root);
  generation = Small(root / GenerationName);
  if (IsGeneration(generation)) return;
  // Under a new id the headers of existing lists and the old receipt stop matching, so they are
  // void even if the process ends before Invalidate.
  generation = NewId();
  Atomic(GenerationName, generation);
  Invalidate();
}

bool GameInstallationStore::IsComplete(const InstalledRelease& release) const {
  return MatchesReceipt(WholeKind, release);
}

bool GameInstallationStore::IsStartupComplete(const InstalledRelease& release) const {
  // A complete installation includes the startup part, and its receipt has replaced any startup
  // receipt.
  return MatchesReceipt(StartupKind, release) || IsComplete(release);
}

void GameInstallationStore::Invalidate() const {
  const FilePath receipt = root / ReceiptName;
  // Nothing to do without a receipt. `directoryError` can stay null because only CheckFile uses
  // this rule.
  if (LinkRule{.fileError = "Installation receipt is a link"}.CheckFile(receipt)) DeleteFile(receipt);
}

InstalledBlobs GameInstallationStore::ReadInstalledBlobs() {
  const std::lock_guard lock(gate);
  LoadInventory();
  // A copy, so that the saved inventory keeps its entries and the caller can use the result
  // without the lock.
  InstalledBlobs blobs = *savedBlobs;
  for (const std::string& hash : invalid) blobs.erase(hash);
  return blobs;
}

InstalledResources GameInstallationStore::ReadResources() const {
  InstalledResources resources;
  const auto take = [&](std::string_view line) {
    const auto fields = SplitExactly<2>(line, '\t');
    return fields && IsHash((*fields)[0]) && IsHash((*fields)[1]) &&
           resources.emplace((*fields)[0], (*fields)[1]).second;
  };
  // One malformed line or repeated key voids the whole list, including the entries already taken.
  // A missing file gives an empty result.
  if (!IsCurrentGeneration() || !ReadList(List::Resources, take)) resources.clear();
  return resources;
}

void GameInstallationStore::Forget(std::vector<std::string> hashes) {
  const std::lock_guard lock(gate);
  LoadInventory();
  std::erase_if(hashes, [this](const std::string& hash) {
    // Outside a commit, a hash that the inventory does not name needs no mark. During one, the
    // saved inventory is the old one, so every well-formed hash is kept and noted.
    if (!forgottenDuringCommit || !IsHash(hash)) return !savedBlobs->contains(hash);
    forgottenDuringCommit->insert(hash);  // the inventory that is being written may name it
    return false;
  });
  if (hashes.empty()) return;
  // The receipt goes before the ledger is written: if that write fails, the release counts as
  // incomplete instead of complete with a blob gone. This also happens when the hashes are already
  // marked.
  Invalidate();
  std::erase_if(hashes, [this](const std::string& hash) { return invalid.contains(hash); });
  if (hashes.empty()) return;
  // The file is written first: a hash that is only in memory would be skipped by the next call.
  Hashes marked = invalid;
  marked.insert(hashes.begin(), hashes.end());
  WriteInvalid(marked);
  invalid = std::move(marked);
}

void GameInstallationStore::Commit(const InstalledRelease& release, const std::vector<AssetBlobIdentity>& blobs,
                                   const InstalledResources& resources, const CancelToken& token) {
  CommitReceipt(WholeKind, release, blobs, resources, token);
}

void GameInstallationStore::CommitStartup(const InstalledRelease& release, const std::vector<AssetBlobIdentity>& blobs,
                                          const InstalledResources& resources, const CancelToken& token) {
  CommitReceipt(StartupKind, release, blobs, resources, token);
}

std::string GameInstallationStore::ReceiptLine(std::string_view kind, const InstalledRelease& release) const {
  std::string line = Concat(kind, "\t", release.identity.ToString(), "\t", release.locale, "\t", generation);
  // The extra field means that a receipt written with a file hash does not match a release given
  // without one, and the reverse.
  if (release.releaseFileHash) line += "\t" + *release.releaseFileHash;
  return line;
}

bool GameInstallationStore::MatchesReceipt(std::string_view kind, const InstalledRelease& release) const {
  if (release.releaseFileHash && !IsHash(*release.releaseFileHash)) return false;
  // The inventory only has to exist here; its header and lines are checked when it is read.
  return IsCurrentGeneration() && Small(root / ReceiptName) == ReceiptLine(kind, release) &&
         InfoOf(root / List::Inventory.name);
}

void GameInstallationStore::CommitReceipt(std::string_view kind, const InstalledRelease& release,
                                          const std::vector<AssetBlobIdentity>& blobs,
                                          const InstalledResources& resources, const CancelToken& token) {
  if (release.locale != "ru" && release.locale != "en") throw ArgumentError("Invalid installation locale");
  if (release.releaseFileHash && !IsHash(*release.releaseFileHash)) throw ArgumentError("Invalid release file hash");
  token.ThrowIfCancelled();

  // Held for the whole commit, and taken before `gate`. `gate` itself is held only at the start
  // and the end, so Forget and ReadInstalledBlobs can run during the long writes.
  const std::lock_guard turn(commitGate);
  std::unique_lock lock(gate);
  forgottenDuringCommit.emplace();
  lock.unlock();
  // Also runs on failure or cancellation. It is declared after `lock` and so runs before that
  // unlocks. Dropping the saved sets makes the next call read the files again, whatever state the
  // commit left them in.
  const AtExit ended([&] {
    if (!lock) lock.lock();
    forgottenDuringCommit.reset();
    savedBlobs.reset();
    invalid.clear();
  });

  // From here until the last step there is no receipt, so an interrupted commit leaves the release
  // incomplete.
  Invalidate();
  std::string text = HeaderOf(List::Inventory) + "\n";
  for (const AssetBlobIdentity& blob : blobs) text += Concat(blob.Hash(), "\t", blob.Bytes(), "\n");
  token.ThrowIfCancelled();
  Atomic(List::Inventory.name, text);
  text = HeaderOf(List::Resources) + "\n";
  for (const auto& [key, hash] : resources) text += Concat(key, "\t", hash, "\n");
  token.ThrowIfCancelled();
  Atomic(List::Resources.name, text);
  token.ThrowIfCancelled();

  // Held to the end, so that no Forget can slip in between the ledger and the receipt.
  lock.lock();
  // Replaces the ledger with the hashes forgotten during this commit. Older marks applied to the
  // previous inventory and end with it.
  WriteInvalid(*forgottenDuringCommit);
  const auto forgotten = [&](const AssetBlobIdentity& blob) { return forgottenDuringCommit->contains(blob.Hash()); };
  // If a committed blob was forgotten meanwhile, the lists stay but the release remains without a
  // receipt.
  if (std::ranges::none_of(blobs, forgotten)) Atomic(ReceiptName, ReceiptLine(kind, release));
}

bool GameInstallationStore::IsCurrentGeneration() const { return Small(root / GenerationName) == generation; }

std::string GameInstallationStore::HeaderOf(const List& list) const { return Concat(list.tag, "\t", generation); }

// A missing list succeeds with no lines. On false, `take` may already have received some lines, so
// callers must discard what they collected.
bool GameInstallationStore::ReadList(const List& list, const std::function<bool(std::string_view)>& take) const {
  const auto info = LinkRule{.fileError = list.linkError}.CheckFile(root / list.name);
  if (!info) return true;
  if (info->size > list.maximumBytes) return false;
  const Bytes bytes = ReadFile(info->path, list.maximumBytes);
  std::string_view text = SkipMark(AsText(bytes));
  if (TakeLine(text) != HeaderOf(list)) return false;
  for (std::size_t lines = 0; !text.empty(); ++lines) {
    // Exactly 250,000 lines after the header are accepted; one more rejects the list.
    if (lines == MaxLines || !take(TakeLine(text))) return false;
  }
  return true;
}

void GameInstallationStore::Atomic(std::string_view name, std::string_view text) const {
  // Links are checked before each write, as the folder may have changed since the constructor made
  // it.
  StateLinks.CheckTree(root);
  StateLinks.CheckFile(root / name);
  WriteFileSafely(root / name, text);
}

void GameInstallationStore::WriteInvalid(const Hashes& hashes) const {
  std::string text = HeaderOf(List::Invalidated) + "\n";
  for (const std::string& hash : hashes) text += hash + "\n";
  Atomic(List::Invalidated.name, text);
}

// The caller must hold `gate`. Reads the files once; the end of a commit resets `savedBlobs` and
// so causes a new read.
void GameInstallationStore::LoadInventory() {
  if (savedBlobs) return;
  InstalledBlobs blobs;
  const auto takeBlob = [&](std::string_view line) {
    const auto fields = SplitExactly<2>(line, '\t');
    const std::int64_t size = fields ? ParseDigits<std::int64_t>((*fields)[1]).value_or(0) : 0;
    // A malformed line or number has size 0 and fails the first test, before `fields` is
    // dereferenced. A repeated hash also rejects the list.
    return size >= 1 && size <= MaxBlobBytes && IsHash((*fields)[0]) && blobs.emplace((*fields)[0], size).second;
  };
  const auto takeInvalid = [&](std::string_view line) {
    if (IsHash(line)) invalid.emplace(line);
    return IsHash(line);
  };
  if (!IsCurrentGeneration() || !ReadList(List::Inventory, takeBlob)) blobs.clear();
  // Without a readable ledger it is unknown which blobs were withdrawn, so none count as
  // installed.
  if (!ReadList(List::Invalidated, takeInvalid)) blobs.clear();
  savedBlobs = std::move(blobs);
}

}  // namespace orvessa
