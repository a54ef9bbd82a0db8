#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "measure/base.h"

namespace orvessa {

// Describes why the interface was rebuilt. A key is a row of numbers; a number without a name is called "#" and its
// index.
class ToolkitRebuildDiagnostics {
 public:
  struct Change {
    std::span<const std::string_view> names;
    std::span<const std::int64_t> before, after;
  };

  // For owners of separate keys. The next Reason includes these notes.
  void NoteChange(std::string_view owner, const Change& change);
  // Returns a text like "stage, busy, dirty · windows(clan)".
  std::string Reason(const Change& change, bool ownersChanged, bool languageChanged, bool dirty);

  // Each writes a line to the log, with the values.
  static void KeyChanged(std::string_view owner, const Change& change, std::string_view detail = {});
  static void Rebuild(const Change& change, bool ownersChanged, bool languageChanged,
                      std::string_view dirtySource = {});

 private:
  std::string pendingDetail;
};

}  // namespace orvessa
