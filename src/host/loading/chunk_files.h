#pragma once

#include <memory>
#include <span>
#include <string>

#include "host/interest/residency_ranking.h"
#include "host/loading/circle_preparation.h"
#include "runtime/task.h"

namespace orvessa {

class WorldChunkFilePrefetch;

// Fetches the files of the chunks that a pass is about to build, the most urgent first, while the first are built.
class ChunkFiles final : public MainTasks {
 public:
  ChunkFiles(const StreamState& stream, CirclePreparation& circle) : stream(stream), circle(circle) {}
  ~ChunkFiles() { StopTasks(); }

  // Downloads while the returned subscription exists. Afterwards, loaders that still wait download their files
  // themselves.
  Subscription StartNetworkChunkPrefetch(std::span<const NetworkBudgetOwner> owners,
                                         const WorldResidencyBudgetPlan& selected, const CancelToken& token);
  Task<> NetworkChunkFilesReady(const std::string& job, const std::string& chunk, const CancelToken& token) const;

 private:
  Task<> ObserveNetworkChunkPrefetch(std::shared_ptr<WorldChunkFilePrefetch> prefetch,
                                     std::shared_ptr<ContentDeliverySession> session);

  const StreamState& stream;
  CirclePreparation& circle;
  std::shared_ptr<WorldChunkFilePrefetch> current;
};

}  // namespace orvessa
