/*
 * Decides whether a cached file still has a known hash by comparing its current length and times
 * with a remembered entry; Matches hashes the file when that fails. Queries build the current
 * entry with EntryNow and compare it under `gate` through Holds, which loads the ledger on first
 * use. Record and Forget change only memory, and Save later updates the ledger file by appending
 * or rewriting. A process-wide registry lets KnownByLedger find the index for a path. The blob
 * reader at the end works without a ledger.
 */
#include "content/cache/verified_file_index.h"

#include <algorithm>
#include <shared_mutex>

#include "content/profile_span.h"
#include "content/split.h"
#include "runtime/buffers.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr std::string_view LedgerName = "verified-files-v1.txt", Header = "DODORAR1";
constexpr LinkRule LedgerLinks{"Cache index cannot contain directory links", "Cache index is a file link"};
constexpr std::size_t SpareLines = 1024;  // lines above twice the number of entries before the file is compacted
// Two hashes of 64 digits and three numbers of up to 19 digits, each with its tab or line break,
// make 190 bytes. A full ledger thus has at most 9 + 300,000 * 190 = 57,000,009 bytes, below the
// 67,108,864 that Load accepts.
constexpr std::size_t LongestLine = 2 * (64 + 1) + 3 * (19 + 1);
static_assert(Header.size() + 1 + VerifiedFileIndex::MaxEntries * LongestLine <= VerifiedFileIndex::MaxLedgerBytes);
constexpr double OpenRetryDelays[] = {0.025, 0.1, 0.25, 0.5};

struct Registry {
  std::shared_mutex gate;
  std::vector<VerifiedFileIndex*> indexes;  // newest first

  static Registry& Get() {
    // Never deleted, so that an index destroyed at process exit can still unregister.
    static auto* registry = new Registry;
    return *registry;
  }
};

}  // namespace

VerifiedFileIndex::VerifiedFileIndex(const FilePath& root) : root(FullPath(root)), ledger(this->root / LedgerName) {
  Registry& registry = Registry::Get();
  const std::lock_guard lock(registry.gate);
  registry.indexes.insert(registry.indexes.begin(), this);
}

VerifiedFileIndex::~VerifiedFileIndex() {
  Registry& registry = Registry::Get();
  const std::lock_guard lock(registry.gate);
  std::erase(registry.indexes, this);
}

bool VerifiedFileIndex::Matches(const FilePath& path, std::string_view hash, std::int64_t bytes,
                                const CancelToken& token) {
  token.ThrowIfCancelled();
  const std::int64_t started = LoadProfiler::Timestamp();
  const auto before = EntryNow(path, hash);
  if (!before || before->stamp.length != bytes) return false;
  const Sha256Digest key = KeyOf(path);
  // The lock ends with this `if`, so the hashing below does not hold up other threads and Record
  // can take `gate` again.
  if (const std::lock_guard lock(gate); Holds(key, *before)) {
    LoadProfiler::SpanSince("verify", "stamp", started, -1, -1);
    return true;
  }

  File file = OpenSharedRead(path, token);
  const Sha256Digest digest = HashFile(file, token);
  LoadProfiler::SpanSince("verify", "sha", started, bytes, -1, path.filename().string());
  // Taking the entry again catches a file that was changed or replaced during the hashing;
  // otherwise the answer could be true for content that is already gone.
  if (digest != before->hash || EntryNow(path, hash) != before) return false;
  Record(key, *before);
  return true;
}

bool VerifiedFileIndex::MatchesStamp(const FilePath& path, std::string_view hash, std::int64_t bytes,
                                     const CancelToken& token) {
  token.ThrowIfCancelled();
  const auto now = EntryNow(path, hash);
  if (!now || now->stamp.length != bytes) return false;
  const Sha256Digest key = KeyOf(path);
  const std::lock_guard lock(gate);
  return Holds(key, *now);
}

bool VerifiedFileIndex::MatchesKnown(const FilePath& path, std::string_view hash, std::int64_t bytes,
                                     const CancelToken& token) {
  token.ThrowIfCancelled();
  const auto now = EntryNow(path, hash);
  if (!now || now->stamp.length != bytes) return false;
  const Sha256Digest key = KeyOf(path);
  const std::unique_lock lock(gate, std::try_to_lock);
  // The order matters: `loaded` is read only with the lock held, and once it is true, Holds does
  // not read the ledger file.
  return lock && loaded && Holds(key, *now);
}

bool VerifiedFileIndex::KnownByLedger(const FilePath& path, std::string_view hash, std::int64_t bytes,
                                      const CancelToken& token) {
  if (path.empty()) return false;
  const FilePath full = FullPath(path);
  Registry& registry = Registry::Get();
  // Held during MatchesStamp, because the destructor needs this gate exclusively and so cannot
  // finish while its index is in use.
  const std::shared_lock lock(registry.gate);
  const auto owner = std::ranges::find_if(registry.indexes, [&](auto* index) { return IsBelow(full, index->root); });
  return owner != registry.indexes.end() && (*owner)->MatchesStamp(full, hash, bytes, token);
}

