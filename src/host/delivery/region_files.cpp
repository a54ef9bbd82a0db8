/*
 * Answers questions about a region's files by searching the copied list of outputs from front to
 * back. The folder depends on the index file, while the pack is found from its own manifest and
 * needs no index.
 */
#include "host/delivery/region_files.h"

#include <algorithm>

#include "measure/perf_flags.h"
#include "protocol/localization.h"
#include "world/regions/region_streaming_files.h"

namespace orvessa {

// The result points into `outputs`, so it is valid only while that list is unchanged.
const Output* RegionFiles::Find(const std::string& path) const {
  const auto found = std::ranges::find(outputs, path, &Output::path);
  return found == outputs.end() ? nullptr : &*found;
}

const Output* RegionFiles::Index() const {
  const auto found =
      std::ranges::find_if(outputs, [](const Output& file) { return file.path.ends_with(Region::FileSuffix); });
  return found == outputs.end() ? nullptr : &*found;
}

const Output& RegionFiles::RequireIndex() const {
  const Output* index = Index();
  if (!index) throw DataError(L::T("Индекс региона отсутствует"));
  return *index;
}

std::string RegionFiles::Folder() const { return RegionStreamingFiles::FolderOf(RequireIndex().path); }

std::optional<std::string> RegionFiles::ServerPackFolder() const {
  std::optional<std::string> folder = PerfFlags::serverPacks ? PackFolder(outputs) : std::nullopt;
  // A manifest alone is not enough: for folder "a", "a/pack/region.ovr" must be listed beside
  // "a/pack/pack.json".
  if (folder && !Find(Concat(*folder, PackContainer))) folder.reset();
  return folder;
}

}  // namespace orvessa
