#pragma once

#include "land/tile_model.h"
#include "modelling/job_folder.h"

namespace modelling::land {

/// Writes a GLB for each cell into `folder`, and the region's index and catalog beside them.
void WriteChunks(const TileModel& model, JobFolder& role, Job& job, const std::string& folder);

}  // namespace modelling::land
