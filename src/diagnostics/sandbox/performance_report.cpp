/*
 * Turns a recording of the game into an HTML page on disk and keeps a list of the pages already
 * there. Start creates a profile and attaches it to the recorder as the sink of its frames. Stop
 * detaches it and passes its data to Write, which builds and saves the page on a worker; Update
 * calls Stop when the recorder has ended by itself. A set `profile` means that a recording runs,
 * and `writing` that a page is being saved, and Start does nothing while either holds.
 */
#include "diagnostics/sandbox/performance_report.h"

#include <algorithm>

#include "diagnostics/sandbox/profile_page.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr std::string_view Prefix = "report-", Ending = ".html", TimePattern = "yyyyMMdd-HHmmss";

// Accepts only names long enough for Describe, which cuts the stem at a fixed position. The
// shortest accepted name has 28 characters; its stem of 23 leaves an empty label, and a shorter
// stem would make substr throw.
bool IsReport(const FileInfo& file) {
  const std::string name = file.path.filename().string();
  return !file.folder && name.starts_with(Prefix) && name.ends_with(Ending) &&
         name.size() > Prefix.size() + TimePattern.size() + Ending.size();
}

// Returns a text like "26.12.2026 23:50 · game-80_145 · 214 КБ".
std::string Describe(const FileInfo& file) {
  const std::string stem = file.path.stem().string();
  const std::string label = stem.substr(Prefix.size() + TimePattern.size() + 1);
  return L::F("{0} · {1} · {2:N0} КБ", FormatTime(file.written, "dd.MM.yyyy HH:mm"), label, (file.size + 1023) / 1024);
}

// Replaces characters of a scenario's label that are not allowed in a file name.
std::string FileLabel(std::string_view label) {
  std::string safe(label);
  // The cast is needed because isalnum must not get a negative char, which bytes of Cyrillic text
  // can be.
  for (char& sign : safe)
    if (!std::isalnum(static_cast<unsigned char>(sign)) && sign != '_' && sign != '-') sign = '_';
  return safe;
}

}  // namespace

PerformanceReport::PerformanceReport(Engine& engine, Clock& clock, FilePath dataFolder, FilePath downloads, Hooks hooks)
    : engine(engine),
      clock(clock),
      folder(std::move(dataFolder) / "performance"),
      downloads(std::move(downloads)),
      hooks(std::move(hooks)) {
  // Also sets `last`, so a report from an earlier session can be exported before a new one is
  // made.
  LogFailure("[Report] The earlier reports are not listed", [&] { ListRuns(); });
}

PerformanceReport::~PerformanceReport() {
  StopTasks();
  // The recorder keeps a plain pointer to the profile, which is destroyed together with this
  // object.
  if (profile) recorder->frames.sink = nullptr;
}

std::string PerformanceReport::Status() const {
  if (!profile) return status;
  const int seconds = int(profile->Length());
  return L::F("Идёт запись: {0}:{1:00}", seconds / 60, seconds % 60);
}

void PerformanceReport::Start(const std::string& label) {
  if (profile || writing) return;
  recorder = &hooks.recorder();
  recorder->StartRecording(label);
  // If the recorder did not start, its own status is shown and no profile is created.
  if (!GamePerformance::IsRecording()) {
    status = recorder->RecordingStatus();
    return;
  }
  const DeviceFacts& facts = engine.device.facts;
  ProfileData head{.label = label,
                   .device = Join(std::array{facts.model, facts.system, facts.processor, facts.gpu,
                                             Concat(facts.width, " × ", facts.height), facts.appVersion},
                                  " · "),
                   .started = clock.Utc()};
  profile = std::make_unique<SandboxProfile>(std::move(head), recorder->Telemetry(), hooks.position);
  recorder->frames.sink = profile.get();
}

void PerformanceReport::Update() {
  if (profile && !GamePerformance::IsRecording()) Stop().Detach();
}

void PerformanceReport::Mark(std::string_view kind, std::string_view text) const {
  if (profile) profile->Mark(kind, text);
}

Task<> PerformanceReport::Stop() {
  if (!profile) return Task<>::Done();
  recorder->StopRecording("manual");
  recorder->frames.sink = nullptr;
  // Empties `profile` before the page is written, so a second Stop does nothing. The old profile
  // is destroyed at the end of this statement, which is why the sink is cleared first.
  return Write(std::exchange(profile, nullptr)->Take());
}

Task<> PerformanceReport::Write(ProfileData data) {
  writing = true;
  const AtExit done([this] { writing = false; });
  status = L::T("Составляем отчёт…");
  // Must be built before the data is moved to the worker. The label "game 80/145" ends the name as
  // "-game_80_145.html".
  const FilePath file =
      folder / Concat(Prefix, FormatTime(data.started, TimePattern), '-', FileLabel(data.label), Ending);
  try {
    co_await RunOnWorker([file, data = std::move(data)] {
      MakeFolders(file.parent_path());
      WriteFileSafely(file, ProfilePage(data));
    });
    // Set after the page is saved, so a failed write leaves the earlier report available to
    // Export.
    last = file;
    ListRuns();
    status = L::F("Отчёт сохранён: {0}", file.string());
  } catch (const std::exception& error) {
    LogException("[Report] The report is not saved", error);
    status = L::F("Отчёт не сохранён: {0}", error.what());
  }
}

std::string PerformanceReport::Export() {
  if (!Ready()) throw InvalidOperationError(L::T("Отчёта ещё нет"));
  if (downloads.empty()) throw NotSupportedError(L::T("На этом устройстве нет папки «Загрузки»"));
  const FilePath target = downloads / "OVSandbox" / last.filename();
  MakeFolders(target.parent_path());
  CopyFile(last, target);
  return status = L::F("Отчёт скопирован: {0}", target.string());
}

void PerformanceReport::ListRuns() {
  if (!InfoOf(folder)) return;
  std::vector<FileInfo> files = ListFolder(folder);
  std::erase_if(files, [](const FileInfo& file) { return !IsReport(file); });
  std::ranges::stable_sort(files, std::greater(), &FileInfo::written);
  runs.clear();
  for (const FileInfo& file : files) runs.push_back(Describe(file));
  if (!files.empty()) last = files.front().path;
}

std::vector<std::string> PerformanceReport::RecentRuns(int limit) const {
  // A limit above the size returns the whole list, but a negative one would give an invalid range.
  return {runs.begin(), runs.begin() + std::min<std::ptrdiff_t>(limit, std::ssize(runs))};
}

}  // namespace orvessa
