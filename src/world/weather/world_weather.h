#pragma once

#include <array>
#include <optional>

#include "protocol/localization.h"
#include "world/weather/precipitation.h"
#include "world/weather/server_weather.h"
#include "world/weather/weather_voice.h"

namespace orvessa {

// The weather around the player. Once a second it reads the server's timeline or, without one, the climate; in every
// frame the shown weather moves a little towards that.
class WorldWeather {
 public:
  // For developers, who choose one by its place here.
  struct Preview {
    const char* name;
    WeatherKind kind;
    float intensity;
  };
  static constexpr std::array Previews{
      Preview{L::N("Ясно"), WeatherKind::Clear, 0}, Preview{L::N("Дождь"), WeatherKind::Rain, 0.7f},
      Preview{L::N("Гроза"), WeatherKind::Storm, 1}, Preview{L::N("Снег"), WeatherKind::Snow, 0.85f},
      Preview{L::N("Метель"), WeatherKind::Blizzard, 1}};
  static constexpr int NoPreview = -1;

  WorldWeather(Drawing& drawing, const ServerWeather& server);

  // `focus` is where the player stands. Calls Disable without a camera and while the player has switched weather off.
  void Tick(Camera* camera, Vec3 focus, float seconds, double now);
  void Disable();
  // Sets the sky's colours, which wet ground reflects.
  void SetSky(Vec3 horizon, Vec3 zenith) { sky = glm::mix(horizon, zenith, 0.45f); }

  const WeatherState& State() const { return state; }
  UtcTicks Now() const { return previewDate.value_or(server.UtcNow()); }
  UtcTicks ServerTime() const { return server.UtcNow(); }  // ignores the preview
  // True when precipitation and clouds have reached their targets.
  bool Settled() const;
  // Always false: the positions of puddles are not known yet.
  bool InPuddle(Vec3) const { return false; }
  const WeatherVoice& Voice() const { return voice; }

  // Factors on the scene's light. The revision counts their changes.
  float SunScale() const { return sunScale; }
  float AmbientScale() const { return ambientScale; }
  int Revision() const { return revision; }

  // One of Previews, and the last for a higher number; it all comes twelve times as fast.
  int preview = NoPreview;
  // For developers: a fixed time, for which the server's weather is ignored.
  std::optional<UtcTicks> previewDate;

 private:
  // Targets set by the last call of Schedule.
  struct Targets {
    float rain = 0, blizzard = 0, overcast = 0;
    bool storm = false, snow = false, melting = false;
    int preview = NoPreview;
    std::optional<int> snowRegion, serverGeneration;
  };

  void Schedule(Vec3 focus, double now);
  void UpdateSnowCover(const WorldClimate::Weather& weather, UtcTicks utc, int tile);
  void Ease(float seconds);
  void ProbeCover(Vec3 focus);
  Vec2 Wind(double now) const;
  void UpdateLight();
  void PushGlobals(WeatherQuality quality, double now);

  Drawing& drawing;
  const ServerWeather& server;
  WorldClimate climate;
  WeatherState state;
  Targets target;
  Lightning lightning;
  Precipitation precipitation;
  WeatherVoice voice;

  double nextSchedule = 0, nextProbe = 0;
  UtcTicks scheduledAt = 0;
  bool coverCandidate = false;
  Vec2 windDirection{0, 1};
  Vec3 sky{0.5f, 0.55f, 0.62f};
  float sunScale = 1, ambientScale = 1;
  int revision = 0;
};

// Direction in which the wind of a place blows. It turns once a day.
Vec2 WindDirectionAt(int place, UtcTicks utc);

}  // namespace orvessa
