#pragma once

#include <string>
#include <vector>

#include "content/cache/delivered_file.h"
#include "support/temp_folder.h"

namespace orvessa {

DeclaredFile StoreFile(const support::TempFolder& folder, const std::string& root, std::string path, ByteSpan content);

/// The flag as an old NPC of two surfaces, with the pictures of its materials.
struct OldNPCPackage {
  OldNPCPackage(const support::TempFolder& folder, std::string root);

  std::string Index() const;
  /// Writes this index, and returns its hash.
  std::string Write(const std::string& index) const;

  const support::TempFolder& folder;
  const std::string root;
  std::vector<DeclaredFile> files;  // the model first
  std::string imagesHash;           // of the pictures' manifest
};

}  // namespace orvessa
