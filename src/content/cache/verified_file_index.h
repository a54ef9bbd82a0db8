#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/cache/cache_files.h"
#include "content/cache/delivered_file.h"
#include "runtime/task.h"

namespace orvessa {

// Ledger of the files below one root that have been hashed, so that a start need not hash gigabytes again: a
// verification stays valid while the file's length and times are unchanged. Losing the ledger only costs time. For any
// thread. All functions block, but MatchesKnown never waits for another thread.
class VerifiedFileIndex {
 public:
  static constexpr std::size_t MaxEntries = 300'000;
  static constexpr std::int64_t MaxLedgerBytes = 64 * Mebibyte;

  explicit VerifiedFileIndex(const FilePath& root);
  VerifiedFileIndex(const VerifiedFileIndex&) = delete;
  ~VerifiedFileIndex();

  // Returns whether the file has this length and hash. Hashes the file unless it is in the ledger.
  bool Matches(const FilePath& path, std::string_view hash, std::int64_t bytes, const CancelToken& token = {});
  // Returns the ledger's answer without hashing.
  bool MatchesStamp(const FilePath& path, std::string_view hash, std::int64_t bytes, const CancelToken& token = {});
  // The same, but false when the ledger is busy or not loaded yet.
  bool MatchesKnown(const FilePath& path, std::string_view hash, std::int64_t bytes, const CancelToken& token = {});
  // Calls MatchesStamp of the newest existing index that contains the path.
  static bool KnownByLedger(const FilePath& path, std::string_view hash, std::int64_t bytes,
                            const CancelToken& token = {});

  void Remember(const FilePath& path, std::string_view hash);
  void Forget(const FilePath& path);
  void Clear();
  void Save();

  // Opens for reading, and tries again for most of a second when the system refuses.
  static File OpenSharedRead(const FilePath& path, const CancelToken& token);

 private:
  struct Stamp {
    std::int64_t length = 0;
    UtcTicks written = 0;
    UtcTicks created = 0;  // last change of any kind; unlike `written`, it cannot be set back

    friend bool operator==(const Stamp&, const Stamp&) = default;
  };
  struct Entry {
    Sha256Digest hash;
    Stamp stamp;

    friend bool operator==(const Entry&, const Entry&) = default;
  };

  // Returns the entry for the file in its current state; none unless it is a plain file and `hash` is a valid hash.
  static std::optional<Entry> EntryNow(const FilePath& path, std::string_view hash);
  static void AppendLine(std::string& text, const Sha256Digest& key, const Entry& entry);
  Sha256Digest KeyOf(const FilePath& path) const;
  void Record(const Sha256Digest& key, const Entry& entry);

  // The caller must hold `gate`.
  bool Holds(const Sha256Digest& key, const Entry& entry);
  void Load();
  void Parse(std::string_view text);
  bool ParseLine(std::string_view line);
  bool TryAppend(const FileInfo& file);
  void Rewrite();

  const FilePath root, ledger;
  std::mutex gate;
  std::unordered_map<Sha256Digest, Entry, Sha256Digest::Hasher> verified;  // by hash of the path relative to the root
  std::vector<Sha256Digest> appended;
  std::size_t ledgerLines = 0;
  bool loaded = false, dirty = false, rewrite = false;
};

// For small blobs: always reads and hashes the whole file.
struct VerifiedBlobReader {
  static Task<Bytes> Read(FilePath path, DeliveredFile reference, CancelToken token);
  static Bytes ReadBlocking(const FilePath& path, const DeliveredFile& reference, const CancelToken& token);
};

}  // namespace orvessa
