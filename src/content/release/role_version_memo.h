#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "content/release/game_release_snapshot.h"
#include "runtime/files.h"

namespace orvessa {

// Remembers across runs which version each role manifest declares: validating a large manifest would otherwise delay
// every start. What another build of the program wrote is ignored.
class RoleVersionMemo {
 public:
  RoleVersionMemo(FilePath path, std::string build);

  // A decoder for any thread that asks `decoder` only about manifests that are new. It may outlive the memo.
  RoleVersionDecoder Wrap(RoleVersionDecoder decoder) const;

 private:
  class Table;
  std::shared_ptr<Table> table;
};

}  // namespace orvessa
