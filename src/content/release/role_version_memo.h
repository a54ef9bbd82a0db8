#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "content/release/game_release_snapshot.h"
#include "runtime/files.h"

namespace orvessa {

// Stores the version that each role manifest declares between runs, because validating a large manifest would delay
// every start. Entries written by another build of the program are ignored.
class RoleVersionMemo {
 public:
  RoleVersionMemo(FilePath path, std::string build);

  // Returns a decoder for any thread that calls `decoder` only for new manifests. It may outlive the memo.
  RoleVersionDecoder Wrap(RoleVersionDecoder decoder) const;

 private:
  class Table;
  std::shared_ptr<Table> table;
};

}  // namespace orvessa
