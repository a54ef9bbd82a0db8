/*
 * Lays prints into a circular buffer of quads as actors cover ground, and draws them as one mesh.
 * Step adds up the way of each actor and calls Spawn when a stride is complete. Tick then advances
 * the clock, culls old and distant prints at intervals and uploads the changed slots. Step uses
 * the focus and the active flag that the last Tick stored. prints and quads share their slot
 * numbers, and alive must match the number of living slots.
 */
#include "effects/tracks/snow_footprints.h"

#include "world/sky/zone_fog.h"

namespace orvessa {
namespace {

const PropertyId ClockId("_OVPrintClock");
constexpr std::size_t TrackLimit = 512;
constexpr float Range = 45, CullRange = 50, Life = 240, Teleport = 2, SnowFrom = 0.2f;
constexpr float Lift = 0.006f, HalfLength = 0.036f, HalfWidth = 0.016f, Side = 0.02f;
constexpr float RunStride = 0.36f, WalkStride = 0.26f, MaxSlope = 1.5f;
constexpr double CullSeconds = 0.5;
constexpr int StaleFrames = 3;

bool IsCold(Vec3 place) { return WorldClimate::ZoneOf(TileAt(place)) == ClimateZone::Cold; }
Vec2 Flat(Vec3 v) { return {v.x, v.z}; }

}  // namespace

SnowFootprints::SnowFootprints(Drawing& drawing, const WeatherState& weather)
    : drawing(drawing),
      weather(weather),
      layer("OV snow footprints", "Mobile/SnowFootprint", "OVWeather footprint shader unavailable") {}

void SnowFootprints::Step(int id, Vec3 feet, Gait gait) {
  if (!active) return;
  if (glm::distance(feet, player) > Range) return void(tracks.erase(id));
  const auto found = tracks.find(id);
  // A new actor, or one that jumped more than 2 units, only gets its place recorded, so no stride
  // spans the gap.
  if (found == tracks.end() || glm::distance(feet, found->second.last) > Teleport) {
    // Losing all tracks costs little: each actor starts a new one at its next step, and the prints
    // stay.
    if (tracks.size() >= TrackLimit) tracks.clear();
    tracks[id] = {.last = feet, .frame = frame};
    return;
  }
  Track& track = found->second;
  track.frame = frame;
  const Vec2 move = Flat(feet - std::exchange(track.last, feet));
  if (gait == Gait::Standing) {
    track.travel = 0;
    return track.printY.reset();
  }
  if (const float way = glm::length(move); way > 0.00001f) {
    track.travel += way;
    track.direction = move / way;
  }
  const float stride = gait == Gait::Running ? RunStride : WalkStride;
  if (track.travel < stride) return;
  // Carries the rest over: 0.30 walked with a stride of 0.26 leaves 0.04. From two strides on the
  // rest is dropped, or a long frame would be followed by prints crowded into the next ones.
  track.travel = track.travel >= 2 * stride ? 0 : track.travel - stride;
  // The slope is the rise since the last print per stride, so 0.13 up in a walking stride of 0.26
  // gives 0.5. The first print after standing is level.
  Spawn(track, feet, std::clamp((feet.y - track.printY.value_or(feet.y)) / stride, -MaxSlope, MaxSlope));
  track.printY = feet.y;
  track.left = !track.left;
}

void SnowFootprints::Spawn(const Track& track, Vec3 feet, float slope) {
  const int slot = std::exchange(next, (next + 1) % Capacity);
  // When the buffer has come round, the slot may hold a living print, which is replaced and must
  // not be counted twice.
  alive += !prints[slot].alive;
  const float foot = track.left ? -1 : 1, cold = IsCold(feet);
  const Vec3 right(track.direction.y, 0, -track.direction.x), at = feet + right * (Side * foot) + Vec3(0, Lift, 0);
  const Vec3 along = Vec3(track.direction.x, slope, track.direction.y) * HalfLength, across = right * HalfWidth;
  prints[slot] = {at, clock, true};
  // The sign of `foot` swaps the across coordinate, which mirrors the print between left and
  // right.
  quads[slot] = {{{at - along - across, {foot, -1, clock, cold}},
                  {at - along + across, {-foot, -1, clock, cold}},
                  {at + along + across, {-foot, 1, clock, cold}},
                  {at + along - across, {foot, 1, clock, cold}}}};
  dirtyFrom = std::min(dirtyFrom, slot);
  dirtyTo = std::max(dirtyTo, slot);
}

void SnowFootprints::Kill(int slot) {
  if (!std::exchange(prints[slot].alive, false)) return;
  --alive;
  // An empty quad has all its corners in one point and so covers nothing.
  quads[slot] = {};
  dirtyFrom = std::min(dirtyFrom, slot);
  dirtyTo = std::max(dirtyTo, slot);
}

void SnowFootprints::Tick(float seconds, double now, Vec3 focus, bool enabled) {
  player = focus;
  ++frame;
  active = enabled && ((!weather.covered && weather.snowCover >= SnowFrom) || IsCold(focus));
  if (!enabled) return Clear();
  if (!active) tracks.clear();
  // Restarts the clock whenever possible, because after days a float could no longer represent the time of one frame.
  if (alive == 0) clock = 0;
  // In dry weather the clock runs in seconds. With wetness 0.5 and snowfall at rain 0.4 and no
  // blizzard it runs 1 + 1.5 + 2 = 4.5 times as fast, so a print's 240 units pass in about 53
  // seconds.
  clock += (1 + 3 * weather.wetness + (weather.snowing ? 5 * weather.rain + 6 * weather.blizzard : 0)) * seconds;
  if (now >= nextCull) {
    nextCull = now + CullSeconds;
    Cull();
  }
  if (alive > 0 && layer.Ensure()) Draw();
}

void SnowFootprints::Cull() {
  for (int slot = 0; slot < Capacity && alive > 0; ++slot) {
    const Print& print = prints[slot];
    if (clock - print.birth >= Life || glm::length(Flat(print.at - player)) > CullRange) Kill(slot);
  }
  // Every observed actor renews its frame number in Step, so a track that falls three ticks behind
  // belongs to nobody who is still observed.
  std::erase_if(tracks, [&](const auto& entry) { return frame - entry.second.frame >= StaleFrames; });
}

void SnowFootprints::Draw() {
  if (!mesh)
    mesh = DynamicQuads("OV snow footprints", Capacity,
                        {{Attribute::Position, Number::F32, 3}, {Attribute::Uv0, Number::F32, 4}});
  // Uploads one run from the lowest to the highest changed slot, including unchanged ones between.
  // Changes made while nothing was drawn are still in that range.
  if (dirtyFrom <= dirtyTo) UploadQuads(*mesh, dirtyFrom, std::span(quads).subspan(dirtyFrom, dirtyTo - dirtyFrom + 1));
  dirtyFrom = Capacity;
  dirtyTo = -1;
  drawing.globals.Set(ClockId, Vec4(clock, Life, 0, 0));
  mesh->bounds = {player, {CullRange + 1, 2000, CullRange + 1}};
  layer.Draw(drawing, *mesh);
}

void SnowFootprints::Clear() {
  tracks.clear();
  for (int slot = 0; slot < Capacity && alive > 0; ++slot) Kill(slot);
}

}  // namespace orvessa
