#pragma once

#include <filesystem>

#include "runtime/resources.h"
#include "support/temp_folder.h"

namespace orvessa {

// Hides the given files of the program's resources for the rest of the test.
class DamagedResources {
 public:
  DamagedResources(std::initializer_list<const char*> missing) {
    const FilePath copy = installation / "resources";
    std::filesystem::create_directory_symlink(ResourceFolder() / "../packaged", installation / "packaged");
    std::filesystem::copy(ResourceFolder(), copy, std::filesystem::copy_options::recursive);
    for (const char* file : missing) std::filesystem::remove(copy / file);
    SetResourceFolder(copy);
  }

 private:
  support::TempFolder installation;
};

}  // namespace orvessa
