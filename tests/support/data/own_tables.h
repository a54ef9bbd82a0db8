#pragma once

#include <string>

#include "runtime/reset.h"
#include "runtime/resources.h"
#include "support/temp_folder.h"

namespace support {

// Replaces the built-in resources with those that a test puts here, for its lifetime.
class OwnTables {
 public:
  OwnTables() { runtime::SetResourceFolder(folder.Path()); }
  ~OwnTables() { runtime::SetResourceFolder(shipped); }

  // Adds a resource. Tables that were read before are forgotten.
  void Put(const std::string& path, std::string_view content, const std::string& kind = "json") const {
    const runtime::FilePath file = folder / (path + "." + kind);
    runtime::MakeFolders(file.parent_path());
    runtime::WriteFileSafely(file, content);
    runtime::ResetRuntime();
    runtime::SetResourceFolder(folder.Path());
  }

 private:
  const runtime::FilePath shipped = runtime::ResourceFolder();
  const TempFolder folder;
};

}  // namespace support
