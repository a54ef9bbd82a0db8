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
  Snapshot<Record> record{};  // with Ready alone

  // Asking again will not help soon.
  bool IsFinal() const { return status != MobileDisplayStatus::Loading && status != MobileDisplayStatus::Retired; }
};
using DisplayAnswer = DisplayAnswerWith<CatalogDisplayRecord>;
using LabelAnswer = DisplayAnswerWith<CatalogLabel>;

// Serves one catalog in one language to the interface, which never waits: a question is answered from the cache, or
// with Loading while a worker finds out, and the revision tells when there is more. For any thread.
class MobileDisplayDataProvider final : public WorkerTasks {
 public:
  // Without `icons` there are none.
  MobileDisplayDataProvider(std::string snapshotId, std::string locale, std::shared_ptr<CatalogContentSession> session,
                            std::shared_ptr<UIContentSession> icons, Clock& clock = Clock::System());

  DisplayAnswer Get(const MobileDisplayKey& key);
  // In its own language, for numbers from outside: what no key can name is Missing.
  DisplayAnswer Find(std::string_view kind, std::int64_t id, std::int64_t level = 0, std::int64_t sublevel = 0);
  // For lists, which may ask for any number of things: a label that was found is never forgotten.
  LabelAnswer FindLabel(std::string_view kind, std::int64_t id, std::int64_t level = 0, std::int64_t sublevel = 0);
  void RetryFailures();

  int Revision() const { return revision; }
  void NotifyChanged() { ++revision; }
  // How often the answer was Loading.
  int LoadingLookups() const { return loadingLookups; }
  std::string LastFailure() const;

  // Built once; but again when it is wanted some time after a failure that may pass.
  Task<Snapshot<MobileIconIndex>> LoadIconIndex();
  void WarmIconIndex() { LoadIconIndex().Ignore(); }
  CancelToken IconLifetime() const { return lifetime.Token(); }

  // From now on every answer is Retired. Retire also waits for the work that still runs.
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

// Process-wide: the provider that is in use, if any. It may change between two frames. For any thread.
struct MobileDisplayOverlay {
  static std::shared_ptr<MobileDisplayDataProvider> Current();
  // Gives the one before.
  static std::shared_ptr<MobileDisplayDataProvider> Activate(std::shared_ptr<MobileDisplayDataProvider> provider);
  // Those of the current provider; Missing without one.
  static DisplayAnswer Find(std::string_view kind, std::int64_t id, std::int64_t level = 0, std::int64_t sublevel = 0);
  static LabelAnswer FindLabel(std::string_view kind, std::int64_t id, std::int64_t level = 0,
                               std::int64_t sublevel = 0);
};

}  // namespace orvessa
