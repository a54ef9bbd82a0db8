/*
 * Fetches the files for an entry and turns the host's progress into the loading display. Another
 * preparation can take charge during the wait, so progress and completion are checked against the
 * entry before they touch shared state.
 */
#include "client/entry/entry_files.h"

#include "client/entry/world_preparation.h"
#include "runtime/log.h"
#include "runtime/main_thread.h"

namespace orvessa {
namespace {

// Indexed by the numeric value of GameUpdateStage, so the order must match that enumeration.
constexpr const char* StageNames[] = {"CheckingRelease", "ReadingRoles", "MetadataReady", "Downloading",
                                      "Preparing",       "Activating",   "Active"};

}  // namespace

Task<> EntryFiles::EnsureEntryFiles(Vec3 destination, std::string model, CancelSource entry) {
  if (!MayReport(client, entry)) throw CancelledError(entry.Token());
  if (!world.UsesGameDelivery()) co_return;

  ui.toolkitDirty = true;
  // Runs on failure and cancellation too, but an entry that has been replaced requests no rebuild.
  const AtExit rebuild([&] { ui.toolkitDirty |= InCharge(client, entry); });
  load.ReportLoad(LoadingStage::Files, 0);
  loggedStage.reset();
  // Progress is forwarded to the main thread and may arrive late, hence the new check inside.
  const GameProgressSink sink = MainThread::Forward(Guarded([this, entry](GameUpdateProgress progress) {
    if (MayReport(client, entry)) ShowProgress(progress);
  }));
  co_await world.EnsureNetworkFiles(destination, model, entry.Token(), sink);
  entry.Token().ThrowIfCancelled();
  if (InCharge(client, entry)) load.ReportLoad(LoadingStage::Files, 1);
}

void EntryFiles::ShowProgress(const GameUpdateProgress& progress) {
  // Logs only when the stage changes, not for every progress report.
  if (std::exchange(loggedStage, progress.stage) != progress.stage)
    LogInfo("OVWorldFiles · ", StageNames[int(progress.stage)], " · ", progress.detail);
  client.message = progress.detail;
  const float fraction = LoadingProgress::DownloadFraction(progress.readyBytes, progress.totalBytes,
                                                           progress.readyFiles, progress.totalFiles);
  load.ReportLoad(LoadingStage::Files, progress.stage == GameUpdateStage::Downloading ? fraction : 0);
}

Task<> EntryFiles::PrepareLobbyEntryFiles(Vec3 destination, std::string model) {
  const CancelSource entry;
  const AtExit leave([&] { ui.toolkitDirty |= LeaveCharge(client, entry); });
  TakeCharge(client, entry);
  load.BeginLoad(LoadingPlan::Entry);
  co_await EnsureEntryFiles(destination, model, entry);
  if (InCharge(client, entry)) load.HandOff();
}

}  // namespace orvessa
