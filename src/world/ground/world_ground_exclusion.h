#pragma once

#include <span>
#include <vector>

#include "engine/scene/component.h"
#include "runtime/bytes.h"
#include "settings/base.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

// Marks a node of the world, with all below it, as something that nobody stands on and the camera goes through.
class WorldGroundExclusion : public Component {
 public:
  // The indices of the nodes whose extras say so. Any thread. DataError for a damaged JSON chunk.
  static std::vector<int> NonCollidingNodes(ByteSpan glb, const CancelToken& token = {});
  // `instance` is what Instantiate gave. Gives how many nodes were newly marked.
  static int Apply(const gltf::Import& import, SceneObject& instance, std::span<const int> nodes);
  static bool Excluded(const Component& renderer);
};

}  // namespace orvessa
