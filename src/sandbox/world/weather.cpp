// The weather over the land: a cycle of four hours that begins with fair weather.
#include <array>

#include "sandbox/packets/actor_packets.h"
#include "sandbox/world/world.h"
#include "state/world/weather_traits.h"

namespace orvessa::sandbox {
namespace {

using enum WeatherKind;

// One stretch of the cycle. Both regions change at the same minute, each to its own kind.
struct Spell {
  int minutes;
  WeatherKind lowland, pass;
};
// The minutes add up to 240, the length of a round, and have to go on doing so: Tell starts a
// round RoundMinutes after the one before and lays the spells end to end, so another sum would
// make successive forecasts disagree.
constexpr std::array<Spell, 9> Round{{{35, Clear, LightSnow},
                                      {8, Cloudy, Snow},
                                      {12, Rain, Blizzard},
                                      {60, Clear, Clear},
                                      {10, Drizzle, LightSnow},
                                      {12, Storm, Blizzard},
                                      {8, Rain, Snow},
                                      {15, Cloudy, Cloudy},
                                      {80, Clear, Clear}}};
constexpr int RoundMinutes = 240, ColdNorthOf = -3 * 32768;
constexpr float SnowInThePass = 0.6f;

std::optional<WeatherKind> KindNamed(std::string_view command) {
  for (int kind = 0; kind < WeatherKindCount; ++kind) {
    if (TraitsOf(WeatherKind(kind)).command == command) return WeatherKind(kind);
  }
  return {};
}

class Weather final : public Feature {
 public:
  explicit Weather(World& world) : Feature(world) {
    // "weather rain" keeps that kind; "weather" alone returns to the cycle.
    world.OnCommand("weather", [this](const Command& command) {
      const std::optional<WeatherKind> named = KindNamed(command.Word(0, ""));
      if (!named && !command.words.empty()) throw ArgumentError("There is no such weather");
      // An empty value frees the cycle again. Forgetting what was told makes the next Tick send
      // the new forecast.
      held = named;
      told.clear();
    });
    // "date SECONDS" sets the time since 1970, which decides season, clouds, the moon's phase and the giant.
    world.OnCommand("date", [this](const Command& command) {
      // Only the difference from the world's clock is kept, so time runs on from the given moment.
      clockOffset = FromUnix(command.Number(0)) - this->world.Utc();
      Populate();
    });
  }

  // Anchors the cycle at the present minute, so it starts again with its first spell, also after a
  // change of date.
  void Populate() override {
    firstMinute = Millis() / 60'000;
    told.clear();
  }
  void Entered(Actor& player) override { Tell(player); }
  // Without this, Tell would find the old entry when he returns within the same round, and send
  // him nothing.
  void Leaving(Actor& player) override { told.erase(player.Id()); }

  void Tick() override {
    for (auto& [id, actor] : world.Actors()) {
      if (actor.tell) Tell(actor);
    }
  }

 private:
  struct Forecast {
    bool inThePass;
    std::int64_t round;
    bool operator==(const Forecast&) const = default;
  };

  std::int64_t Millis() const { return (world.Utc() + clockOffset - FromUnix(0)) / (TicksPerSecond / 1000); }

  // Sends the part of the forecast that the player does not know yet, always one cycle ahead.
  void Tell(const Actor& player) {
    // Rounds count from firstMinute: 250 minutes after it, 250 / 240 gives round 1, whose first
    // segment starts at minute 240.
    const Forecast forecast{player.body.position.y < ColdNorthOf, (Millis() / 60'000 - firstMinute) / RoundMinutes};
    if (const auto known = told.find(player.Id()); known != told.end() && known->second == forecast) return;
    told[player.Id()] = forecast;

    WeatherTimeline timeline;
    timeline.areaId = forecast.inThePass ? 2 : 1;
    timeline.revision = ++revision;
    timeline.serverUtcMillis = Millis();
    timeline.winter = forecast.inThePass ? 1 : 0;
    timeline.snowCover = forecast.inThePass ? SnowInThePass : 0;
    std::int64_t minute = firstMinute + forecast.round * RoundMinutes;
    // Two rounds make 18 segments. The next forecast is due when the second of them begins, so the
    // player's timeline does not run out.
    for (; timeline.count < 2 * std::ssize(Round); ++timeline.count) {
      const Spell& spell = Round[timeline.count % Round.size()];
      const WeatherKind kind = held.value_or(forecast.inThePass ? spell.pass : spell.lowland);
      timeline.segments[timeline.count] = {
          .startMinute = minute, .minutes = spell.minutes, .kind = kind, .intensity = TraitsOf(kind).intensity};
      minute += spell.minutes;
    }
    player.Tell(packets::Weather(timeline));
  }

  // Replaces the kind in both regions, while the lengths of the spells and the snow cover stay as
  // they are.
  std::optional<WeatherKind> held;
  UtcTicks clockOffset = 0;
  std::int64_t firstMinute = 0;
  std::int32_t revision = 0;
  std::map<std::int32_t, Forecast> told;
};

}  // namespace

void AddWeather(World& world) { world.Add<Weather>(); }

}  // namespace orvessa::sandbox
