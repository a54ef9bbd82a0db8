/*
 * Makes up a day's weather from a hash of date, block of tiles and zone, and answers what it is at
 * a given moment. At finds the zone, takes the segment from the schedule that Day builds or has
 * cached, and lets Breathe vary its intensity; SnowCoverAt runs At over the past half day and adds
 * up the snow. DayBuilder draws from a single random sequence, so an added, dropped or moved draw
 * changes the rest of that day.
 */
#include "world/weather/world_climate.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>

#include "runtime/format.h"
#include "runtime/text_numbers.h"
#include "world/weather/weather_dice.h"

// Fused multiplication rounds differently, and would give players with some processors different weather.
#pragma clang fp contract(off)

namespace orvessa {
namespace {

using enum WeatherKind;
using Segment = WorldClimate::Segment;

constexpr int DayMinutes = WorldClimate::DayMinutes, DaysFrom1970To2000 = 10957;
constexpr UtcTicks TicksPerDay = DayMinutes * TicksPerMinute;
constexpr std::size_t MostCachedDays = 65;
constexpr std::array HotTiles{2514, 2614};

int DaysSince1970(UtcTicks utc) { return int(utc / TicksPerDay - FromUnix(0) / TicksPerDay); }

// Builds the schedule of one day. The order of the random numbers determines everything that follows.
class DayBuilder {
 public:
  DayBuilder(std::uint32_t seed, float winter) : dice{std::max(seed, 1u)}, winter(winter) {}

  void BuildHot() {
    while (t < DayMinutes) {
      const int length = int(Draw(40, 140));
      Add(length, dice.Next() < 0.2f ? Cloudy : Clear, 0);
    }
  }

  void BuildMild(ClimateZone zone) {
    // The rows are Warm, Temperate and Cool, so Temperate is row 1. Hot and Cold would fall
    // outside the table; Build sends them to the other two methods.
    static constexpr std::array<Mild, 3> Zones{
        {{0.12f, 0.03f, 220, 0.35f}, {0.6f, 0.15f, 140, 0.3f}, {0.85f, 0.3f, 120, 0.3f}}};
    const Mild& mild = Zones.at(int(zone) - int(ClimateZone::Warm));
    for (bool wet = dice.Next() < 0.25f; t < DayMinutes; wet = !wet) wet ? WetEvent(mild) : DrySpell(mild);
  }

  // Alternates blizzards and calm stretches.
  void BuildCold() {
    const std::vector<int> storms = BlizzardLengths();
    int calm = DayMinutes;
    for (const int length : storms) calm -= length;
    std::vector<int> gaps;
    float sum = 0;
    // There is one more gap than there are storms, since calm comes both first and last. With 1200
    // calm minutes and weights 0.5, 1 and 0.5, the gaps are 300, 600 and 300 minutes. Minutes lost
    // to rounding go to the last stretch.
    while (gaps.size() <= storms.size()) {
      const float weight = Draw(0.25f, 1.5f);
      gaps.push_back(int(weight * 1000));
      sum += weight;
    }
    int calmLeft = calm;
    for (std::size_t i = 0; i < storms.size(); ++i) {
      const int gap = int(float(gaps[i]) / 1000 * float(calm) / sum);
      Calm(t + gap);
      calmLeft -= gap;
      Add(storms[i], Blizzard, Draw(0.8f, 0.2f));
    }
    Calm(t + calmLeft);
  }

  std::vector<Segment> day;

 private:
  struct Mild {
    float snowChance, heavySnowChance, dryMinutes, stormChance;
  };
  struct Span {
    float least, more;
  };

  float Draw(float least, float more) { return least + more * dice.Next(); }

