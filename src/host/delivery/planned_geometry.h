#pragma once

#include <memory>
#include <string>

#include "content/update/game_download_plan.h"
#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// Adds a GLB to a plan with its companion and every picture that it names. It fetches the companion to learn them.
Task<> AddGeometry(std::shared_ptr<GameDownloadPlan> plan, std::shared_ptr<ContentDeliverySession> session,
                   std::string job, std::string geometryPath, CancelToken token);

// Adds a region's index, its chunk catalog and the chunks within `margin` of the position. Returns the number of
// chunks.
Task<int> AddRegion(std::shared_ptr<GameDownloadPlan> plan, std::shared_ptr<ContentDeliverySession> world,
                    std::string job, std::string regionPath, Vec3 position, double margin, CancelToken token);

}  // namespace orvessa
