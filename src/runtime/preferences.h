#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "runtime/files.h"

namespace runtime {

// Small settings in memory, for any thread, kept in one JSON file.
class Preferences {
 public:
  // Without a file nothing is kept.
  Preferences();
  explicit Preferences(FilePath file);
  Preferences(const Preferences&) = delete;
  Preferences& operator=(const Preferences&) = delete;
  // Finishes a Save that was asked for.
  ~Preferences();

  // Drops what is in memory and reads the file. An unreadable one is moved to `.bad` and logged, and the store starts
  // empty. An empty path means no file.
  void Open(FilePath file);

  // A missing key, a value of another type and a float that is not finite give `otherwise`.
  int GetInt(std::string_view key, int otherwise = 0) const;
  float GetFloat(std::string_view key, float otherwise = 0) const;
  std::string GetText(std::string_view key, std::string_view otherwise = {}) const;
  bool Has(std::string_view key) const;

  void Set(std::string_view key, int value);
  void Set(std::string_view key, float value);
  void Set(std::string_view key, std::string_view value);
  void Remove(std::string_view key);
  // Takes over what another program has stored under the key since the file was opened. A change of our own that is not
  // written yet stays. Reads the disk.
  void Refresh(std::string_view key);

  // Writes in the background, many calls as one. A failure is logged, and the next Save or Flush tries again.
  void Save();
  // Returns when all is on the disk; throws when that failed.
  void Flush();

 private:
  class Store;
  std::shared_ptr<Store> store;
};

// The preferences of the program. They have no file until the program opens one; a reset empties them and detaches the
// file.
Preferences& Prefs();

}  // namespace runtime
