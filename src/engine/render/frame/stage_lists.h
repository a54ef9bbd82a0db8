#pragma once

#include <vector>

namespace engine {

class DetailGroup;
class Renderer;

// Running components that are culled together, in no order.
struct StageLists {
  std::vector<Renderer*> renderers;
  std::vector<DetailGroup*> detailGroups;
  bool changed = false;  // a component was added
};

}  // namespace engine
