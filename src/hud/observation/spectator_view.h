#pragma once

#include <vector>

#include "controls/movement/movement.h"
#include "hud/observation/observation_status.h"

namespace engine {
class Renderer;
}

namespace orvessa {

// While the player watches, his body is hidden and the stick moves the camera.
class SpectatorView {
 public:
  static constexpr float FarthestCamera = 60, LeastPitch = 12;
  static constexpr double SpectatorRehideSeconds = 0.5;  // interval for hiding equipment that was put on meanwhile

  explicit SpectatorView(Movement& movement) : m(movement) {}

  // Once a frame. Null: there is nothing to show.
  void UpdateSpectator(const ObservationStatus* status);

 private:
  void EnterSpectator();
  void ExitSpectator();
  void ApplySpectatorView(const ObservationStatus& status);
  void HideSpectatorBody();
  void ShowSpectatorBody();

  Movement& m;
  std::optional<std::int64_t> revision;  // last one applied; nullopt while the player does not watch
  double rehideAt = 0;
  std::vector<Ref<Renderer>> hidden;
};

}  // namespace orvessa
