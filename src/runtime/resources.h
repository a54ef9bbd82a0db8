#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/bytes.h"
#include "runtime/files.h"

// The read-only files of the program. A resource has a path without extension ("Mobile/WaterZones") and a kind, which
// is the extension ("json"); one path may exist in several kinds. Resources are small: the main thread may read them.
namespace runtime {

// A missing one is none, silently, and without touching the disk.
std::optional<Bytes> ReadResource(std::string_view path, std::string_view kind);
// Strict UTF-8, without a byte-order mark.
std::optional<std::string> ReadTextResource(std::string_view path, std::string_view kind = "json");
bool HasResource(std::string_view path, std::string_view kind);

struct ResourceName {
  std::string path;
  std::string kind;
  friend bool operator==(const ResourceName&, const ResourceName&) = default;
};

// What lies in a folder ("" is the top), with `deep` also below it; sorted by file name.
std::vector<ResourceName> ListResources(std::string_view folder, bool deep = false);

// At first, and after a reset, `resources` beside the folder of the executable.
FilePath ResourceFolder();
// The folder is listed once, at the next question. Set it again to see files that were added later.
void SetResourceFolder(FilePath folder);

}  // namespace runtime
