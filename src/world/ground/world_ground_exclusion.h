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

// Marks a node of the world and everything below it as no ground and no obstacle for the camera.
class WorldGroundExclusion : public Component {
 public:
  // Returns the indices of the nodes that their extras mark so. Any thread. DataError for a damaged JSON chunk.
  static std::vector<int> NonCollidingNodes(ByteSpan glb, const CancelToken& token = {});
  // `instance` is the result of Instantiate. Returns how many nodes were newly marked.
  static int Apply(const gltf::Import& import, SceneObject& instance, std::span<const int> nodes);
  static bool Excluded(const Component& renderer);
};

}  // namespace orvessa
