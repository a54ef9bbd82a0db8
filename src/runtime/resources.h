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

// Empty for a missing resource, silently and without disk access.
std::optional<Bytes> ReadResource(std::string_view path, std::string_view kind);
// Reads a resource as text, which must be valid UTF-8. A byte-order mark is removed.
std::optional<std::string> ReadTextResource(std::string_view path, std::string_view kind = "json");
bool HasResource(std::string_view path, std::string_view kind);

struct ResourceName {
  std::string path;
  std::string kind;
  friend bool operator==(const ResourceName&, const ResourceName&) = default;
};

// The resources in a folder ("" is the top), with `deep` also those below it; sorted by file name.
std::vector<ResourceName> ListResources(std::string_view folder, bool deep = false);

// By default, and after a reset, this is `resources` beside the folder of the executable.
FilePath ResourceFolder();
// Sets the folder, which is listed once, when first needed. Set it again to see files that were added later.
void SetResourceFolder(FilePath folder);

}  // namespace runtime
