#include "world/sky/world_lamps.h"

#include <algorithm>
#include <array>

#include "data/tables/built_in_table.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

const PropertyId LampsId("_Lamps"), LampLightId("_LampLight");
constexpr Vec3 Flame{2.4f, 1.35f, 0.5f};  // linear light
constexpr float FarthestLit = 24, FadeMetres = 2.5f, LanternReach = 1.3f;

struct LampTable {
  std::vector<int> lamps;     // x, y, z and reach of each, in the server's units
  std::vector<int> lanterns;  // items
};
void Fields(auto& json, LampTable& table) {
  json("lamps", table.lamps);
  json("lanterns", table.lanterns);
}

}  // namespace

WorldLamps::WorldLamps(Values& globals) : globals(globals) {
  const auto table = ReadTableOrEmpty<LampTable>("Mobile/Lamps");
  lanterns = table.lanterns;
  for (const auto row : RowsOf<4>(table.lamps))
    lamps.push_back({EnginePosition({row[0], row[1], row[2]}), float(row[3]) * MetresInServerUnit});
}

void WorldLamps::Tick(Vec3 focus, float darkness) {
  if (darkness <= 0) return globals.Set(LampLightId, Vec4(0));
  std::array<Vec4, MostLit> lit{};
  int count = 0;
  if (const std::optional<Vec3> own = carried ? carried() : std::nullopt) lit[count++] = {*own, LanternReach};

  // A lamp's light shrinks to nothing as the first unlit lamp gets equally near, so that no light visibly goes on or
  // off.
  const auto distance = [&](const Lamp& lamp) { return glm::distance(lamp.position, focus); };
  const auto unlit = lamps.begin() + std::min<std::ptrdiff_t>(MostLit - 1, std::ssize(lamps));
  std::ranges::nth_element(lamps, unlit, {}, distance);
  const float limit = unlit == lamps.end() ? FarthestLit : std::min(FarthestLit, distance(*unlit));
  for (const Lamp& lamp : std::span(lamps.begin(), unlit)) {
    const float share = std::min((limit - distance(lamp)) / FadeMetres, 1.0f);
    if (share > 0.01f) lit[count++] = {lamp.position, lamp.reach * share};
  }
  globals.Set(LampsId, lit);
  globals.Set(LampLightId, Vec4(Flame * darkness, count));
}

}  // namespace orvessa
