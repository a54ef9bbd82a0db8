/*
 * Checks a running preparation once a second and cancels it through its own CancelSource, so the
 * failure surfaces at the preparation's next wait or check. Progress means a changed load share, a
 * changed message or a recent file transfer. EntryFailure later uses the result of Fired to tell a
 * stop by the watch from an ordinary cancellation.
 */
#include "client/entry/world_entry_watch.h"

#include "client/entry/world_preparation.h"
#include "content/transfer/asset_transport_policy.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr double TickSeconds = 1, SuspendedAfterSeconds = 5, RecentTransferSeconds = 1.5;

}  // namespace

WorldEntryWatch::WorldEntryWatch(const ClientState& client, CancelSource entry) : client(client) {
  RunWorldEntryWatch(entry).Detach();
}

Task<> WorldEntryWatch::RunWorldEntryWatch(CancelSource entry) {
  double started = client.clock.Now(), seen = started, last = started;
  float progress = client.worldLoadProgress;
  std::string phase = client.message;
  while (true) {
    // The empty token keeps the cancellation of the entry from ending this wait; the loop notices
    // on its own when the entry is no longer in charge.
    co_await Delay(TickSeconds, {}, client.clock);
    if (!InCharge(client, entry)) co_return;

    const double now = client.clock.Now();
    // A long gap between ticks means suspension. After a gap of 41 s both start times move on by
    // 40 s, so it counts as a single tick.
    if (const double gap = now - std::exchange(last, now); gap > SuspendedAfterSeconds) {
      started += gap - TickSeconds;
      seen += gap - TickSeconds;
    }
    if (client.worldLoadProgress != progress || client.message != phase ||
        AssetTransferActivity::SecondsSinceLast() < RecentTransferSeconds) {
      progress = client.worldLoadProgress;
      phase = client.message;
      seen = now;
    }
    const bool stalled = now - seen >= WorldEntryStallSeconds;
    if (!stalled && now - started < WorldEntryLimitSeconds) continue;

    fired = true;
    LogWarning("OVWorldEntry watchdog · ", stalled ? "stalled" : "limit", " after ", TruncateTo<int>(now - started),
               " s · ", client.message);
    entry.Cancel();
    co_return;
  }
}

// The most specific cause wins: the session's own failure, then a closed connection, then the
// error's text. Only a cancellation gets that far without a useful text, and there the watch
// decides.
std::string EntryFailure(const GameSession* owner, const std::exception& error, bool importDeadline) {
  if (owner && owner->Stage() == SessionStage::Failed && !owner->LastFailure().empty()) return owner->LastFailure();
  if (owner && owner->Stage() == SessionStage::Disconnected) return L::T("Соединение с сервером закрыто");
  if (!dynamic_cast<const CancelledError*>(&error)) return error.what();
  if (!importDeadline) return L::T("Загрузка файлов отменена");
  return L::F("Загрузка мира остановилась: нет прогресса {0} секунд. Можно повторить попытку.",
              WorldEntryWatch::WorldEntryStallSeconds);
}

}  // namespace orvessa
