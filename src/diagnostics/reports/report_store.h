#pragma once

#include <atomic>
#include <mutex>

#include "measure/base.h"
#include "runtime/files.h"
#include "runtime/http.h"
#include "runtime/task.h"

namespace orvessa {

// Keeps the reports on the disk, compressed, until the server has accepted or refused them, so that they survive a
// crash and a network failure. Any thread.
class ReportStore final : public WorkerTasks {
 public:
  static constexpr std::size_t PendingFiles = 30;
  static constexpr std::int64_t PendingBytes = 8 << 20;

  ReportStore(FilePath pending, std::string version) : pending(std::move(pending)), version(std::move(version)) {}

  // Writes to the disk and blocks. A report that cannot be written is dropped silently.
  void Store(std::string_view kind, std::string_view json);
  // Accepts only the first origin, and only with TLS. Without `network`, the system's own is used.
  void UseOrigin(const Uri& origin, std::shared_ptr<HttpTransport> network = {});
  // Starts an upload pass, unless one is running.
  void Kick();
  bool Sending() const { return sending; }
  void Dispose() { lifetime.Cancel(); }

  std::atomic<bool> enabled = true;

 private:
  struct Endpoint {
    Uri address;
    std::shared_ptr<HttpTransport> network;
  };

  // Returns the oldest reports first.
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

// Returns this number of lower-case hexadecimal digits, which must be even.
std::string RandomIdentifier(std::size_t digits);

// For work on the reports' files: reporting its failures would only cause more reports.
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
