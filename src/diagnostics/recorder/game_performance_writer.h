#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>

#include "measure/base.h"
#include "runtime/files.h"
#include "runtime/thread.h"

namespace runtime {
class File;
}

namespace orvessa {

// Writes one recorded run on a separate thread: files of JSON lines, each below the size limit of a part. First deletes
// old runs, so that the folder stays within its limit. Records that cannot be written are counted.
class GamePerformanceWriter {
 public:
  static constexpr std::int64_t SessionByteLimit = 16 << 20, RunByteLimit = 128 << 20, DirectoryByteLimit = 256 << 20;
  // Reserved in every part for its last line.
  static constexpr std::int64_t FooterReserve = 2048;
  static constexpr int MaximumFiles = 64, NewestFiles = 48;  // the difference leaves room for the parts of a run
  static constexpr std::size_t MaximumQueue = 16;

  struct Record {
    virtual ~Record() = default;
    // Appends one JSON object.
    virtual void Write(std::string& text) const = 0;
    virtual double At() const { return 0; }  // seconds since the start
    virtual int Rows() const { return 0; }   // number of frames
  };
  struct Window;
  struct Event;
  struct Telemetry;

  struct Run {
    FilePath folder;
    std::string fileName;  // session-….jsonl
    std::string header;    // a JSON object, to which the writer adds its own fields
    std::string id{};
    std::int64_t partLimit = SessionByteLimit, runLimit = RunByteLimit;
  };

  explicit GamePerformanceWriter(Run run);
  // Writes the queued records first.
  ~GamePerformanceWriter();

  // Returns false when the record is lost: the last place in the queue is reserved for the final record.
  bool Enqueue(std::unique_ptr<Record> record);
  void Complete(std::unique_ptr<Event> last);
  bool WaitForDrain(double seconds);

  bool Finished() const { return finished; }
  // Returns the error of a finished run, or an empty text.
  std::string Error() const { return finished ? error : std::string(); }
  std::int64_t Dropped() const { return dropped; }
  std::int64_t DroppedFrames() const { return droppedFrames; }
  std::int64_t BytesWritten() const { return bytesWritten; }
  int PartIndex() const { return partIndex; }
  int Queued() const { return int(queue.size()); }

 private:
  void Work();
  void Prune() const;
  void OpenPart();
  bool Put(Record& record);
  bool EndAtLimit(const Record& record);
  void Serialise(const Record& record);
  void WriteLine(std::string text);
  std::string Footer(std::string reason, bool incomplete) const;
  void Sign(Event& event) const;
  void Lose(const Record& record);
  void LosePending();

  const Run run;
  const std::string stem;
  BlockingQueue<std::unique_ptr<Record>> queue;
  std::atomic<std::int64_t> dropped = 0, droppedFrames = 0, bytesWritten = 0;
  std::atomic<int> partIndex = 0;
  std::atomic<bool> finished = false;
  std::mutex gate;
  std::condition_variable drained;

  // Used only by the thread.
  std::string error, line;
  std::unique_ptr<File> part;
  std::int64_t partBytes = 0, headerBytes = 0;
  double lastElapsed = 0;

  Thread thread;
};

}  // namespace orvessa
