/*
 * Updates the sky, fog, weather, floating particles, sea, glows and lamps once a frame, each group
 * as a step that is measured under its own name. The order matters: the fog asks the sky for its
 * tints and writes colours that PaintWorldAir then reads, and its result becomes the camera's far
 * plane before the later steps use the camera. Disable switches the parts off together, with the
 * fog's state standing for all of them.
 */
#include "world/sky/world_environment.h"

#include "engine/render/camera.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "world/sky/world_air.h"

namespace orvessa {
namespace {

template <class F>
void Step(std::string_view name, F&& step) {
  const auto scope = GamePerformance::Measure(name);
  RunStep(name, step);
}

}  // namespace

// Members are built in the order of their declaration. The weather takes serverWeather, the sky
// takes the weather, and the fog takes both sky and weather, so that order in the class must be
// kept.
WorldEnvironment::WorldEnvironment(Engine& engine, const Clock& clock)
    : serverWeather(clock),
      weather(engine.drawing, serverWeather),
      motes(engine.drawing),
      sky(engine.drawing.globals, weather),
      fog(engine.drawing, sky, weather),
      sea(engine, weather),
      glows(engine.drawing),
      lamps(engine.drawing.globals),
      frame(engine.frame),
      drawing(engine.drawing) {}

void WorldEnvironment::Tick(Camera& camera, Vec3 focus) {
  const auto seconds = float(frame.delta);
  const WeatherState& state = weather.State();
  Step("Camera.Fog", [&] {
    sky.Tick(frame.now);
    // The eye is the camera itself, not `focus`: whether the picture is under water depends on
    // where it is seen from, while the tile follows `focus`.
    camera.farPlane = fog.Tick(focus, seconds, GameGraphicsSettings::CameraDrawDistance(), camera.Owner().Position());
    PaintWorldAir(drawing.globals);
  });
  Step("Camera.Weather", [&] {
    weather.Tick(&camera, focus, seconds, frame.now);
    TickMotes(camera, focus);
  });
  Step("Camera.Sea", [&] { sea.Tick(focus, seconds, frame.now); });
  Step("Camera.Glows", [&] {
    glows.Draw(&camera, {state.covered, state.overcast, sky.Night()}, frame.now);
    lamps.Tick(focus + GroundAhead(camera, 2.5f), Darkness());
  });
  // In fair weather the shaders skip all of these effects.
  drawing.SwitchGlobal("_GLOOM", Darkness() > 0 || state.rain > 0 || state.wetness > 0 || state.snowCover > 0);
  drawing.SwitchGlobal("_GLOBES", sky.bodies.Shown() && (sky.bodies.MoonUp() || sky.bodies.GiantUp()));
}

void WorldEnvironment::TickMotes(Camera& camera, Vec3 focus) {
  const WeatherState& state = weather.State();
  if (!state.active) return motes.Disable();
  motes.Fade(WorldMotes::Choose(state, sky.Night()), float(frame.delta));
  motes.Draw(state, sky.Night(), camera, focus, GameGraphicsSettings::EffectiveWeather(), frame.now);
}

// Takes the stronger of night and rain clouds. The fourth power keeps dusk weak at first: half
// daylight gives only 0.06. Clouds count from an overcast of 0.7 and reach at most 0.3.
float WorldEnvironment::Darkness() const {
  const float rainClouds = glm::smoothstep(0.7f, 1.0f, weather.State().overcast);
  return std::max(std::pow(1 - sky.Now().day, 4.0f), 0.3f * rainClouds);
}

void WorldEnvironment::Disable() {
  // The fog becomes active with its first Tick, so this returns at once if nothing has run since
  // the last Disable.
  if (!fog.Active()) return;
  fog.Disable();
  sky.Disable();
  weather.Disable();
  motes.Disable();
  sea.Disable();
  glows.Disable();
  // The lamps have no Disable here; a tick with no darkness takes its place.
  lamps.Tick({}, 0);
}

}  // namespace orvessa
