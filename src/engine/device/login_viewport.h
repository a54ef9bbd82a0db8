#pragma once

#include <optional>

#include "engine/math.h"

namespace engine {

/// Tells how much of the picture a keyboard leaves visible.
class LoginViewport {
 public:
  virtual ~LoginViewport() = default;

  virtual void SetActive(bool active) = 0;
  /// x: the height of the picture; y: its visible height; z: above 0 with a keyboard.
  virtual std::optional<Vec3> Bounds() = 0;
};

}  // namespace engine
