#pragma once

#include "models/container/ov_model_data.h"
#include "runtime/cancel.h"

namespace orvessa {

// "OVM1", our own model container: nodes, meshes as the GPU takes them, skins, materials and curves in one file.
struct OVModelFormat {
  enum class BakedTables { Skip, Include };

  // DataError, beginning with "OVM: ", for the first rule that is broken. Any thread.
  static OVModelData Parse(ByteSpan file, const CancelToken& token = {}, BakedTables baked = BakedTables::Skip);
};

}  // namespace orvessa
