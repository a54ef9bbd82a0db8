/*
 * Keeps finished reports as gzip files in a folder and uploads them one after another. Store
 * writes a file and calls Kick, which starts Send if reports are enabled, an origin is known and
 * no pass is running. The file name carries the time and the kind, which KindOf reads back for the
 * request. A file goes when the server's answer is final or the folder exceeds its limits.
 */
#include "diagnostics/reports/report_store.h"

#include "protocol/deployment.h"
#include "runtime/compression.h"
#include "runtime/format.h"
#include "runtime/text.h"
#include "runtime/wait.h"

namespace orvessa {
namespace {

constexpr std::string_view Ending = ".json.gz";
constexpr std::size_t NameDigits = 6, KindField = 3;

// True for answers that would not change if the report was sent again.
bool IsSettled(int status) { return status / 100 == 2 || status == 400 || status == 401 || status == 413; }

// Names have the form yyyyMMdd-HHmmss-fff-low_memory-id, so the kind is field 3 and becomes
// "low-memory" again. Store replaces its hyphens because they would split it into several fields.
std::string KindOf(const FilePath& file) {
  const std::string name = file.filename().string();
  const std::vector<std::string_view> fields = Split(name, '-');
  return fields.size() > KindField ? Replace(fields[KindField], "_", "-") : "report";
}

}  // namespace

std::string RandomIdentifier(std::size_t digits) {
  Bytes bytes(digits / 2);
  RandomBytes(bytes);
  return Hex(bytes);
}

void ReportStore::Store(std::string_view kind, std::string_view json) {
  Quietly([&] {
    const std::string name = Concat(FormatTime(Clock::System().Utc(), "yyyyMMdd-HHmmss-fff", Zone::Utc), '-',
                                    Replace(kind, "-", "_"), '-', RandomIdentifier(NameDigits), Ending);
    WriteFileSafely(pending / name, Pack(AsBytes(json), Packing::Gzip));
    TrimPending();
  });
  Kick();
}

std::vector<FileInfo> ReportStore::Waiting() const {
  std::vector<FileInfo> files = ListFolder(pending);
  std::erase_if(files, [](const FileInfo& file) { return !file.path.string().ends_with(Ending); });
  return files;
}

void ReportStore::TrimPending() const {
  const std::vector<FileInfo> files = Waiting();
  std::int64_t total = 0;
  for (const FileInfo& file : files) total += file.size;
  // With 32 small files, the two oldest go and 30 remain. The size is subtracted even if a
  // deletion fails, so the loop always ends.
  for (std::size_t oldest = 0; total > PendingBytes || files.size() - oldest > PendingFiles; ++oldest) {
    Quietly([&] { DeleteFile(files[oldest].path); });
    total -= files[oldest].size;
  }
}

void ReportStore::UseOrigin(const Uri& origin, std::shared_ptr<HttpTransport> network) {
  {
    const std::lock_guard lock(gate);
    if (endpoint.network || origin.Scheme() != "https") return;
    endpoint = {Uri::Parse(origin.Origin() + "/crash-reports").value(), network ? network : MakeHttpTransport()};
  }
  Kick();
}

void ReportStore::Kick() {
  std::unique_lock lock(gate);
  const Endpoint target = endpoint;
  lock.unlock();
  // The exchange must come last: it sets `sending`, which only Send clears, so a condition failing
  // after it would block all later passes.
  if (enabled && target.network && !lifetime.IsCancelled() && !sending.exchange(true)) Send(target).Detach();
}

HttpRequest ReportStore::RequestFor(const Uri& address, const FilePath& file) const {
  return {.method = "POST",
          .uri = address,
          .headers = {{"Content-Type", "application/gzip"},
                      {"X-Report-Key", Deployment::Current().reportKey},
                      {"X-Report-Kind", KindOf(file)},
                      {"X-Report-Version", version}},
          .body = std::make_shared<const Bytes>(ReadFile(file, PendingBytes))};
}

// Skips a file that cannot be read, but stops at an answer such as 503, so that this file and the
// rest wait for a later pass. `enabled` is checked before each file. The flag is cleared after the
// handler, so a network error does not leave it set.
Task<> ReportStore::Send(Endpoint target) {
  try {
    co_await ToWorker();
    for (const FileInfo& file : Waiting()) {
      if (!enabled) break;
      HttpRequest request;
      if (!Quietly([&] { request = RequestFor(target.address, file.path); })) continue;
      const HttpResponse answer = co_await target.network->Send(std::move(request), lifetime.Token());
      if (!IsSettled(answer.status)) break;
      Quietly([&] { DeleteFile(file.path); });
    }
  } catch (const std::exception&) {
    // The remaining files are sent in the next pass.
  }
  sending = false;
}

}  // namespace orvessa
