#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "measure/base.h"

namespace orvessa {

// Says why the interface was rebuilt. A key is a row of numbers; one beyond its names is called "#" and its index.
class ToolkitRebuildDiagnostics {
 public:
  struct Change {
    std::span<const std::string_view> names;
    std::span<const std::int64_t> before, after;
  };

  // For the owners of keys of their own. The next Reason takes the notes along.
  void NoteChange(std::string_view owner, const Change& change);
  // "stage, busy, dirty · windows(clan)"
  std::string Reason(const Change& change, bool ownersChanged, bool languageChanged, bool dirty);

  // A line in the log each, with the values.
  static void KeyChanged(std::string_view owner, const Change& change, std::string_view detail = {});
  static void Rebuild(const Change& change, bool ownersChanged, bool languageChanged,
                      std::string_view dirtySource = {});

 private:
  std::string pendingDetail;
};

}  // namespace orvessa
