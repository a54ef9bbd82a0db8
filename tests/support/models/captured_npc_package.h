#pragma once

#include <functional>
#include <string>

#include "support/temp_folder.h"

namespace orvessa {

/// One group of packaged NPCs: each is the flag in the cloth of the captured bank. The first has its clips in files of
/// their own.
struct CapturedNPCPackage {
  /// Writes the package and returns the hash of its manifest, which `change` may spoil first.
  std::string Write(const support::TempFolder& folder, const std::function<void(std::string&)>& change = {}) const;

  std::string root, recoveryGroup;
  int models, images, unavailable = 0;  // the last models are unavailable
};

}  // namespace orvessa
