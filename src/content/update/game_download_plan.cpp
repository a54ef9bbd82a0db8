/*
 * Collects files of delivery sessions and brings them to disk in parallel. Add merges repeated
 * files and keeps the byte total, AddFile first looks the record up in the job's index, and Ensure
 * runs one EnsureEntry per entry, all of them reporting through one shared Run. The running flag
 * keeps Add and a second Ensure out meanwhile, so the entries stay in place while the steps refer
 * to them. Read stands apart from the plan: it ensures one file and returns its bytes.
 */
#include "content/update/game_download_plan.h"

#include <set>

#include "content/parallel_steps.h"
#include "content/transfer/asset_transport_policy.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr int ParallelFiles = 6;
constexpr const char* AlreadyRunning = "A download plan is already running";

}  // namespace

struct GameDownloadPlan::Run {
  GameProgressSink progress;
  std::mutex gate;
  std::int64_t readyBytes = 0;
  int readyFiles = 0;
};

void GameDownloadPlan::Add(std::shared_ptr<ContentDeliverySession> session, std::string job,
                           const CatalogDeliveryFile& file) {
  if (running) throw InvalidOperationError(AlreadyRunning);
  // The session's root, not the session object, is part of the key, so two sessions over one root
  // share an entry and must agree on hash and size.
  std::pair key(session->Root().string(), file.path);
  if (const auto known = places.find(key); known != places.end()) {
    const Entry& entry = entries[known->second];
    Demand(entry.hash == file.sha256 && entry.bytes == file.bytes, "Selected jobs disagree on a shared file identity");
    return;
  }
  totalBytes = AddChecked(totalBytes, file.bytes);
  // The size before the push is the index of the new entry.
  places.emplace(std::move(key), entries.size());
  entries.push_back({std::move(session), std::move(job), file.path, file.sha256, file.bytes});
}

Task<> GameDownloadPlan::AddFile(std::shared_ptr<ContentDeliverySession> session, std::string job, std::string relative,
                                 CancelToken token) {
  if (!session) throw NullArgumentError("session");
  const Snapshot<ContentJobIndex> index = co_await session->LoadJob(job, token);
  Add(std::move(session), std::move(job), index->File(relative));
}

Task<> GameDownloadPlan::Ensure(CancelToken token, GameProgressSink progress) {
  // Claimed before AtExit exists, so a refused second call does not clear the flag of the run
  // under way.
  if (running.exchange(true)) throw InvalidOperationError(AlreadyRunning);
  co_await ToWorker();
  const AtExit ended([this] {
    SaveVerifiedStamps();
    running = false;
  });
  Run run{std::move(progress)};
  co_await RunParallelSteps(FileCount(), ParallelFiles, std::bind_front(&GameDownloadPlan::EnsureEntry, this, &run),
                            token);
}

Task<Bytes> GameDownloadPlan::Read(std::shared_ptr<ContentDeliverySession> session, std::string job,
                                   CatalogDeliveryFile file, CancelToken token) {
  FilePath path = co_await session->EnsureFile(std::move(job), file.path, token);
  co_return co_await VerifiedBlobReader::Read(std::move(path), DeliveredFile::Of(file.sha256, file.bytes), token);
}

Task<> GameDownloadPlan::EnsureEntry(Run* run, int index, CancelToken token) {
  const Entry& entry = entries[index];
  co_await entry.session->EnsureFile(entry.job, entry.path, token);
  AssetTransferActivity::Touch();
  if (!run->progress) co_return;
  // The lock also covers the call of the sink, so reports arrive one at a time and with rising
  // counts.
  const std::lock_guard lock(run->gate);
  run->readyBytes += entry.bytes;
  ++run->readyFiles;
  run->progress({GameUpdateStage::Downloading,
                 Concat(L::T("Проверено ресурсов: "), run->readyFiles, L::T(" из "), FileCount()), run->readyBytes,
                 totalBytes, run->readyFiles, FileCount()});
}

void GameDownloadPlan::SaveVerifiedStamps() const {
  std::set<const ContentDeliverySession*> saved;
  for (const Entry& entry : entries) {
    // Caught per session, so that one ledger that cannot be saved does not keep the others from
    // being saved.
    try {
      if (saved.insert(entry.session.get()).second) entry.session->SaveVerificationIndex();
    } catch (const std::exception& error) {
      LogWarning("OVVerify ledger not saved · ", error.what());
    }
  }
}

}  // namespace orvessa