void VerifiedFileIndex::Remember(const FilePath& path, std::string_view hash) {
  const Sha256Digest key = KeyOf(path);
  // Takes the caller's word for the hash and reads only the file's stamp. A missing file or
  // malformed hash records nothing and leaves an older entry in place.
  if (const auto now = EntryNow(path, hash)) Record(key, *now);
}

void VerifiedFileIndex::Forget(const FilePath& path) {
  const Sha256Digest key = KeyOf(path);
  const std::lock_guard lock(gate);
  Load();
  // Appending cannot remove a line, so an erased entry requires a rewrite.
  if (verified.erase(key)) rewrite = dirty = true;
}

void VerifiedFileIndex::Clear() {
  const std::lock_guard lock(gate);
  verified.clear();
  appended.clear();
  // Setting `loaded` keeps later calls from reading the old ledger back in.
  loaded = rewrite = dirty = true;
}

void VerifiedFileIndex::Save() {
  const std::lock_guard lock(gate);
  if (!dirty) return;
  ProfileSpan span("verify", "ledger.save");
  span.count = static_cast<int>(verified.size());
  LedgerLinks.CheckTree(root);
  const auto file = LedgerLinks.CheckFile(ledger);
  if (rewrite || !file || !TryAppend(*file)) Rewrite();
  // Reached only after a successful write; after an exception, the flags and `appended` remain for
  // the next Save.
  appended.clear();
  dirty = rewrite = false;
}

File VerifiedFileIndex::OpenSharedRead(const FilePath& path, const CancelToken& token) {
  for (std::size_t retries = 0;; ++retries) {
    token.ThrowIfCancelled();
    try {
      return File(path, File::Mode::Read);
    } catch (const Error& error) {
      // Four delays allow five attempts, with 0.025 + 0.1 + 0.25 + 0.5 = 0.875 seconds of waiting.
      if (retries == std::size(OpenRetryDelays) || !IsTransientFileFailure(error)) throw;
    }
    Delay(OpenRetryDelays[retries], token).Wait();
  }
}

std::optional<VerifiedFileIndex::Entry> VerifiedFileIndex::EntryNow(const FilePath& path, std::string_view hash) {
  const auto info = InfoOf(path);
  const auto digest = Sha256Digest::TryParse(hash);
  if (!info || info->link || info->folder || !digest) return std::nullopt;
  return Entry{*digest, {info->size, info->written, info->changed}};
}

Sha256Digest VerifiedFileIndex::KeyOf(const FilePath& path) const {
  const FilePath full = FullPath(path);
  Demand(IsBelow(full, root), "Verification path leaves cache");
  return FastSha256::Hash(AsBytes(std::string_view(full.native()).substr(root.native().size())));
}

void VerifiedFileIndex::Record(const Sha256Digest& key, const Entry& entry) {
  const std::lock_guard lock(gate);
  Load();
  verified[key] = entry;
  // Only the key is queued. TryAppend looks up its entry, so a key recorded twice yields two lines
  // with the latest stamp.
  appended.push_back(key);
  dirty = true;
}

bool VerifiedFileIndex::Holds(const Sha256Digest& key, const Entry& entry) {
  Load();
  const auto found = verified.find(key);
  return found != verified.end() && found->second == entry;
}

void VerifiedFileIndex::Load() {
  if (std::exchange(loaded, true)) return;
  ProfileSpan span("verify", "ledger.load");
  // Stays true unless Parse accepts the whole file, so that the next Save with changes replaces a
  // missing or damaged ledger.
  rewrite = true;
  try {
    const auto file = InfoOf(ledger);
    if (file && !file->link) Parse(AsText(ReadFile(ledger, MaxLedgerBytes)));
  } catch (const Error& error) {
    if (!IsFileFailure(error) && !IsDamage(error)) throw;
  }
  span.count = static_cast<int>(verified.size());
}

void VerifiedFileIndex::Parse(std::string_view text) {
  // An append may have been cut off anywhere, also within its last number.
  const bool torn = !text.ends_with('\n');
  // Drops an incomplete last line. Without any line break, npos + 1 wraps to 0 and the text
  // becomes empty, which fails the header test.
  text = text.substr(0, text.rfind('\n') + 1);
  if (TakeLine(text) != Header) return;
  verified.reserve(text.size() / LongestLine);
  while (!text.empty()) {
    const std::string_view line = TakeLine(text);
    if (ParseLine(line)) continue;
    // A bad line normally discredits all entries. They are kept only if it is the last line, ends
    // with a line break and does not have five fields.
    if (!text.empty() || torn || SplitExactly<5>(line, '\t')) verified.clear();
    return;
  }
  // After an incomplete line, an append would continue that line, so the file must be rewritten
  // first.
  rewrite = torn;
}

