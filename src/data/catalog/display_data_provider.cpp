/*
 * Answers display queries at once from a bounded cache and reads what is not there in the
 * background. Get either returns a stored answer or puts the key in `pending`; Load then reads the
 * row without holding `gate`, and Store moves the key from `pending` to `values`, where a later
 * query finds it. A failure carries its RetryDelay through this circle. Retirement sets `retired`
 * and cancels `lifetime` first, and waits for the running loads afterwards. The overlay shares one
 * provider under a lock of its own.
 */
#include "data/catalog/display_data_provider.h"

#include "content/trust/sha256_digest.h"
#include "data/catalog/catalog_content_session.h"
#include "data/catalog/icon_index.h"
#include "data/catalog/ui_content_session.h"
#include "protocol/localization.h"
#include "runtime/reset.h"
#include "runtime/wait.h"

namespace orvessa {
namespace {

using enum MobileDisplayStatus;

constexpr std::size_t MaxAnswers = 512, MaxPending = 64;

std::mutex overlayGate;
std::shared_ptr<MobileDisplayDataProvider> overlay;

}  // namespace

MobileDisplayDataProvider::MobileDisplayDataProvider(std::string snapshot, std::string language,
                                                     std::shared_ptr<CatalogContentSession> catalog,
                                                     std::shared_ptr<UIContentSession> icons, Clock& clock)
    : snapshotId(std::move(snapshot)),
      locale(std::move(language)),
      session(std::move(catalog)),
      icons(std::move(icons)),
      clock(clock) {
  if (!IsHash(snapshotId) || !IsCatalogLocale(locale)) throw ArgumentError("Invalid display snapshot");
  if (!session) throw NullArgumentError("session");
}

DisplayAnswer MobileDisplayDataProvider::Get(const MobileDisplayKey& key) {
  if (key.locale != locale) throw ArgumentError("Display locale belongs to another snapshot");
  std::unique_lock lock(gate);
  if (retired) return {Retired};
  const auto stored = values.find(key);
  const bool known = stored != values.end();
  // A Ready or Missing answer stands while it is stored, a Failed one until its retry is due:
  // after a first disk error at second 100, the failure is returned until second 105.
  if (known && (stored->second.answer.status != Failed || !stored->second.retry.IsDue(clock.Now())))
    return stored->second.answer;

  ++loadingLookups;
  // One load runs per key. With 64 loads running, the query returns before the old failure is
  // erased, so its delay is not lost, and the caller has to ask again.
  if (pending.size() == MaxPending || !pending.try_emplace(key).second) return {Loading};
  RetryDelay retry;
  if (known) {
    // The delay travels with the new load, so it grows over repeated failures: 5, 10, 20, 40, then
    // 60 s. The key leaves both `values` and `ages`, which must hold the same keys.
    retry = stored->second.retry;
    values.erase(stored);
    std::erase(ages, key);
  }
  // Load ends in Store, which locks `gate` itself.
  lock.unlock();
  Load(key, retry).Detach();
  return {Loading};
}

DisplayAnswer MobileDisplayDataProvider::Find(std::string_view kind, std::int64_t id, std::int64_t level,
                                              std::int64_t sublevel) {
  // Turned away before a key is built, as its constructor throws for a negative level. This
  // includes negative character ids, which Get accepts.
  if (id < 0 || level < 0 || sublevel < 0) return {Missing};
  return Get({kind, locale, id, level, sublevel});
}

LabelAnswer MobileDisplayDataProvider::FindLabel(std::string_view kind, std::int64_t id, std::int64_t level,
                                                 std::int64_t sublevel) {
  if (id < 0 || level < 0 || sublevel < 0) return {Missing};
  const MobileDisplayKey key(kind, locale, id, level, sublevel);
  {
    // The lock ends with this block because Get takes it again.
    std::lock_guard lock(gate);
    if (const auto known = labels.find(key); known != labels.end()) return known->second;
  }
  // Store fills `labels` and `values` under one lock, so a Ready answer comes from here only if it
  // was stored between the two locks.
  const auto [status, record] = Get(key);
  return {status, record};
}

Task<> MobileDisplayDataProvider::Load(MobileDisplayKey key, RetryDelay retry) {
  // Failed stands unless the read succeeds. A std::exception is caught below, so the key still
  // reaches Store; otherwise it would stay in `pending` and Retire would wait for it.
  DisplayAnswer answer{Failed};
  try {
    std::vector<CatalogDisplayRecord> rows = co_await session->LookupDisplay(
        {std::string(key.kind), locale, key.id, key.level, key.sublevel}, lifetime.Token());
    if (rows.size() > 1) {
      LogWarning("[MobileDisplay] ambiguous definition kind=", key.kind, " id=", key.id, " level=", key.level,
                 " sublevel=", key.sublevel, " rows=", rows.size());
    }
    answer = rows.empty() ? DisplayAnswer{Missing}
                          : DisplayAnswer{Ready, std::make_shared<const CatalogDisplayRecord>(std::move(rows[0]))};
  } catch (const std::exception& error) {
    Record(error, retry);
  }
  Store(key, {std::move(answer), retry});
}

void MobileDisplayDataProvider::Store(const MobileDisplayKey& key, Stored outcome) {
  std::lock_guard lock(gate);
  // The result is set even after retirement, since Retire waits for it.
  pending.extract(key).mapped().SetResult();
  if (retired) return;
  // Evicts the answer stored longest ago, however recently it was used.
  if (values.size() == MaxAnswers) {
    values.erase(ages.front());
    ages.pop_front();
  }
  // Copies just the label part, so the descriptions can be freed with the evicted record. Failures
  // stay out, so that FindLabel goes on to Get and its retry.
  if (const auto& [status, record] = outcome.answer; status != Failed)
    labels[key] = {status, record ? std::make_shared<const CatalogLabel>(*record) : nullptr};
  values.emplace(key, std::move(outcome));
  ages.push_back(key);
  ++revision;
}

// Records a failure. Must be called inside a catch block.
void MobileDisplayDataProvider::Record(const std::exception& error, RetryDelay& retry) {
  std::lock_guard lock(gate);
  if (retired) return;
  lastFailure = error.what();
  retry.Fail(std::current_exception(), clock.Now());
}

// Also forgets failures whose retry is never due. The next query for such a key loads it with a
// fresh delay. The icon index keeps its own delay.
void MobileDisplayDataProvider::RetryFailures() {
  std::lock_guard lock(gate);
  std::erase_if(values, [](const auto& entry) { return entry.second.answer.status == Failed; });
  std::erase_if(ages, [&](const MobileDisplayKey& key) { return !values.contains(key); });
}

std::string MobileDisplayDataProvider::LastFailure() const {
  std::lock_guard lock(gate);
  return lastFailure;
}

Task<Snapshot<MobileIconIndex>> MobileDisplayDataProvider::LoadIconIndex() {
  std::unique_lock lock(gate);
  if (retired)
    return Task<Snapshot<MobileIconIndex>>::Failed(std::make_exception_ptr(CancelledError(lifetime.Token())));
  // Shares a build that is running or has succeeded. A failed one is returned too until its retry
  // is due.
  if (iconIndex && !(iconIndex.Error() && iconIndexRetry.IsDue(clock.Now()))) return iconIndex;
  const TaskSource<Snapshot<MobileIconIndex>> result;
  // Stored before the lock is released, so that concurrent callers get this task instead of
  // starting a second build.
  iconIndex = result.Task();
  iconIndex.Ignore();  // LastFailure reports the error
  lock.unlock();
  BuildIconIndex(result).Detach();
  return result.Task();
}

Task<> MobileDisplayDataProvider::BuildIconIndex(TaskSource<Snapshot<MobileIconIndex>> result) {
  try {
    Demand(icons != nullptr, L::T("Каталог иконок не подключён к версии ресурсов."));
    co_await ToWorker();
    const auto index = std::make_shared<MobileIconIndex>();
    for (int at = 0; at < icons->AtlasCount(); ++at) index->Add(co_await icons->LoadAtlas(at, lifetime.Token()));
    result.SetResult(Snapshot<MobileIconIndex>(index));
  } catch (const std::exception& error) {
    // Must come before SetError: once the task shows an error, LoadIconIndex asks this delay,
    // which counts as due before its first failure.
    Record(error, iconIndexRetry);
    result.SetError(std::current_exception());
  }
}

void MobileDisplayDataProvider::Dispose() {
  {
    std::lock_guard lock(gate);
    // Set before the cancellation, so a load that it ends finds `retired` and stores nothing.
    // `pending` is left for Retire.
    retired = true;
    values.clear();
    ages.clear();
    labels.clear();
  }
  lifetime.Cancel();
}

Task<> MobileDisplayDataProvider::Retire() {
  Dispose();
  std::vector<Task<>> loads;
  Task<Snapshot<MobileIconIndex>> build;
  {
    // Copies the tasks and waits without the lock, which Store needs to finish them. No load can
    // join later, as Get refuses after Dispose.
    std::lock_guard lock(gate);
    for (const auto& [key, load] : pending) loads.push_back(load.Task());
    build = iconIndex;
  }
  co_await WhenAll(std::move(loads));
  if (build) co_await WhenAny(std::vector{build});  // whether it succeeds or fails
}

std::shared_ptr<MobileDisplayDataProvider> MobileDisplayOverlay::Current() {
  std::lock_guard lock(overlayGate);
  return overlay;
}

std::shared_ptr<MobileDisplayDataProvider> MobileDisplayOverlay::Activate(
    std::shared_ptr<MobileDisplayDataProvider> provider) {
  // Registered once, at the first call. The reset calls Activate again, which then finds this
  // constant initialized.
  [[maybe_unused]] static const bool resets = (AddRuntimeReset([] { Activate(nullptr); }), true);
  std::lock_guard lock(overlayGate);
  // The previous provider is not retired here; that is left to the caller.
  return std::exchange(overlay, std::move(provider));
}

DisplayAnswer MobileDisplayOverlay::Find(std::string_view kind, std::int64_t id, std::int64_t level,
                                         std::int64_t sublevel) {
  // The copy keeps the provider alive if another thread replaces it meanwhile.
  const auto provider = Current();
  return provider ? provider->Find(kind, id, level, sublevel) : DisplayAnswer{Missing};
}

LabelAnswer MobileDisplayOverlay::FindLabel(std::string_view kind, std::int64_t id, std::int64_t level,
                                            std::int64_t sublevel) {
  const auto provider = Current();
  return provider ? provider->FindLabel(kind, id, level, sublevel) : LabelAnswer{Missing};
}

}  // namespace orvessa