  // Keeps the segments in order and without holes, and cuts them off at midnight. A length below 1
  // counts as 1, so that the loops that call this advance. A neighbour of the same kind whose
  // intensity differs by less than 0.05 is merged and takes the earlier intensity: Clear from 100
  // to 150 and 30 more clear minutes become 100 to 180.
  void Add(int length, WeatherKind kind, float intensity) {
    const int end = std::min(t + std::max(length, 1), DayMinutes);
    if (!day.empty() && day.back().kind == kind && std::abs(day.back().intensity - intensity) < 0.05f)
      day.back().end = end;
    else
      day.push_back({t, end, kind, intensity});
    t = end;
  }

  // The length is drawn in a statement of its own because C++ leaves open which argument of a call
  // is evaluated first. With both draws in one call, the sequence could differ between compilers.
  void AddDrawn(WeatherKind kind, Span minutes, Span intensity) {
    const int length = int(Draw(minutes.least, minutes.more));
    Add(length, kind, Draw(intensity.least, intensity.more));
  }

  void DrySpell(const Mild& mild) {
    const int target = t + int(mild.dryMinutes * Draw(0.35f, 1.3f));
    while (t < std::min(target, DayMinutes)) {
      // Pieces last at least 8 minutes, so the spell may overrun its target: with 3 minutes left
      // it runs 5 too long.
      const int piece = std::max(std::min(int(Draw(25, 65)), target - t), 8);
      Add(piece, dice.Next() < 0.4f ? Cloudy : Clear, 0);
    }
  }

  void WetEvent(const Mild& mild) {
    if (dice.Next() < mild.snowChance * winter) {
      const bool heavy = dice.Next() < mild.heavySnowChance;
      return heavy ? AddDrawn(Snow, {40, 80}, {0.75f, 0.25f}) : AddDrawn(LightSnow, {15, 45}, {0.3f, 0.3f});
    }
    // One number picks among four ranges. Warm outside winter: below 0.35 storm, below 0.5
    // downpour, below 0.9 rain, otherwise drizzle. In winter the limits drop to 0.05, 0.2 and 0.6.
    const float storm = winter > 0 ? 0.05f : mild.stormChance, luck = dice.Next();
    if (luck < storm) return AddDrawn(Storm, {20, 30}, {0.85f, 0.15f});
    if (luck < storm + 0.15f) return Add(int(Draw(10, 20)), Downpour, 1);
    if (luck < storm + 0.55f) return AddDrawn(Rain, {15, 60}, {0.55f, 0.25f});
    AddDrawn(Drizzle, {15, 45}, {0.25f, 0.15f});
  }

  // Splits a day's blizzard minutes, 240 to 330 and up to 90 more in full winter, into storms
  // whose lengths add up to that total. The budget is far above 15, so the first pass adds a storm
  // and back() has one to read.
  std::vector<int> BlizzardLengths() {
    constexpr int Shortest = 15;
    float budget = Draw(240, 90);
    budget += winter * 90 * dice.Next();
    const int total = int(budget);
    std::vector<int> storms;
    for (int spent = 0; budget > float(spent); spent += storms.back()) {
      const int drawn = int(Draw(Shortest, 45));
      // A rest shorter than 15 minutes lengthens the last storm: with a budget of 250 and 240
      // spent, it gets 10 more. The length drawn above is then unused, but it has advanced the
      // dice.
      if (budget - float(spent) < Shortest) {
        storms.back() += total - spent;
        break;
      }
      storms.push_back(std::min(drawn, std::max(total - spent, Shortest)));
    }
    return storms;
  }

  void Calm(int end) {
    end = std::min(end, DayMinutes);
    const float clearChance = winter > 0 ? 0.06f : 0.16f;
    while (t < end) {
      int length = std::min(int(Draw(20, 40)), end - t);
      if (end - t - length < 8) length = end - t;
      // The same number also decides between Clear and Cloudy. In winter it gives Clear below
      // 0.024, Cloudy below 0.06, light snow below 0.44 and otherwise snow.
      const float luck = dice.Next();
      if (luck < clearChance)
        Add(length, luck < 0.4f * clearChance ? Clear : Cloudy, 0);
      else if (luck < clearChance + 0.38f)
        Add(length, LightSnow, Draw(0.3f, 0.25f));
      else
        Add(length, Snow, Draw(0.55f, 0.35f));
    }
  }

