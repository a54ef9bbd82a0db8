#pragma once

#include <memory>
#include <string>

#include "runtime/collections.h"
#include "runtime/task.h"
#include "world/regions/region_streaming_catalog.h"

namespace orvessa {

class ContentDeliverySession;

// A region's index and its chunk catalog, from the same signed job.
struct PreparedRegionStreaming {
  Bytes regionBytes;
  Snapshot<RegionStreamingCatalog> catalog;
};

struct RegionStreamingFiles {
  // Returns the part before the last '/' of the path of a region's index. DataError without one.
  static std::string FolderOf(const std::string& regionPath);
  static Task<PreparedRegionStreaming> Open(std::shared_ptr<ContentDeliverySession> session, std::string jobId,
                                            std::string regionPath, CancelToken token);
};

}  // namespace orvessa
