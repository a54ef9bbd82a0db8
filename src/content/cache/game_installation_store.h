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

#include "content/cache/ui_blob.h"
#include "content/trust/game_snapshot_identity.h"
#include "runtime/cancel.h"
#include "runtime/files.h"

namespace orvessa {

using InstalledBlobs = std::unordered_map<std::string, std::int64_t>;  // sizes by hash
using InstalledResources = std::map<std::string, std::string>;         // blob hashes by the hash of a resource's key

// What a receipt is for.
struct InstalledRelease {
  GameSnapshotIdentity identity;
  std::string locale;                          // "ru" or "en"
  std::optional<std::string> releaseFileHash;  // of the game release's envelope
};

// The receipt and the inventories of one cache root: which release is installed, of which blobs it consists, and which
// of them have been found bad since. For any thread; everything blocks.
class GameInstallationStore {
 public:
  explicit GameInstallationStore(const FilePath& cacheRoot);

  bool IsComplete(const InstalledRelease& release) const;
  // A whole installation counts too.
  bool IsStartupComplete(const InstalledRelease& release) const;
  // Deletes the receipt.
  void Invalidate() const;

  // The inventory without what was found bad. A damaged inventory reads as empty.
  InstalledBlobs ReadInstalledBlobs();
  InstalledResources ReadResources() const;
  // Installed blobs are bad or gone: they no longer count, and neither does the receipt. Each call writes the whole
  // list of what is bad.
  void Forget(std::vector<std::string> hashes);
  void Forget(const std::string& hash) { Forget(std::vector{hash}); }

  // No receipt is written when one of the blobs is forgotten meanwhile.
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
  // False when the list is there but unusable, or `take` refuses a line.
  bool ReadList(const List& list, const std::function<bool(std::string_view line)>& take) const;
  void Atomic(std::string_view name, std::string_view text) const;
  void WriteInvalid(const Hashes& hashes) const;
  void LoadInventory();

  const FilePath root;
  std::string generation;  // every file names it; those of another are ignored
  std::mutex commitGate;   // one commit at a time; taken before `gate`
  std::mutex gate;
  std::optional<InstalledBlobs> savedBlobs;
  Hashes invalid;
  std::optional<Hashes> forgottenDuringCommit;  // there while a commit runs
};

}  // namespace orvessa
