#pragma once

#include <vector>

namespace engine {

class DetailGroup;
class Renderer;

// The running components that are looked at together, in no order.
struct StageLists {
  std::vector<Renderer*> renderers;
  std::vector<DetailGroup*> detailGroups;
  bool changed = false;  // one has come
};

}  // namespace engine
