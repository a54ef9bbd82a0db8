#pragma once

#include "engine/device/stored_vault.h"
#include "runtime/files.h"

namespace engine {

/// A file that is encrypted with the key from a second one, both readable for this user only.
class FileVault final : public StoredVault {
 public:
  /// The folder is the vault's own; it is made when the first account is saved.
  explicit FileVault(FilePath folder) : folder(std::move(folder)) {}

  void Reset() override;

 private:
  Secret Load() override;
  void Store(const Secret& text) override;
  Secret ReadKey() const;
  void WritePrivately(const FilePath& name, ByteSpan content, Existing existing) const;

  FilePath folder;
};

}  // namespace engine
