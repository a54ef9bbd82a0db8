/*
 * Keeps typed settings in a map and merges the changed ones into a JSON file. Set and Remove touch
 * only memory and note the key in `changed`; Save queues one worker job, while Flush writes on the
 * calling thread. Both end in WriteChanges, which reads the file again, applies the noted keys and
 * writes the result. Writing and Refresh hold diskMutex throughout and take the inner mutex only
 * briefly, so getters and setters don't wait for the disk.
 */
#include "runtime/preferences.h"

#include <cmath>
#include <limits>
#include <map>
#include <mutex>
#include <set>
#include <variant>

#include "runtime/errors.h"
#include "runtime/json_document.h"
#include "runtime/json_writer.h"
#include "runtime/log.h"
#include "runtime/reset.h"
#include "runtime/task.h"

namespace runtime {

namespace {

constexpr std::size_t largestFile = 64 * 1024 * 1024;

using Setting = std::variant<int, float, std::string>;
using Settings = std::map<std::string, Setting, std::less<>>;

// The JSON kind alone decides the type that a setting has after loading, and the getters later
// insist on that type. Null becomes NaN, for which GetFloat gives its fallback although Has is
// true.
Setting ToSetting(const JsonValue& value) {
  switch (value.Kind()) {
    case JsonKind::Integer: return value.Int32();
    case JsonKind::Number: return value.Float();
    case JsonKind::Null:  // how a float that is not finite was written
      return std::numeric_limits<float>::quiet_NaN();
    default: return std::string(value.Text());
  }
}

// A failed move is only logged, so the callers carry on with what they have in memory.
void SetAside(const FilePath& file) {
  try {
    MoveFile(file, file.string() + ".bad", Existing::Replace);
  } catch (const Error& error) {
    LogException("[Preferences] The unreadable file stays", error);
  }
}

// Reads the file; empty when it does not exist, as before the first start.
std::optional<Settings> Read(const FilePath& file) {
  try {
    const JsonDocument document(AsText(ReadFile(file, largestFile)));
    Settings settings;
    for (const auto& [name, value] : document.Root().Members()) settings[std::string(name)] = ToSetting(value);
    return settings;
  } catch (const NotFoundError&) {
    return std::nullopt;
  }
}

// Every Error ends in an empty store here, so a damaged file doesn't keep the program from
// starting.
Settings Load(const FilePath& file) {
  try {
    return Read(file).value_or(Settings());
  } catch (const Error& error) {
    LogWarning("[Preferences] Starting empty, since ", file.string(), " is unreadable: ", error.Message());
    SetAside(file);
  }
  return {};
}

// Several clients may run on one file. Another may have changed it since we read it, so only our own changes go in.
Settings Joined(const FilePath& file, const Settings& ours, const std::set<std::string>& changed) {
  std::optional<Settings> stored;
  // Only DataError counts as damage. Other errors pass to the caller, so a file that merely could
  // not be read is neither moved nor replaced.
  try {
    stored = Read(file);
  } catch (const DataError& error) {
    LogWarning("[Preferences] Writing all anew, since ", file.string(), " is unreadable: ", error.Message());
    SetAside(file);
  }
  if (!stored) return ours;
  // A changed key that is missing from `ours` was removed. With {a:1, b:2, c:3} in the file, {a:5}
  // in memory and a and b changed, the result is {a:5, c:3}.
  for (const std::string& key : changed) {
    const auto set = ours.find(key);
    set == ours.end() ? void(stored->erase(key)) : void((*stored)[key] = set->second);
  }
  return *std::move(stored);
}

std::string ToText(const Settings& settings) {
  JsonWriter json(JsonStyle::Indented);
  json.BeginObject();
  for (const auto& [key, setting] : settings) {
    json.Name(key);
    if (const int* integer = std::get_if<int>(&setting)) {
      json.Integer(*integer);
    } else if (const float* number = std::get_if<float>(&setting)) {
      json.Number(*number);
    } else {
      json.Text(std::get<std::string>(setting));
    }
  }
  json.EndObject();
  return json.Take();
}

}  // namespace

class Preferences::Store {
 public:
  void Open(FilePath path) {
    // A requested Save must still go to the old file, so it runs before the path changes. Changes
    // for which no Save was asked are dropped by the clear below.
    WriteIfAsked();
    Settings loaded = path.empty() ? Settings() : Load(path);
    const std::scoped_lock lock(diskMutex, mutex);
    file = std::move(path);
    settings = std::move(loaded);
    changed.clear();
  }

  std::optional<Setting> Find(std::string_view key) {
    const std::lock_guard lock(mutex);
    const auto found = settings.find(key);
    return found == settings.end() ? std::nullopt : std::optional(found->second);
  }

  // The stored type must match exactly: an int read as a float gives `otherwise`, without
  // conversion.
  template <class T>
  T Get(std::string_view key, T otherwise) {
    std::optional<Setting> setting = Find(key);
    return setting && std::holds_alternative<T>(*setting) ? std::get<T>(std::move(*setting)) : otherwise;
  }

