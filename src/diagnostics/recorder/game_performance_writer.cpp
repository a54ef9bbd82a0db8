/*
 * Saves one run on a thread of its own, taking records from a bounded queue and splitting the
 * output into parts. The thread first registers the run, makes room in the folder and opens a
 * part, then writes until the queue is closed and empty, an error occurs or the run reaches its
 * limit. Space for a closing line is held back in the part and in the run. Losses are counted on
 * both sides of the queue and signed into the closing lines.
 */
#include "diagnostics/recorder/game_performance_writer.h"

#include <algorithm>
#include <set>

#include "diagnostics/recorder/performance_records.h"
#include "diagnostics/reports/report_store.h"
#include "protocol/localization.h"
#include "runtime/culture.h"
#include "runtime/file.h"
#include "runtime/log.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

constexpr std::int64_t SmallestPart = 4096;
constexpr std::size_t IdDigits = 32;
constexpr std::string_view FilePrefix = "session-", FileSuffix = ".jsonl", PartMark = "-part-";

// Runs that are being written. Their files are not deleted by other writers.
struct ActiveRuns {
  std::mutex gate;
  // Folder and stem, without part mark or suffix, so one entry protects all parts of a run.
  std::set<FilePath> paths;
};

// Gives all parts of a run the same name: "session-a-part-0002.jsonl" and "session-a.jsonl" both
// become "session-a".
std::string StemOf(const FilePath& file) {
  const std::string stem = file.stem().string();
  return stem.substr(0, stem.rfind(PartMark));
}

// Runs before the thread starts, so wrong limits or a bad header throw in the constructor's
// caller. OpenPart relies on the closing brace that is required here.
GamePerformanceWriter::Run Checked(GamePerformanceWriter::Run run) {
  if (run.runLimit > GamePerformanceWriter::RunByteLimit || run.partLimit < SmallestPart ||
      run.runLimit < run.partLimit)
    throw RangeError("The limits of a recording do not fit", "partLimit");
  if (!run.header.ends_with('}')) throw ArgumentError("JSON session header required");
  if (run.id.empty()) run.id = RandomIdentifier(IdDigits);
  return run;
}

}  // namespace

// The thread is the last member, so everything that Work uses exists before it starts.
GamePerformanceWriter::GamePerformanceWriter(Run wanted)
    : run(Checked(std::move(wanted))),
      stem(StemOf(run.fileName)),
      thread("GamePerformanceWriter", ThreadPriority::Low, [this](Thread&) { Work(); }) {}

GamePerformanceWriter::~GamePerformanceWriter() { queue.Close(); }

bool GamePerformanceWriter::Enqueue(std::unique_ptr<Record> record) {
  if (!record) throw NullArgumentError("record");
  // Read before the move, as the record may be gone when the loss is counted.
  const int rows = record->Rows();
  if (queue.size() < MaximumQueue - 1 && queue.Push(std::move(record))) return true;
  ++dropped;
  droppedFrames += rows;
  return false;
}

// Bypasses the limit of 15 in Enqueue and so takes the sixteenth place, which is kept free for
// this event.
void GamePerformanceWriter::Complete(std::unique_ptr<Event> last) {
  queue.Push(std::move(last));
  queue.Close();
}

bool GamePerformanceWriter::WaitForDrain(double seconds) {
  std::unique_lock lock(gate);
  return drained.wait_for(lock, std::chrono::duration<double>(seconds), [this] { return finished.load(); });
}

void GamePerformanceWriter::Work() {
  ActiveRuns& active = ProcessWide<ActiveRuns>();
  const FilePath path = run.folder / stem;
  {
    // Registered before any file exists, so that another writer's Prune never sees an unprotected
    // part.
    std::lock_guard lock(active.gate);
    active.paths.insert(path);
  }
  try {
    MakeFolders(run.folder);
    Prune();
    OpenPart();
    while (const auto record = queue.Pop())
      if (!Put(**record)) break;
  } catch (const std::exception& failure) {
    LogException("[GamePerformance] The recording is not saved", failure);
    error = L::F("Ошибка сохранения профиля: {0}", ErrorName(failure));
  }
  // Also closes the queue, so that after a failure later records are refused and counted.
  LosePending();
  if (part && !LogFailure("[GamePerformance] The recording may be incomplete", [&] { part->Flush(); }))
    error = L::T("Ошибка завершения профиля");
  // The file is released before the run loses its protection from deletion.
  part.reset();
  {
    std::lock_guard lock(active.gate);
    active.paths.erase(path);
  }
  std::lock_guard lock(gate);
  // Set after the last change to the error text, which Error reads only once this is true. Holding
  // the lock keeps WaitForDrain from missing the notification.
  finished = true;
  drained.notify_all();
}

