#pragma once

#include <functional>

#include "engine/render/drawing.h"
#include "world/sky/sky_bodies.h"
#include "world/sky/sky_clouds.h"

namespace orvessa {

class WorldWeather;

// The sky through the game's day. Clouds and bodies move in every frame; colours and light are worked out once a
// second.
class WorldSky {
 public:
  // Changes that the sky makes to the scene's light. The numbers are factors on the scene's own values.
  struct Light {
    bool drives = false;  // otherwise the scene keeps its own light
    Quat rotation{};
    float intensity = 1;
    Vec3 tint{1}, ambientTint{1};
  };
  // Shares of day, golden hour and night, each from 0 to 1. They overlap.
  struct Hour {
    float day = 1, golden = 0, night = 0;
  };

  WorldSky(Values& globals, const WorldWeather& weather);

  // Sets the textures of the sky's material, which may be null.
  void Configure(Material* sky);
  void Tick(double now);
  void Disable();

  Vec3 SunDirection() const { return forBodies.sun; }
  // `body`: 0 for the sun, 1 for the giant, anything else for the ice moon.
  Vec3 BodyDirection(int body) const;
  // The minute of the game's day that is shown; below 0 when none is known.
  float Minute() const { return previewMinute >= 0 ? previewMinute : clock ? clock() : -1; }
  // True when the colours are those of the preview's minute.
  bool ShowsPreview() const { return forBodies.minute == previewMinute; }
  bool ShowsWeather() const;  // true when the colours match the current clouds
  const Hour& Now() const { return hour; }
  float Night() const { return hour.night; }
  float CloudShadowStrength() const { return shadowStrength; }

  Vec3 Zenith(Vec3 fog) const;
  Vec3 FogTint() const { return fogTint; }  // on the horizon
  Vec3 WorldFogTint() const { return glm::mix(Vec3(1), fogTint, 0.3f); }

  const Light& SceneLight() const { return light; }
  int Revision() const { return revision; }  // counts the changes of SceneLight

  // Returns the minute of the game's day, or a value below 0. Without a clock the sky stands still.
  std::function<float()> clock;
  float previewMinute = -1;  // for developers
  // Direction in which the scene's own light travels. The sun is highest on the side that it comes from.
  Vec3 baseLightForward = Turn({45, -30, 0}) * Vec3(0, 0, 1);

  SkyBodies bodies;
  SkyClouds clouds;

 private:
  struct Moment;

  void Evaluate(double now);
  void PaintAir(const Moment& moment);
  void PaintClouds(const Moment& moment, double now);
  void PaintGlow(const Moment& moment);
  Light LightOf(const Moment& moment) const;
  void Publish(const Light& next);

  Values& globals;
  const WorldWeather& weather;
  Ref<Material> boundSky;
  bool hasCloudTexture = false, hasBodyTextures = false;

  bool configured = false, cloudy = false, cycle = false;
  double nextStep = 0;
  SkyBodies::Sky forBodies;
  Hour hour;
  Vec3 zenithDay, climateZenith, climateBand, fogTint{1};
  float shadowStrength = 0, shownOvercast = 0;
  Light light;
  int revision = 0;
};

}  // namespace orvessa
