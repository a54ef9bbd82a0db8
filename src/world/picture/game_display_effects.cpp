/*
 * Multiplies a base light by settings, sky, weather and an optional grade, and writes the product
 * to the scene. Step compares revision numbers, so that the light is computed again only after a
 * change. A copy of the last product lets WatchLighting recognise values written by other code.
 * The same settings also feed the picture pass, the haze and the backlight.
 */
#include "world/picture/game_display_effects.h"

#include "runtime/log.h"
#include "world/picture/color_vision_correction.h"
#include "world/sky/world_environment.h"

namespace orvessa {
namespace {

using Settings = GameDisplaySettings;

constexpr float GammaLiftAtFull = 0.5f, WarmGreenCut = 0.22f, WarmBlueCut = 0.65f, ChannelMixerLimit = 2;
constexpr double WatchSeconds = 0.5;

Vec3 Linear(Vec3 shown) { return ToLinear(Shade(shown)); }
// The factor is linear but the colour is encoded for the screen, so it is decoded, multiplied and
// encoded again.
Color Scaled(Color color, Vec3 linearFactor) { return ToScreen(ToLinear(color) * Vec4(linearFactor, 1)); }

}  // namespace

GameDisplayEffects::GameDisplayEffects(Engine& engine, WorldEnvironment& environment, const Surroundings& light)
    : engine(engine),
      environment(environment),
      scene(engine.drawing.surroundings),
      base(light),
      backlight(engine.device),
      settingsChanges(Settings::Changed().Subscribe([this] { Apply(); })),
      pauses(engine.pauseChanged.Subscribe([this](bool paused) { OnPause(paused); })) {
  // The light shines along its own +z axis; the global below is negated and so points to the sun.
  environment.sky.baseLightForward = base.sun.rotation * Vec3(0, 0, 1);
  engine.drawing.globals.Set(PropertyId("_EveningSun"), Vec4(-environment.sky.baseLightForward, 0));
  // Must precede Apply: ApplyLighting reads the scene's flatAmbient to decide whether to write the
  // ambient colour, and never sets it itself.
  scene.flatAmbient = base.flatAmbient;
  scene.ambient = base.ambient;
  Apply();
}

GameDisplayEffects::~GameDisplayEffects() {
  LogFailure("OVDisplay save", [] { Settings::FlushIfDue(true); });
  // MobileRenderBudget decides whether the sun casts shadows. Its current choice is copied first,
  // or restoring the whole sun would undo it.
  base.sun.castsShadows = scene.sun.castsShadows;
  scene.sun = base.sun;
  scene.ambient = base.ambient;
  scene.probe = base.probe;
  engine.drawing.picture = {};
  environment.fog.hazeStrength = 1;
}

void GameDisplayEffects::Step() {
  // Apply includes the lighting, so a change of sky or weather in the same frame needs no second
  // call.
  if (Settings::Revision() != appliedRevision)
    Apply();
  else if (environment.sky.Revision() != appliedSkyRevision || environment.weather.Revision() != appliedWeatherRevision)
    ApplyLighting();
  WatchLighting();
  Settings::FlushIfDue(false);
  backlight.Pump();
}

void GameDisplayEffects::Apply() {
  // Stored so that Step does not repeat what the subscription has already applied.
  appliedRevision = Settings::Revision();
  ApplyLighting();
  environment.fog.hazeStrength = Settings::Effective().haze;
  ApplyPicture();
  backlight.Request(Settings::WindowBrightness());
}

void GameDisplayEffects::ApplyLighting() {
  const Settings::Picture& picture = Settings::Effective();
  const WorldSky::Light& sky = environment.sky.SceneLight();
  const WorldWeather& weather = environment.weather;
  const LightGrade graded = sky.drives && grade ? grade() : LightGrade{};
  appliedSkyRevision = environment.sky.Revision();
  appliedWeatherRevision = weather.Revision();

  scene.sun.intensity = base.sun.intensity * picture.sun * sky.intensity * weather.SunScale();
  scene.sun.shadowStrength = base.sun.shadowStrength * picture.shadowStrength;
  // The sky's tint multiplies the encoded colour, the grade the linear one.
  scene.sun.color = Scaled(Shade(Rgb(base.sun.color) * sky.tint), graded.sun);
  scene.sun.rotation = sky.drives ? sky.rotation : base.sun.rotation;

  const Vec3 ambient = Linear(sky.ambientTint) * graded.ambient * picture.ambient * weather.AmbientScale();
  if (scene.flatAmbient) scene.ambient = Scaled(base.ambient, ambient);
  for (std::size_t i = 0; i < scene.probe.size(); ++i) scene.probe[i] = base.probe[i] * ambient;
  // Must follow the last write above, since WatchLighting takes a difference from this copy for a
  // write by other code.
  applied = scene;
}

// The pass over the whole picture runs only while a setting needs it.
void GameDisplayEffects::ApplyPicture() {
  const Settings::Picture& picture = Settings::Effective();
  Mat3 mixer = ColorVisionCorrection(Settings::EffectiveVision());
  for (int column = 0; column < 3; ++column)
    mixer[column] = glm::clamp(mixer[column], -ChannelMixerLimit, ChannelMixerLimit);
  // Warmth darkens green and blue and leaves red alone: at warmth 0.5 the filter is {1, 0.89,
  // 0.675}.
  engine.drawing.picture = {.on = Settings::NeedsPostProcessing(),
                            .exposure = picture.exposure,
                            .contrast = picture.contrast,
                            .filter = {1, 1 - WarmGreenCut * picture.warmth, 1 - WarmBlueCut * picture.warmth},
                            .saturation = picture.saturation,
                            .mixer = mixer,
                            .shadowLift = GammaLiftAtFull * picture.shadowDetail};
}

// Only values that differ from the last ones written are taken as the new base: taking our own product would brighten
// the scene on every call.
void GameDisplayEffects::WatchLighting() {
  if (engine.frame.now < nextWatch) return;
  nextWatch = engine.frame.now + WatchSeconds;
  bool overwritten = false;
  const auto take = [&](auto& into, const auto& found, const auto& written) {
    // Exact comparison is enough, because `applied` is a plain copy of the scene. If a base of 2
    // was written as 3 and other code sets 4, the base becomes 4 and Apply writes 6.
    if (found == written) return;
    into = found;
    overwritten = true;
  };
  take(base.sun.intensity, scene.sun.intensity, applied.sun.intensity);
  take(base.flatAmbient, scene.flatAmbient, applied.flatAmbient);
  take(base.ambient, scene.ambient, applied.ambient);
  take(base.probe, scene.probe, applied.probe);
  if (!overwritten) return;
  // The message appears once, but the settings are applied again after each overwrite.
  if (!std::exchange(reportedOverwrite, true))
    LogInfo("[OVDisplay] scene lighting was overwritten after start; picture settings applied again");
  Apply();
}

void GameDisplayEffects::OnPause(bool paused) {
  if (paused)
    Settings::FlushIfDue(true);
  else
    backlight.WriteAgain();
}

}  // namespace orvessa
