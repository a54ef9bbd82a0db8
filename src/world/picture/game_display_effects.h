#pragma once

#include <functional>

#include "settings/graphics/game_display_settings.h"
#include "world/picture/base_light.h"
#include "world/picture/screen_backlight.h"

namespace engine {
class Engine;
}

namespace orvessa {

class WorldEnvironment;

// Applies the player's picture settings, and is the only writer of the scene's light. It always writes the base light
// times sky, weather and settings, so that writing twice changes nothing. A value written by other code becomes the new
// base.
class GameDisplayEffects {
 public:
  GameDisplayEffects(Engine& engine, WorldEnvironment& environment, const Surroundings& light);
  // Restores the scene's base light.
  ~GameDisplayEffects();

  // Once a frame, after the environment.
  void Step();

  // Additional factor on the base light while the sky controls the light. Optional.
  std::function<LightGrade()> grade;

 private:
  void Apply();
  void ApplyLighting();
  void ApplyPicture();
  void WatchLighting();
  void OnPause(bool paused);

  Engine& engine;
  WorldEnvironment& environment;
  Surroundings& scene;
  Surroundings base, applied;
  int appliedRevision = -1, appliedSkyRevision = -1, appliedWeatherRevision = -1;
  double nextWatch = 0;
  bool reportedOverwrite = false;
  ScreenBacklight backlight;
  Subscription settingsChanges, pauses;
};

}  // namespace orvessa