  WeatherDice dice;
  float winter;
  int t = 0;
};

float MeltPerMinute(ClimateZone zone, float winter) {
  switch (zone) {
    case ClimateZone::Hot: return 0.1f;
    case ClimateZone::Warm: return 0.02f;
    case ClimateZone::Temperate: return winter >= 1 ? 0.003f : winter > 0 ? 0.006f : 0.05f;
    case ClimateZone::Cool: return winter >= 1 ? 0.0015f : winter > 0 ? 0.004f : 0.05f;
    case ClimateZone::Cold: break;
  }
  return winter > 0 ? 0 : 0.002f;
}

}  // namespace

double SecondsSince1970(UtcTicks utc) { return double(utc - FromUnix(0)) / TicksPerSecond; }
double MinutesOfDay(UtcTicks utc) { return double(utc % TicksPerDay) / TicksPerMinute; }

float WorldClimate::Weather::Overcast() const {
  const WeatherTraits traits = TraitsOf(kind);
  return traits.overcast + traits.overcastGrows * std::clamp(intensity, 0.0f, 1.0f);
}

ClimateZone WorldClimate::ZoneOf(int tile) {
  if (std::ranges::count(HotTiles, tile) > 0) return ClimateZone::Hot;
  const int row = tile % 100;
  if (row < 15) return ClimateZone::Cold;
  if (row < 18) return ClimateZone::Cool;
  // From row 22 on, the column decides: 2325 is Warm, but 2125 is Temperate.
  return row < 22 || tile < 2200 ? ClimateZone::Temperate : ClimateZone::Warm;
}

// How wintry the date is, from 0 to 1. It climbs from 0.5 on 1 November, stays at 1 from December
// to February, falls from 1 on 1 March to 0.4 on the 10th, and is 0 from the 11th.
float WorldClimate::Winter(UtcTicks utc) {
  namespace calendar = std::chrono;
  const calendar::year_month_day date{calendar::sys_days(calendar::days(DaysSince1970(utc)))};
  const auto daysGone = float(unsigned(date.day()) - 1);
  if (date.month() == calendar::December || date.month() <= calendar::February) return 1;
  if (date.month() == calendar::March && daysGone < 10) return 1 - 0.6f * daysGone / 9;
  return date.month() == calendar::November ? 0.5f + 0.5f * daysGone / 30 : 0;
}

float WorldClimate::Breathe(double minutes, int start, WeatherKind kind, float intensity) {
  // The sum of the two waves, about 4 and 11 minutes long, stays within -1 and 1. Precipitation
  // thus varies between 0.56 and 1 times its intensity; 0.8 ranges from about 0.45 to 0.8.
  const double swell = 0.6 * std::sin(minutes * 1.57 + start) + 0.4 * std::sin(minutes * 0.57 + start * 0.3);
  const bool falls = TraitsOf(kind).falling != Falling::Nothing;
  return std::clamp(falls ? float(0.78 + 0.22 * swell) * intensity : intensity, 0.0f, 1.0f);
}

std::vector<Segment> WorldClimate::Build(DayKey key, float winter) {
  DayBuilder builder(WeatherHash(key.day, key.regionX * 7919 + key.regionY, int(key.zone) + 1), winter);
  if (key.zone == ClimateZone::Hot)
    builder.BuildHot();
  else if (key.zone == ClimateZone::Cold)
    builder.BuildCold();
  else
    builder.BuildMild(key.zone);
  return std::move(builder.day);
}

std::span<const Segment> WorldClimate::Day(UtcTicks utc, int tile, ClimateZone zone) {
  const DayKey key{DaysSince1970(utc) - DaysFrom1970To2000, BlockColumn(tile), BlockRow(tile), zone};
  if (const auto known = days.find(key); known != days.end()) return known->second;
  // Frees the vectors that earlier spans point to. The key needs no winter, which follows from the
  // day.
  if (days.size() >= MostCachedDays) days.clear();
  return days[key] = Build(key, Winter(utc));
}

Segment WorldClimate::SegmentAt(UtcTicks utc, int tile, ClimateZone zone) {
  const std::span<const Segment> day = Day(utc, tile, zone);
  // Finds the first segment that ends after this minute; one that ends at 300 no longer covers
  // minute 300.
  const auto found = std::ranges::upper_bound(day, int(MinutesOfDay(utc)), {}, &Segment::end);
  return found == day.end() ? day.back() : *found;
}

WorldClimate::Weather WorldClimate::At(UtcTicks utc, int tile) {
  const ClimateZone zone = ZoneOf(tile);
  const Segment segment = SegmentAt(utc, tile, zone);
  return {segment.kind, Breathe(MinutesOfDay(utc), segment.start, segment.kind, segment.intensity), zone, Winter(utc)};
}

float WorldClimate::SnowFloor(ClimateZone zone, float winter) {
  return zone == ClimateZone::Cold ? 0.35f + 0.2f * std::clamp(winter, 0.0f, 1.0f) : 0;
}

float WorldClimate::SnowStep(float cover, const Weather& weather, float minutes) {
  const float rate = weather.intensity * TraitsOf(weather.kind).snowPerMinute;
  const float washed = weather.IsWet() ? 0.01f * weather.intensity : 0;
  const float loss = rate > 0 ? 0 : MeltPerMinute(weather.zone, weather.winter) + washed;
  // The floor stops melting but must not lift thinner snow up to it at once. With a floor of 0.55,
  // cover 0.2 and 0.01 a minute for 2 minutes, the lower limit is 0.22, and so is the result.
  const float lowest = std::min(SnowFloor(weather.zone, weather.winter), cover + rate * minutes);
  return std::clamp(cover + (rate - loss) * minutes, lowest, 1.0f);
}

float WorldClimate::SnowCoverAt(UtcTicks utc, int tile) {
  constexpr int StepMinutes = 2;
  if (ZoneOf(tile) == ClimateZone::Hot) return 0;
  const UtcTicks start = utc - TicksPerDay / 2;
  // Nothing is known of earlier snow, so the replay starts from the floor; 360 steps of 2 minutes
  // follow, which may span two days' schedules.
  float cover = SnowFloor(ZoneOf(tile), Winter(start));
  for (UtcTicks time = start; time < utc; time += StepMinutes * TicksPerMinute)
    cover = SnowStep(cover, At(time, tile), StepMinutes);
  return cover;
}

std::string WorldClimate::DaySummary(UtcTicks utcDay, int tile) {
  constexpr std::array ZoneNames{"Hot", "Warm", "Temperate", "Cool", "Cold"};
  std::array<int, WeatherKindCount> minutes{};
  std::vector<int> blizzards;
  for (const Segment& segment : Day(utcDay, tile, ZoneOf(tile))) {
    minutes[int(segment.kind)] += segment.end - segment.start;
    if (segment.kind == Blizzard) blizzards.push_back(segment.end - segment.start);
  }
  std::string line =
      Format(Culture::Invariant(), "{0} tile {1}_{2} {3} winter {4:0.00}:", FormatTime(utcDay, "yyyy-MM-dd", Zone::Utc),
             tile / 100, tile % 100, ZoneNames[int(ZoneOf(tile))], Winter(utcDay));
  for (int kind = 0; kind < WeatherKindCount; ++kind) {
    if (minutes[kind] > 0) line += Concat(" ", TraitsOf(WeatherKind(kind)).name, "=", minutes[kind]);
  }
  if (blizzards.empty()) return line;
  const auto [shortest, longest] = std::ranges::minmax(blizzards);
  return Concat(line, " blizzards ", blizzards.size(), " (", shortest, "–", longest, " min)");
}

}  // namespace orvessa
