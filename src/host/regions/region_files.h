#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "host/job_list.h"

namespace orvessa {

// The files of a region's job. A copy: the job's own list is dropped when the region is not in use.
struct RegionFiles {
  static constexpr const char *PackManifest = "/pack/pack.json", *PackContainer = "/pack/region.ovr";

  std::shared_ptr<Job> job;
  std::vector<Output> outputs;

  // Null when the job has none.
  const Output* Find(const std::string& path) const;
  const Output* Index() const;
  // These two: DataError without an index.
  const Output& RequireIndex() const;
  std::string Folder() const;
  // The folder of the one pack that the job delivers.
  std::optional<std::string> ServerPackFolder() const;
};

}  // namespace orvessa
