#pragma once

#include <memory>

#include "engine/math.h"
#include "engine/scene/object.h"
#include "runtime/flow.h"
#include "settings/base.h"

namespace engine {
class SceneObject;
}

namespace orvessa {

class ASTCProfileImportAddon;

// Distant chunks are loaded without their largest texture levels, and get them when the player comes near, one chunk at
// a time. Process-wide, main thread.
struct ASTCMipPolicy {
  static constexpr int FarSkipLevels = 2;
  static constexpr double UpgradeLead = 24, CloseRadius = 20;  // metres
  static constexpr double SecondsAfterFailure = 5;

  // Imports that are started while the scope exists leave out this many levels.
  [[nodiscard]] static FlowLocal<int>::Scope Use(int levels);
  static int CurrentSkip();

  // Registers a chunk for upgrades until the add-on or the parent is gone.
  static void Register(std::weak_ptr<ASTCProfileImportAddon> addOn, Ref<SceneObject> parent);
  static int ReducedChunks();
  // Called once a frame. Under memory pressure only close chunks are upgraded.
  static void Pump(Vec3 position, float radius, bool memoryPressure);
};

}  // namespace orvessa
