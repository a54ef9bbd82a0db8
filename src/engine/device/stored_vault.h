#pragma once

#include "engine/device/account_vault.h"
#include "runtime/errors.h"

namespace engine {

/// A vault stored as a single secret text. The derived class decides where it is kept and how it is protected.
class StoredVault : public AccountVault {
 public:
  std::string Snapshot() override;
  Secret Password(const std::string& id, const std::string& endpoint) override;
  std::string SaveVerified(const std::string& endpoint, const std::string& user, Secret password) override;
  bool SaveCharacters(const std::string& id, int world, const std::string& json) override;
  void Delete(const std::string& id) override;

 protected:
  struct KeyLostError : DataError {
    using DataError::DataError;
  };

  /// Empty when nothing was stored yet. KeyLostError, or another DataError when it is damaged.
  virtual Secret Load() = 0;
  virtual void Store(const Secret& text) = 0;

 private:
  struct Book;
  Book Open();
  void Save(const Book& book);
};

}  // namespace engine
