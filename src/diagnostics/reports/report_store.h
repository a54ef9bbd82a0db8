#pragma once

#include <atomic>
#include <mutex>

#include "measure/base.h"
#include "runtime/files.h"
#include "runtime/http.h"
#include "runtime/task.h"

namespace orvessa {

// Reports wait on the disk, compressed, until the server has taken or refused them: so they survive a crash and a lost
// network. Any thread.
class ReportStore final : public WorkerTasks {
 public:
  static constexpr std::size_t PendingFiles = 30;
  static constexpr std::int64_t PendingBytes = 8 << 20;

  ReportStore(FilePath pending, std::string version) : pending(std::move(pending)), version(std::move(version)) {}

  // Blocks on the disk. A report that cannot be written is lost quietly.
  void Store(std::string_view kind, std::string_view json);
  // Only the first origin counts, and none without TLS. Without `network`, the system's own.
  void UseOrigin(const Uri& origin, std::shared_ptr<HttpTransport> network = {});
  // Begins an upload pass, unless one runs.
  void Kick();
  bool Sending() const { return sending; }
  void Dispose() { lifetime.Cancel(); }

  std::atomic<bool> enabled = true;

 private:
  struct Endpoint {
    Uri address;
    std::shared_ptr<HttpTransport> network;
  };

  // The oldest first.
  std::vector<FileInfo> Waiting() const;
  void TrimPending() const;
  Task<> Send(Endpoint target);
  HttpRequest RequestFor(const Uri& address, const FilePath& file) const;

  const FilePath pending;
  const std::string version;
  const CancelSource lifetime;
  std::mutex gate;
  Endpoint endpoint;
  std::atomic<bool> sending = false;
};

// So many lower-case hexadecimal digits; an even number.
std::string RandomIdentifier(std::size_t digits);

// For the files of the reports: their failures would only cause more reports.
template <class F>
bool Quietly(F&& step) noexcept {
  try {
    step();
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace orvessa
