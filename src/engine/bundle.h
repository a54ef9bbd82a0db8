#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/object.h"
#include "runtime/task.h"
#include "runtime/zip.h"

namespace engine {

/// A zip file with bundle.json {"format": 1, "engine": "MAJOR.MINOR"} and its entries.
/// It gives bytes; what an entry means is known above the engine.
class Bundle {
 public:
  static constexpr std::uint64_t LargestEntry = 256 << 20;

  /// Null when the bundle was not made for this engine. IoError when the file cannot be read.
  static Task<std::shared_ptr<Bundle>> Open(FilePath file);
  Bundle(const Bundle&) = delete;
  Bundle& operator=(const Bundle&) = delete;
  ~Bundle();

  /// Any thread; it blocks. DataError for an entry that is too large or unpacks to another size than it says.
  std::optional<Bytes> Read(std::string_view entry) const;
  /// Owns an object that was loaded from the bundle. They are destroyed with it, newest first.
  void Keep(Owned<Object> loaded);

 private:
  explicit Bundle(const FilePath& file);
  bool IsForThisEngine() const;

  mutable std::mutex gate;  // an archive unpacks one entry at a time
  mutable ZipReader archive;
  std::map<std::string, int, std::less<>> indexOfName;
  std::vector<Owned<Object>> kept;
};

}  // namespace engine
