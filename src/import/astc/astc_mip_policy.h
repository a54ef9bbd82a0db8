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

// Far chunks come without their largest texture levels; when the player comes near they get them, one chunk at a time.
// Process-wide, main thread.
struct ASTCMipPolicy {
  static constexpr int FarSkipLevels = 2;
  static constexpr double UpgradeLead = 24, CloseRadius = 20;  // metres
  static constexpr double SecondsAfterFailure = 5;

  // Imports that are started while the scope lives leave out so many levels.
  [[nodiscard]] static FlowLocal<int>::Scope Use(int levels);
  static int CurrentSkip();

  // It is forgotten when the add-on or the parent is gone.
  static void Register(std::weak_ptr<ASTCProfileImportAddon> addOn, Ref<SceneObject> parent);
  static int ReducedChunks();
  // Once in a frame. Under memory pressure only what is close is upgraded.
  static void Pump(Vec3 position, float radius, bool memoryPressure);
};

}  // namespace orvessa