bool VerifiedFileIndex::ParseLine(std::string_view line) {
  const auto fields = SplitExactly<5>(line, '\t');
  if (!fields || verified.size() >= MaxEntries) return false;
  const auto key = Sha256Digest::TryParse((*fields)[0]), hash = Sha256Digest::TryParse((*fields)[1]);
  const auto number = [&](int field) { return ParseDigits<std::int64_t>((*fields)[field]); };
  const auto length = number(2), written = number(3), created = number(4);
  if (!key || !hash || !length || !written || !created) return false;
  // A later line replaces an earlier one for the same key, which lets TryAppend update an entry
  // without touching its old line. `ledgerLines` counts both.
  verified[*key] = {*hash, {*length, *written, *created}};
  ++ledgerLines;
  return true;
}

void VerifiedFileIndex::AppendLine(std::string& text, const Sha256Digest& key, const Entry& entry) {
  const Stamp& stamp = entry.stamp;
  text += Concat(key.Hex(), "\t", entry.hash.Hex(), "\t", stamp.length, "\t", stamp.written, "\t", stamp.created, "\n");
}

// Appends new entries to the ledger file, unless the result would be rejected by Load.
bool VerifiedFileIndex::TryAppend(const FileInfo& file) {
  // ParseLine rejects any further line once the map is full, even for a known key, so a full map
  // is never appended to. With 100 entries, the file may grow to 2 * 100 + 1024 = 1224 lines
  // before it is compacted.
  if (verified.size() >= MaxEntries || ledgerLines + appended.size() > 2 * verified.size() + SpareLines) return false;
  std::string text;
  // Each queued key still has an entry here: Forget sets `rewrite`, which makes Save skip this
  // function, and Clear empties the queue.
  for (const Sha256Digest& key : appended) AppendLine(text, key, verified.at(key));
  if (file.size + std::ssize(text) > MaxLedgerBytes) return false;

  rewrite = true;  // if the write fails, the file ends with an incomplete line
  File out(ledger, File::Mode::Write);
  out.Seek(out.Size());
  out.Write(AsBytes(text));
  ledgerLines += appended.size();
  return true;
}

void VerifiedFileIndex::Rewrite() {
  std::string text = Concat(Header, "\n");
  std::size_t lines = 0;
  // Entries beyond the limit are left out in the map's arbitrary order; they stay in memory, but a
  // later start has to verify those files again.
  for (auto entry = verified.begin(); entry != verified.end() && lines < MaxEntries; ++entry, ++lines) {
    AppendLine(text, entry->first, entry->second);
  }
  WriteFileSafely(ledger, text);
  ledgerLines = lines;
}

Task<Bytes> VerifiedBlobReader::Read(FilePath path, DeliveredFile reference, CancelToken token) {
  ValidateBlob(reference);
  // The lambda copies its arguments, since it may run after this function has returned.
  return RunOnWorker([=] { return ReadBlocking(path, reference, token); }, token);
}

Bytes VerifiedBlobReader::ReadBlocking(const FilePath& path, const DeliveredFile& reference, const CancelToken& token) {
  constexpr const char* changed = "Cached asset size changed";
  constexpr std::size_t pieceBytes = 256 * Kibibyte, sliceBytes = Kibibyte;
  ValidateBlob(reference);
  const ProfileSpan span("read", reference.sha256, reference.bytes);
  File file(path, File::Mode::Read);
  // Checked before memory is reserved for the content.
  Demand(file.Size() == reference.bytes, changed);

  // Reads each piece into a buffer that stays in the processor's cache, then copies and hashes it in small slices, so
  // that the slow writes to fresh memory complete while the processor computes the hash.
  const auto size = static_cast<std::size_t>(reference.bytes);
  const PooledBuffer buffer = RentBuffer(std::min(pieceBytes, size));
  Bytes bytes;
  bytes.reserve(size);
  FastSha256 hash;
  while (bytes.size() < size) {
    token.ThrowIfCancelled();
    // The last piece may be shorter: with a 256 KiB buffer, 600 KiB are read as 256, 256 and 88
    // KiB.
    const std::span<Byte> piece = buffer.Span().first(std::min(buffer.size(), size - bytes.size()));
    if (file.Read(piece) < piece.size()) throw EndOfStreamError("Cached asset truncated");
    for (std::size_t at = 0; at < piece.size(); at += sliceBytes) {
      const ByteSpan slice = piece.subspan(at, std::min(sliceBytes, piece.size() - at));
      bytes.insert(bytes.end(), slice.begin(), slice.end());
      hash.Append(slice);
    }
  }
  Demand(hash.Finish().Matches(reference.sha256), BlobHashDiffers);
  token.ThrowIfCancelled();
  return bytes;
}

}  // namespace orvessa