  void Set(std::string_view key, Setting value) {
    const std::lock_guard lock(mutex);
    // A new key starts as the int 0, so `added` is needed: without it, setting a new key to 0
    // would look like no change and never reach the file.
    const auto [place, added] = settings.try_emplace(std::string(key));
    if (!added && place->second == value) return;
    place->second = std::move(value);
    changed.emplace(key);
  }

  void Remove(std::string_view key) {
    const std::lock_guard lock(mutex);
    // The key is noted only if it was there; the note is what makes Joined erase it from the file.
    if (settings.erase(std::string(key)) > 0) changed.emplace(key);
  }

  void Refresh(const std::string& key) {
    const std::lock_guard disk(diskMutex);
    // This lock ends with the if statement, so the file is read without it.
    if (const std::lock_guard lock(mutex); file.empty() || changed.contains(key)) return;
    try {
      const std::optional<Settings> stored = Read(file);
      if (!stored || !stored->contains(key)) return;
      const std::lock_guard lock(mutex);
      // Checked again, because another thread may have set or removed the key during the read, and
      // that newer change must win.
      if (!changed.contains(key)) settings[key] = stored->at(key);
    } catch (const Error& error) {
      LogException("[Preferences] Reading again failed", error);
    }
  }

  // Requests a write. True when a job has to be started, because none is waiting yet.
  bool AskToWrite() {
    const std::lock_guard lock(mutex);
    return !file.empty() && !std::exchange(asked, true);
  }

  void WriteIfAsked() {
    const std::lock_guard disk(diskMutex);
    // The flag is cleared before the write. A Save that comes during the write then starts a new
    // job, which waits for diskMutex and picks up the later changes.
    if (const std::lock_guard lock(mutex); !std::exchange(asked, false)) return;
    try {
      WriteChanges();
    } catch (const Error& error) {
      LogException("[Preferences] Saving failed", error);
    }
  }

  void Flush() {
    const std::lock_guard disk(diskMutex);
    WriteChanges();
  }

 private:
  // The caller must hold diskMutex. The changed keys are moved out and the settings copied under
  // the inner mutex, so a Set during the write lands in the fresh `changed` and is left for the
  // next write.
  void WriteChanges() {
    std::unique_lock lock(mutex);
    if (file.empty() || changed.empty()) return;
    std::set<std::string> writing = std::exchange(changed, {});
    const Settings ours = settings;
    lock.unlock();
    try {
      if (file.has_parent_path()) MakeFolders(file.parent_path());
      WriteFileSafely(file, ToText(Joined(file, ours, writing)));
    } catch (...) {
      lock.lock();
      // The keys go back beside those changed meanwhile, so the next write includes them with
      // their newest values.
      changed.merge(writing);
      throw;
    }
  }

  std::mutex diskMutex;  // taken first, and held through a write so that an older state never overtakes a newer one
  std::mutex mutex;      // never held while the disk works
  FilePath file;         // changed only with both mutexes locked
  Settings settings;
  std::set<std::string> changed;  // keys changed since the last write
  bool asked = false;
};

Preferences::Preferences() : store(std::make_shared<Store>()) {}

Preferences::Preferences(FilePath file) : Preferences() { Open(std::move(file)); }

// Without a Save before it, this writes nothing, and unsaved changes are lost.
Preferences::~Preferences() { store->WriteIfAsked(); }

void Preferences::Open(FilePath file) { store->Open(std::move(file)); }

int Preferences::GetInt(std::string_view key, int otherwise) const { return store->Get(key, otherwise); }

float Preferences::GetFloat(std::string_view key, float otherwise) const {
  const float value = store->Get(key, otherwise);
  return std::isfinite(value) ? value : otherwise;
}

std::string Preferences::GetText(std::string_view key, std::string_view otherwise) const {
  return store->Get(key, std::string(otherwise));
}

bool Preferences::Has(std::string_view key) const { return store->Find(key).has_value(); }

void Preferences::Set(std::string_view key, int value) { store->Set(key, value); }

void Preferences::Set(std::string_view key, float value) { store->Set(key, value); }

void Preferences::Set(std::string_view key, std::string_view value) { store->Set(key, std::string(value)); }

void Preferences::Remove(std::string_view key) { store->Remove(key); }

void Preferences::Refresh(std::string_view key) { store->Refresh(std::string(key)); }

void Preferences::Save() {
  // The job shares ownership of the store, so it may run after the Preferences object is gone. If
  // the destructor has already written, the job finds the flag cleared and does nothing.
  if (store->AskToWrite()) RunOnWorker([store = store] { store->WriteIfAsked(); }).Detach();
}

void Preferences::Flush() { store->Flush(); }

Preferences& Prefs() {
  // Never deleted, so threads that still run while the program ends can use it. The reset opens an
  // empty path, which first finishes a requested Save.
  static Preferences* const preferences = [] {
    AddRuntimeReset([] { Prefs().Open({}); });
    return new Preferences;
  }();
  return *preferences;
}

}  // namespace runtime