// Deletes whole runs, the oldest first.
void GamePerformanceWriter::Prune() const {
  std::vector<FileInfo> files = ListFolder(run.folder);
  std::erase_if(files, [](const FileInfo& file) {
    const std::string name = file.path.filename().string();
    return file.folder || !name.starts_with(FilePrefix) || !name.ends_with(FileSuffix);
  });
  std::ranges::stable_sort(files, {}, &FileInfo::written);
  std::int64_t bytes = 0;
  for (const FileInfo& file : files) bytes += file.size;
  std::ptrdiff_t count = std::ssize(files);
  // Leaves room for a whole new run: with the default limits, old files may keep 256 - 128 = 128
  // MiB. Files are counted, not runs.
  const auto fits = [&] { return count <= NewestFiles && bytes <= DirectoryByteLimit - run.runLimit; };

  ActiveRuns& active = ProcessWide<ActiveRuns>();
  std::set<std::string> seen;
  for (const FileInfo& oldest : files) {
    if (fits()) return;
    const std::string old = StemOf(oldest.path);
    if (!seen.insert(old).second) continue;
    if (std::lock_guard lock(active.gate); active.paths.contains(run.folder / old)) continue;
    // Takes all parts of the run, even newer ones. With 50 files and an oldest run of three parts,
    // 47 remain and the loop ends.
    for (const FileInfo& file : files) {
      if (StemOf(file.path) != old) continue;
      try {
        DeleteFile(file.path);
      } catch (const std::exception&) {
        continue;  // the check below decides whether there is room
      }
      --count;
      bytes -= file.size;
    }
  }
  if (!fits()) throw IoError("Performance storage quota unavailable");
}

void GamePerformanceWriter::OpenPart() {
  const std::string number = Culture::Invariant().Number(partIndex.load(), "D4");
  const std::string name = partIndex == 0 ? stem : Concat(stem, PartMark, number);
  part = std::make_unique<File>(run.folder / Concat(name, FileSuffix), File::Mode::CreateNew);
  partBytes = 0;
  // The closing brace is replaced by more fields, each after a comma, so the header must already
  // have at least one field.
  std::string header = run.header;
  header.pop_back();
  WriteLine(Concat(header, ",\"run_id\":\"", run.id, "\",\"part_index\":", partIndex.load(), '}'));
  headerBytes = partBytes;
}

// Returns false when the limit of the run is reached.
bool GamePerformanceWriter::Put(Record& record) {
  // Records without a time return 0, which must not set back the time in the footer.
  lastElapsed = std::max(lastElapsed, record.At());
  auto* const event = dynamic_cast<Event*>(&record);
  const bool isLast = event && event->type == Event::Stop;
  if (isLast) Sign(*event);
  Serialise(record);
  const std::int64_t size = std::ssize(line) + 1;
  // Such a record would not fit even into a fresh part, so it is dropped and the run goes on.
  if (run.partLimit < headerBytes + FooterReserve + size) {
    Lose(record);
    return true;
  }
  // With the default limit of 16777216 bytes, a part is closed before a record would take it past
  // 16775168.
  if (partBytes + size + FooterReserve > run.partLimit) {
    const std::string footer = Footer("rotation", false);
    if (bytesWritten + size + headerBytes + std::ssize(footer) + FooterReserve > run.runLimit)
      return EndAtLimit(record);
    WriteLine(footer);
    ++partIndex;
    OpenPart();
    if (isLast) {
      // The part number has changed since the first signature, so the event is signed and written
      // out again.
      Sign(*event);
      Serialise(record);
    }
  }
  if (bytesWritten + size + FooterReserve > run.runLimit) return EndAtLimit(record);
  WriteLine(line);
  return true;
}

bool GamePerformanceWriter::EndAtLimit(const Record& record) {
  // All losses are counted before the footer is made, so that its figures include them.
  Lose(record);
  LosePending();
  WriteLine(Footer("run_size_limit", true));
  error = L::T("Достигнут лимит записи 128 МБ; профиль неполный");
  return false;
}

void GamePerformanceWriter::Serialise(const Record& record) {
  line.clear();
  record.Write(line);
}

void GamePerformanceWriter::WriteLine(std::string text) {
  text += '\n';
  part->Write(AsBytes(text));
  partBytes += std::ssize(text);
  bytesWritten += std::ssize(text);
}

std::string GamePerformanceWriter::Footer(std::string reason, bool incomplete) const {
  Event event;
  event.type = Event::Stop;
  event.reason = std::move(reason);
  event.elapsed = lastElapsed;
  event.incomplete = incomplete;
  Sign(event);
  std::string text;
  event.Write(text);
  return text;
}

void GamePerformanceWriter::Sign(Event& event) const {
  event.runId = run.id;
  event.partIndex = partIndex;
  event.dropped = dropped;
  event.lostFrames = droppedFrames;
  // Adds to the flag, so a loss already noted by the recorder stays noted.
  event.incomplete |= dropped > 0;
}

void GamePerformanceWriter::Lose(const Record& record) {
  ++dropped;
  droppedFrames += record.Rows();
}

void GamePerformanceWriter::LosePending() {
  // Without closing first, the loop would wait for new records instead of ending.
  queue.Close();
  while (const auto record = queue.Pop()) Lose(**record);
}

}  // namespace orvessa
