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

// Makes the player's picture settings visible, and is the only one who writes the scene's light: always the base times
// sky, weather and settings, so that doing it twice changes nothing. What somebody else writes becomes the new base.
class GameDisplayEffects {
 public:
  GameDisplayEffects(Engine& engine, WorldEnvironment& environment, const Surroundings& light);
  // Gives the scene its base back.
  ~GameDisplayEffects();

  // Once a frame, after the environment.
  void Step();

  // A further factor on the base while the sky drives the light. Unset, there is none.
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
