#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "host/job_list.h"

namespace orvessa {

// The files of a region's job. A copy: the job's own list is dropped when the region is not in use.
struct RegionFiles {
  static constexpr const char *PackManifest = "/pack/pack.json", *PackContainer = "/pack/region.ovr";

  // Returns the folder of the only pack among a job's files. A region with two packs is loaded from its chunks.
  static std::optional<std::string> PackFolder(const auto& files) {
    const std::string* manifest = nullptr;
    for (const auto& file : files) {
      if (file.path.ends_with(PackManifest) && std::exchange(manifest, &file.path)) return std::nullopt;
    }
    return manifest ? std::optional(manifest->substr(0, manifest->size() - std::string_view(PackManifest).size()))
                    : std::nullopt;
  }

  std::shared_ptr<Job> job;
  std::vector<Output> outputs;

  // Returns null when the job has no such file.
  const Output* Find(const std::string& path) const;
  const Output* Index() const;
  // RequireIndex and Folder throw DataError without an index.
  const Output& RequireIndex() const;
  std::string Folder() const;
  // Returns the folder of the pack to load; none while packs are switched off.
  std::optional<std::string> ServerPackFolder() const;
};

}  // namespace orvessa
