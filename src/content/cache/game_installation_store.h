#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/cache/delivered_file.h"
#include "content/trust/game_snapshot_identity.h"
#include "runtime/cancel.h"
#include "runtime/files.h"

namespace orvessa {

using InstalledBlobs = std::unordered_map<std::string, std::int64_t>;  // sizes by hash
using InstalledResources = std::map<std::string, std::string>;         // blob hashes by the hash of a resource's key

// The release that a receipt confirms.
struct InstalledRelease {
  GameSnapshotIdentity identity;
  std::string locale;                          // "ru" or "en"
  std::optional<std::string> releaseFileHash;  // hash of the game release's envelope
};

// Receipt and inventories of one cache root: the installed release, its blobs, and those found to be damaged since. For
// any thread; all functions block.
class GameInstallationStore {
 public:
  explicit GameInstallationStore(const FilePath& cacheRoot);

  bool IsComplete(const InstalledRelease& release) const;
  // Also true after a complete installation.
  bool IsStartupComplete(const InstalledRelease& release) const;
  // Deletes the receipt.
  void Invalidate() const;

  // Returns the inventory without damaged blobs. A damaged inventory counts as empty.
  InstalledBlobs ReadInstalledBlobs();
  InstalledResources ReadResources() const;
  // Marks installed blobs as damaged or missing, which also invalidates the receipt. Each call rewrites the whole list
  // of damaged blobs.
  void Forget(std::vector<std::string> hashes);
  void Forget(const std::string& hash) { Forget(std::vector{hash}); }

  // Writes no receipt when one of the blobs is marked as damaged meanwhile.
  void Commit(const InstalledRelease& release, const std::vector<AssetBlobIdentity>& blobs,
              const InstalledResources& resources = {}, const CancelToken& token = {});
  void CommitStartup(const InstalledRelease& release, const std::vector<AssetBlobIdentity>& blobs,
                     const InstalledResources& resources = {}, const CancelToken& token = {});

 private:
  struct List;
  using Hashes = std::set<std::string>;

  std::string ReceiptLine(std::string_view kind, const InstalledRelease& release) const;
  bool MatchesReceipt(std::string_view kind, const InstalledRelease& release) const;
  void CommitReceipt(std::string_view kind, const InstalledRelease& release,
                     const std::vector<AssetBlobIdentity>& blobs, const InstalledResources& resources,
                     const CancelToken& token);
  bool IsCurrentGeneration() const;
  std::string HeaderOf(const List& list) const;
  // Returns false when the list exists but is unusable, or when `take` rejects a line.
  bool ReadList(const List& list, const std::function<bool(std::string_view line)>& take) const;
  void Atomic(std::string_view name, std::string_view text) const;
  void WriteInvalid(const Hashes& hashes) const;
  void LoadInventory();

  const FilePath root;
  std::string generation;  // written in every file; files with another one are ignored
  std::mutex commitGate;   // one commit at a time; taken before `gate`
  std::mutex gate;
  std::optional<InstalledBlobs> savedBlobs;
  Hashes invalid;
  std::optional<Hashes> forgottenDuringCommit;  // set while a commit is running
};

}  // namespace orvessa
