#pragma once

#include <string>
#include <vector>

#include "host/models/model_lookup.h"
#include "state/world/equipment_appearance.h"

namespace orvessa {

// The models that dressing one player will need: weapons first, each once, twelve at most.
struct AppearancePrefetchPlan {
  // DataError for a binding that breaks the rules.
  static Task<AppearancePrefetchPlan> Resolve(WeaponLookup weapons, ArmorLookup armor, std::string profile,
                                              EquipmentAppearance appearance, CancelToken token);

  std::vector<std::string> models;
  int missingBindings = 0;  // items without a model
};

}  // namespace orvessa
