/*
 * Opens a zip file as a bundle and hands out its entries by name. Open works on a worker thread:
 * it indexes the archive, checks the manifest, and turns a DataError into null, while other errors
 * reach the caller. The index does not change after that, so Read takes the lock just for the
 * archive.
 */
#include "engine/bundle.h"

#include "engine/device/this_device.h"
#include "runtime/json.h"

namespace engine {
namespace {

constexpr int Format = 1;
constexpr std::string_view ManifestName = "bundle.json";
constexpr std::uint64_t LargestManifest = 1 << 20;

struct Manifest {
  std::int32_t format = 0;
  std::string engine;
};
void Fields(auto& json, Manifest& manifest) {
  json("format", manifest.format);
  json("engine", manifest.engine);
}

}  // namespace

Task<std::shared_ptr<Bundle>> Bundle::Open(FilePath file) {
  return RunOnWorker([file = std::move(file)]() -> std::shared_ptr<Bundle> {
    try {
      std::shared_ptr<Bundle> bundle(new Bundle(file));
      return bundle->IsForThisEngine() ? bundle : nullptr;
    } catch (const DataError&) {
      return nullptr;
    }
  });
}

Bundle::Bundle(const FilePath& file) : archive(file) {
  int index = 0;
  // For a name that occurs twice the first entry stays, but both are counted, so that the numbers
  // still match the archive.
  for (const ZipEntry& entry : archive.Entries()) indexOfName.emplace(entry.name, index++);
}

// Pops one by one because a vector does not promise in which order it destroys its elements.
Bundle::~Bundle() {
  while (!kept.empty()) kept.pop_back();
}

bool Bundle::IsForThisEngine() const {
  const auto found = indexOfName.find(ManifestName);
  if (found == indexOfName.end() || archive.Entries()[std::size_t(found->second)].size > LargestManifest) return false;
  const auto manifest = FromJson<Manifest>(AsText(*Read(ManifestName)));
  // Drops what follows the last dot: 1.4.2 would match a manifest that says 1.4.
  return manifest.format == Format && manifest.engine == EngineVersion.substr(0, EngineVersion.rfind('.'));
}

std::optional<Bytes> Bundle::Read(std::string_view entry) const {
  const auto found = indexOfName.find(entry);
  if (found == indexOfName.end()) return {};
  const std::lock_guard lock(gate);
  // Checks the stated size before anything is unpacked.
  if (archive.Entries()[std::size_t(found->second)].size > LargestEntry) {
    throw DataError("An entry of the bundle is too large");
  }
  try {
    return archive.Open(found->second).ReadToEnd();
  } catch (const EndOfStreamError&) {
    throw DataError("An entry of the bundle is cut off", std::current_exception());
  }
}

void Bundle::Keep(Owned<Object> loaded) {
  RequireMainThread("Keeping what was loaded from a bundle");
  kept.push_back(std::move(loaded));
}

}  // namespace engine
