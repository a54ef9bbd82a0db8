/*
 * Reads an asset in one go, either from a plain file or from an entry of a package. ReadAsset
 * picks the way by the prefix of the URI, and a Destination checks the size before it provides the
 * memory. Packages stay open in a process-wide table and allow one read at a time each. Close
 * shuts them all, after which a new read opens its package afresh.
 */
#include "content/local/packed_asset_reader.h"

#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <thread>
#include <unordered_map>

#include "content/cache/cache_files.h"
#include "runtime/uri.h"
#include "runtime/zip.h"

namespace orvessa {
namespace {

constexpr SizeWording LocalSize{"Local asset size differs", "Truncated local asset", "Local asset grew during read"};
// Opening a third package fails until Close empties the table; none is evicted to make room.
constexpr std::size_t MaxOpenPackages = 2;
constexpr int FileAttempts = 4;
constexpr std::chrono::milliseconds RetryStep{15};

// Allowed size of an asset, and the memory for it.
struct Destination {
  std::int64_t limit;
  bool exact;
  std::function<std::span<Byte>(std::size_t size)> memory;

  // Asks for memory only once the size is accepted, so an oversized asset allocates nothing. The
  // std::cmp functions compare by value, where a plain comparison would turn a negative limit into
  // a huge unsigned one.
  std::span<Byte> For(std::uint64_t size, const char* sizeError) const {
    Demand(size > 0 && std::cmp_less_equal(size, limit) && (!exact || std::cmp_equal(size, limit)), sizeError);
    return memory(size);
  }
};

class Package {
 public:
  explicit Package(const FilePath& path) : zip(std::in_place, path) {
    // If a name occurs twice, emplace keeps the first index, while the counter still advances and
    // stays in step with the entries.
    for (int index = 0; const ZipEntry& entry : zip->Entries()) entries.emplace(entry.name, index++);
  }

  // The lock is held for the whole read, because the entries share one ZipReader. Waiting for it
  // can take long, hence the check of the token right after.
  void Read(const std::string& name, const Destination& destination, const CancelToken& token) {
    const std::lock_guard lock(gate);
    token.ThrowIfCancelled();
    // A caller may have got this package from the table just before Close and arrive here after
    // it.
    if (!zip) throw DisposedError("APK asset archive");
    const auto found = entries.find(name);
    if (found == entries.end()) throw NotFoundError("APK asset missing: " + name);
    const std::span<Byte> target = destination.For(zip->Entries()[found->second].size, "APK asset size differs");
    Unpacker content = zip->Open(found->second);
    ReadWhole(content, target, LocalSize, token);
  }

  void Close() {
    const std::lock_guard lock(gate);
    zip.reset();
  }

 private:
  std::mutex gate;
  std::optional<ZipReader> zip;
  std::unordered_map<std::string, int> entries;
};

struct OpenPackages {
  std::mutex gate;
  std::map<FilePath, std::shared_ptr<Package>> byPath;

  // Never deleted, so workers that are still reading while the process exits do not meet a
  // destroyed table.
  static OpenPackages& Get() {
    static auto* packages = new OpenPackages;
    return *packages;
  }

  // Opens the package under the lock, so that two callers cannot open the same one twice. If
  // opening throws, nothing is added and a later call tries again.
  std::shared_ptr<Package> Open(const FilePath& path) {
    const std::lock_guard lock(gate);
    if (const auto found = byPath.find(path); found != byPath.end()) return found->second;
    Demand(byPath.size() < MaxOpenPackages, "APK asset cache limit");
    return byPath.emplace(path, std::make_shared<Package>(path)).first->second;
  }
};

FilePath FileOf(std::string_view text, const char* error) {
  const auto uri = Uri::Parse(text);
  const auto path = uri ? uri->File() : std::nullopt;
  Demand(path.has_value(), error);
  return *path;
}

void ReadEntry(std::string_view uri, const Destination& destination, const CancelToken& token) {
  constexpr const char* invalid = "Invalid APK URI";
  uri.remove_prefix(std::string_view("jar:").size());
  const std::size_t separator = uri.find("!/");
  Demand(separator != uri.npos, invalid);
  const auto name = PercentDecode(uri.substr(separator + 2));
  Demand(name.has_value(), invalid);
  OpenPackages::Get().Open(FileOf(uri.substr(0, separator), invalid))->Read(*name, destination, token);
}

void ReadPlainFile(std::string_view uri, const Destination& destination, const CancelToken& token) {
  const FilePath path = FileOf(uri, "Local file URI required");
  for (int attempt = 1;; ++attempt) {
    try {
      File file(path, File::Mode::Read);
      return ReadWhole(file, destination.For(file.Size(), LocalSize.size), LocalSize, token);
    } catch (const Error& error) {
      // Only transient failures are repeated, and the fourth attempt passes its error on. Each
      // attempt opens the file and checks its size anew.
      if (attempt == FileAttempts || !IsTransientFileFailure(error)) throw;
    }
    token.ThrowIfCancelled();
    // The waits grow: 15, 30 and 45 ms, at most 90 ms in all.
    std::this_thread::sleep_for(attempt * RetryStep);
  }
}

void ReadAsset(std::string_view uri, const Destination& destination, const CancelToken& token) {
  token.ThrowIfCancelled();
  (uri.starts_with(PackedAssetReader::PackagePrefix) ? ReadEntry : ReadPlainFile)(uri, destination, token);
}

}  // namespace

Bytes PackedAssetReader::Read(std::string_view uri, std::int64_t limit, bool exact, const CancelToken& token) {
  Bytes bytes;
  const auto memory = [&](std::size_t size) {
    bytes.resize(size);
    return std::span(bytes);
  };
  ReadAsset(uri, {limit, exact, memory}, token);
  return bytes;
}

void PackedAssetReader::ReadInto(std::string_view uri, std::span<Byte> target, const CancelToken& token) {
  if (target.empty()) throw RangeError("An asset has at least one byte", "length");
  // The size must equal the length of the target, so the callback can ignore its argument.
  ReadAsset(uri, {std::ssize(target), true, [&](std::size_t) { return target; }}, token);
}

void PackedAssetReader::Close() {
  OpenPackages& packages = OpenPackages::Get();
  const std::lock_guard lock(packages.gate);
  // Waits for a read in progress in each package. Clearing the table alone would not close a
  // package that a reader still holds.
  for (const auto& [path, package] : packages.byPath) package->Close();
  packages.byPath.clear();
}

}  // namespace orvessa
