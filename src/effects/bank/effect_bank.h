#pragma once

#include <mutex>

#include "effects/bank/effect_bank_manifest.h"
#include "effects/bank/effect_files.h"
#include "runtime/files.h"

namespace orvessa {

class SideRelease;
struct SideReleaseOptions;

// The delivered files of the effects: a signed release of packs. A pack is unpacked to the disk when a file in it is
// first needed. For any thread; the work is done on workers.
class EffectBank final : public WorkerTasks {
 public:
  static constexpr int MaximumFiles = 200'000, MaximumPacks = 4096;
  static constexpr std::int64_t MaximumPackBytes = 64 * Mebibyte, MaximumFileBytes = 32 * Mebibyte;
  static constexpr double RetryAfter = 10;

  struct Entry {
    int pack;
    std::int64_t offset, length;
  };
  using Index = std::unordered_map<std::string, Entry>;

  // Fails when the origin provides no release and none is stored on the device. The clock must outlive the bank.
  static Task<std::shared_ptr<EffectBank>> Open(SideReleaseOptions options, Clock* clock, CancelToken token);
  // The next three functions throw DataError for invalid data.
  static void Validate(const EffectBankManifest& manifest);
  static Index ParseIndex(ByteSpan index, const EffectBankManifest& manifest);
  static Bytes Unpack(ByteSpan blob, const EffectBankPack& pack);

  EffectBank(std::shared_ptr<SideRelease> release, EffectBankManifest manifest, Index files, const FilePath& cacheRoot,
             Clock& clock);
  // Cancels background work.
  void Dispose() { lifetime.Cancel(); }

  EffectFiles::Reading Read(std::string name);
  // One pack after the other. It never fails.
  Task<> PrefetchAll(double delay);

  int FileCount() const { return int(files.size()); }
  int PackCount() const { return int(manifest.packs.size()); }
  int ReadyPacks() const;
  const std::string& Source() const;

 private:
  struct Slot {
    Task<FilePath> unpacked;
    std::optional<double> failedAt;  // when the failure was first noticed
  };

  Task<FilePath> Pack(int index);
  Task<> UnpackToDisk(int index, TaskSource<FilePath> done);

  const std::shared_ptr<SideRelease> release;
  const EffectBankManifest manifest;
  const Index files;
  const FilePath unpackRoot;
  Clock& clock;
  CancelSource lifetime;
  mutable std::mutex gate;
  std::vector<Slot> slots;
};

}  // namespace orvessa
