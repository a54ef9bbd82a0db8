#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "diagnostics/inspection/collision_actor_catalog.h"
#include "diagnostics/inspection/collision_streaming.h"
#include "runtime/task.h"

namespace orvessa {

class ContentDeliverySession;

struct CollisionCellProgress {
  int readyFiles = 0, totalFiles = 0;
};

struct CollisionCellFiles {
  using Paths = std::map<std::string, std::string>;

  // Downloads every file that a cell needs, one after the other, and returns their paths by their names in the
  // documents. After a failure, the files that have arrived are kept. `progress` may be empty, and is called on
  // workers.
  static Task<Paths> Ensure(std::shared_ptr<ContentDeliverySession> session, std::string jobID,
                            std::string indexRelative, Snapshot<CollisionStreamingIndex> index,
                            Snapshot<CollisionActorCatalog> catalog, int cellIndex,
                            CollisionActorRepresentation representation, CancelToken token,
                            std::function<void(CollisionCellProgress)> progress = {});
};

}  // namespace orvessa
