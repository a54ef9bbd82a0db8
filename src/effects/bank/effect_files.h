#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/task.h"

namespace orvessa {

// Access to the delivered files for the loaders. Reads wait until a reader is set. Call it on the main thread; its
// tasks do not need that thread to complete.
class EffectFiles {
 public:
  static constexpr std::string_view Components = "SkillEffects/components/", Meshes = "SkillEffects/meshes/",
                                    Textures = "SkillEffects/textures/";
  using Reading = Task<std::optional<Bytes>>;  // nothing when the file does not exist
  using Reader = std::function<Reading(std::string name)>;

  ~EffectFiles() { Reset(); }

  static bool IsIn(std::string_view folder, std::string_view resource);
  static bool Banked(std::string_view resource);

  // Sets the reader; only the first call counts. An empty reader means that there are no files.
  void SetReader(Reader reader) { ready.SetResult(std::move(reader)); }
  bool HasReader() const { return ready.IsCompleted(); }
  // Cancels the reads that wait. Later ones wait for the next reader.
  void Reset() { std::exchange(ready, {}).SetCancelled(); }

  Reading Read(std::string_view resource, std::string_view extension) const;
  // Nothing after a failure, and at once while there is no reader.
  std::optional<Bytes> ReadBlocking(std::string_view resource, std::string_view extension) const;

 private:
  TaskSource<Reader> ready;
};

// Waits for a condition, checking it once a millisecond for at most ten seconds. For preloading outside the frame.
bool BlockUntil(const std::function<bool()>& done);

}  // namespace orvessa
