#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

#include "data/catalog/display_record.h"
#include "data/catalog/retry_delay.h"
#include "runtime/collections.h"
#include "runtime/task.h"

namespace orvessa {

class CatalogContentSession;
class MobileIconIndex;
class UIContentSession;

template <class Record>
struct DisplayAnswerWith {
  MobileDisplayStatus status = MobileDisplayStatus::Missing;
  Snapshot<Record> record{};  // set only with Ready

  // True when asking again soon will not change the answer.
  bool IsFinal() const { return status != MobileDisplayStatus::Loading && status != MobileDisplayStatus::Retired; }
};
using DisplayAnswer = DisplayAnswerWith<CatalogDisplayRecord>;
using LabelAnswer = DisplayAnswerWith<CatalogLabel>;

// Serves one catalog in one language to the interface, without blocking: a query is answered from the cache, or with
// Loading while a worker reads the data. The revision changes when there are new answers. Can be used from any thread.
class MobileDisplayDataProvider final : public WorkerTasks {
 public:
  // `icons` may be null; then there are no icons.
  MobileDisplayDataProvider(std::string snapshotId, std::string locale, std::shared_ptr<CatalogContentSession> session,
                            std::shared_ptr<UIContentSession> icons, Clock& clock = Clock::System());

  DisplayAnswer Get(const MobileDisplayKey& key);
  // Searches in the provider's language. Accepts numbers from outside: an invalid one is Missing.
  DisplayAnswer Find(std::string_view kind, std::int64_t id, std::int64_t level = 0, std::int64_t sublevel = 0);
  // For lists, which may ask for any number of entries: a label that was found is kept permanently.
  LabelAnswer FindLabel(std::string_view kind, std::int64_t id, std::int64_t level = 0, std::int64_t sublevel = 0);
  void RetryFailures();

  int Revision() const { return revision; }
  void NotifyChanged() { ++revision; }
  // Number of queries that were answered with Loading.
  int LoadingLookups() const { return loadingLookups; }
  std::string LastFailure() const;

  // Builds the index once. After a temporary failure, a later call tries again.
  Task<Snapshot<MobileIconIndex>> LoadIconIndex();
  void WarmIconIndex() { LoadIconIndex().Ignore(); }
  CancelToken IconLifetime() const { return lifetime.Token(); }

  // After either of these, every answer is Retired. Retire also waits for running work.
  void Dispose();
  Task<> Retire();

  const std::string& SnapshotId() const { return snapshotId; }
  const std::string& Locale() const { return locale; }
  const std::shared_ptr<UIContentSession>& Icons() const { return icons; }
  double Now() const { return clock.Now(); }

 private:
  struct Stored {
    DisplayAnswer answer;
    RetryDelay retry;
  };

  Task<> Load(MobileDisplayKey key, RetryDelay retry);
  void Store(const MobileDisplayKey& key, Stored outcome);
  Task<> BuildIconIndex(TaskSource<Snapshot<MobileIconIndex>> result);
  void Record(const std::exception& error, RetryDelay& retry);

  const std::string snapshotId, locale;
  const std::shared_ptr<CatalogContentSession> session;
  const std::shared_ptr<UIContentSession> icons;
  Clock& clock;
  const CancelSource lifetime;
  std::atomic<int> revision = 0, loadingLookups = 0;

  mutable std::mutex gate;
  std::unordered_map<MobileDisplayKey, Stored, MobileDisplayKey::Hash> values;
  std::deque<MobileDisplayKey> ages;  // the keys of `values`, oldest first
  std::unordered_map<MobileDisplayKey, LabelAnswer, MobileDisplayKey::Hash> labels;
  std::unordered_map<MobileDisplayKey, TaskSource<>, MobileDisplayKey::Hash> pending;
  Task<Snapshot<MobileIconIndex>> iconIndex;
  RetryDelay iconIndexRetry;
  std::string lastFailure;
  bool retired = false;
};

// Process-wide access to the current provider, if any. It may change between two frames. Can be used from any thread.
struct MobileDisplayOverlay {
  static std::shared_ptr<MobileDisplayDataProvider> Current();
  // Replaces the provider, and returns the previous one.
  static std::shared_ptr<MobileDisplayDataProvider> Activate(std::shared_ptr<MobileDisplayDataProvider> provider);
  // Both ask the current provider. Without one, the answer is Missing.
  static DisplayAnswer Find(std::string_view kind, std::int64_t id, std::int64_t level = 0, std::int64_t sublevel = 0);
  static LabelAnswer FindLabel(std::string_view kind, std::int64_t id, std::int64_t level = 0,
                               std::int64_t sublevel = 0);
};

}  // namespace orvessa
