/*
 * Adds script commands that preview the hour, weather and sea, count tracks and set the camera's
 * distance. The previews are set when the command runs, and a wait then holds the script until the
 * scene shows them.
 */
#include "app/sky_commands.h"

#include "client/client_features.h"
#include "effects/tracks/actor_tracks.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

float Number(std::string_view line, std::size_t index = 0) {
  const std::vector<std::string_view> words = Split(line, ' ');
  const std::optional<double> number = index < words.size() ? ParseDouble(words[index]) : std::nullopt;
  if (!number) throw FormatError("A number is expected");
  return float(*number);
}

}  // namespace

void AddSkyCommands(InputScript& script, ClientFeatures& f) {
  WorldEnvironment& around = f.scenery.environment;
  script.AddCommand("minute", [&](std::string_view line) {
    around.sky.previewMinute = Number(line);
    // A negative number is stored like any other, but nothing is waited for; `weather` and `sea`
    // do the same.
    if (Number(line) >= 0) script.WaitUntil("the hour", [&] { return around.sky.ShowsPreview(); });
  });
  script.AddCommand("weather", [&](std::string_view line) {
    around.weather.preview = int(Number(line));
    if (Number(line) >= 0)
      script.WaitUntil("the weather", [&] { return around.weather.Settled() && around.sky.ShowsWeather(); });
  });
  script.AddCommand("sea", [&](std::string_view line) {
    // The script gives a percentage: 50 becomes 0.5.
    around.sea.preview = Number(line) / 100;
    if (Number(line) >= 0) script.WaitUntil("the sea", [&] { return around.sea.Roughness() == around.sea.preview; });
  });
  script.AddCommand("tracks", [&](std::string_view line) {
    // "rings 3" waits for three ripples. With any other first word the footprints are counted.
    script.WaitUntil("tracks", [&f, rings = line.starts_with("rings"), least = int(Number(line, 1))] {
      return (rings ? int(f.tracks->ripples.Rings().size()) : f.tracks->footprints.Alive()) >= least;
    });
  });
  script.AddCommand("zoom", [&](std::string_view line) { f.view.Orbit().JumpToDistance(Number(line)); });
}

}  // namespace orvessa
