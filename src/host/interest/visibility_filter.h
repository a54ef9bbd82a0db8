#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "host/regions/loaded_region.h"
#include "runtime/files.h"

namespace orvessa {

// Experiment that measures the benefit of a list of the chunks visible from each chunk. A developer puts the list for a
// region into the folder as JOB.json. Without a folder nothing is hidden.
class VisibilityFilter {
 public:
  static constexpr double VisibilityNearRadius = 64;  // metres within which nothing is hidden

  explicit VisibilityFilter(std::optional<FilePath> folder) : folder(std::move(folder)) {}

  // `floor` holds the chunks of `region` that the player stands on.
  void ObserveVisibleFromPlayer(const LoadedRegion& region, const ChunkIds& floor);
  void Forget() { visibleFromPlayer.clear(); }
  bool IsKnown() const { return !visibleFromPlayer.empty(); }
  bool HiddenByVisibility(const LoadedRegion& region, const std::string& chunk, double distance) const;

 private:
  using Visibility = std::map<std::string, ChunkIds>;

  Visibility Read(const std::string& job) const;

  const std::optional<FilePath> folder;
  std::map<std::string, Visibility> visibilityByRegion;  // each file is read once
  std::set<std::string> visibleFromPlayer;
  std::string visibleFromRegion;
};

}  // namespace orvessa
