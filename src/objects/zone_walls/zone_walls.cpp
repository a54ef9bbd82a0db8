/*
 * Turns line shapes from the server into translucent walls that follow the ground. A packet
 * becomes a shape, the shape is reduced to its lowest outline, and that outline becomes a mesh on
 * an object of its own. All walls share one material and colour, so the shape accepted last
 * decides the look of all. Ground heights may be missing at first, so the update, which runs every
 * frame, rebuilds incomplete walls within a limited number of tries.
 */
#include "objects/zone_walls/zone_walls.h"

#include "engine/render/renderer.h"
#include "ui/skin/hud_layout.h"
#include "ui/ui_state.h"
#include "world/engine_position.h"
#include "world/materials/world_shaders.h"

namespace orvessa {
namespace {

constexpr std::string_view AreaPrefix = "AutoFarmArea";
constexpr int LowestFloor = -100'000, MostSegments = 128, MostRebuilds = 20;
constexpr std::size_t MostVertices = 60'000;
constexpr float Lift = 0.12f, GroundAbove = 1.5f;
constexpr double RebuildSeconds = 1;
constexpr Color DefaultColor{0.95f, 0.81f, 0.36f};

}  // namespace

bool ZoneWalls::ApplyPrimitivePacket(ByteSpan packet, double now) {
  std::optional<PrimitiveShape> shape = PrimitiveShape::TryRead(packet);
  if (shape) ShowPrimitive(std::move(*shape), now);
  return shape.has_value();
}

// The old wall of this name goes first, so a shape that is then refused, for example one without
// lines, removes its wall.
void ZoneWalls::ShowPrimitive(PrimitiveShape shape, double now) {
  walls.erase(shape.name);
  if (!ui.hudLayout || !ui.hudLayout->farmZoneEnabled || !shape.name.starts_with(AreaPrefix)) return;
  // Only lines that lie wholly at the lowest height stay. With a square at z -3000, another at
  // -2900 and uprights between them, just the four lines at -3000 remain.
  int floor = std::numeric_limits<int>::max();
  for (const PrimitiveShape::Line& line : shape.lines) floor = std::min({floor, line.from.z, line.to.z});
  std::erase_if(shape.lines,
                [&](const PrimitiveShape::Line& line) { return line.from.z != floor || line.to.z != floor; });
  // The wall's own name was erased above, so an existing wall can be replaced even when there were
  // already MostWalls.
  if (shape.lines.empty() || floor < LowestFloor || walls.size() == MostWalls || !EnsureMaterial()) return;

  color = ParseColor(ui.hudLayout->farmZoneColor).value_or(DefaultColor);
  color.a = ui.hudLayout->farmZoneOpacity;
  Wall& wall = walls[shape.name];
  wall.lines = std::move(shape.lines);
  wall.object = Owned<SceneObject>(SceneObject::Create("ServerPrimitive " + shape.name));
  auto& renderer = wall.object->Add<MeshRenderer>();
  renderer.materials = {material};
  renderer.castsShadows = renderer.receivesShadows = false;
  BuildZoneWall(shape.name, wall);
  // The budget of tries is common to all walls, so a new wall also gives older incomplete ones
  // fresh tries.
  rebuilds = 0;
  rebuildAt = now + RebuildSeconds;
}

bool ZoneWalls::EnsureMaterial() {
  if (Shader* shader = material ? nullptr : shading::UsableShader("Mobile/ZoneWall"))
    material = Material::Create(*shader, "Autofarm zone wall");
  if (!material) shading::WarnOnce("Zone wall shader missing");
  return bool(material);
}

// Asks from just above the previous column's ground first, so that the wall keeps to the surface
// it already follows, then from just above the point, and last from the point itself.
std::optional<float> ZoneWalls::ZoneGround(Vec3 point, std::optional<float> previous) const {
  std::optional<float> found = previous ? ground({point.x, *previous + GroundAbove, point.z}) : std::nullopt;
  if (!found) found = ground(point + Vec3(0, GroundAbove, 0));
  return found ? found : ground(point);
}

// Builds one column for each metre.
void ZoneWalls::BuildZoneWall(const std::string& name, Wall& wall) {
  const Vec3 origin = EnginePosition(wall.lines.front().from);
  std::vector<Vec3> points;
  std::vector<Vec4> colors;
  std::vector<std::uint32_t> triangles;
  std::optional<float> previous;
  wall.unresolved = false;
  for (const PrimitiveShape::Line& line : wall.lines) {
    const Vec3 from = EnginePosition(line.from), to = EnginePosition(line.to);
    // A line of 12.3 metres gets 13 segments, thus 14 columns and 28 vertices. Beyond MostSegments
    // metres the columns stand further apart.
    const int segments = int(std::clamp(std::ceil(glm::distance(from, to)), 1.0f, float(MostSegments)));
    if (points.size() + 2 * segments + 2 > MostVertices) break;
    for (int k = 0; k <= segments; ++k) {
      Vec3 foot = glm::mix(from, to, float(k) / float(segments));
      const std::optional<float> height = ZoneGround(foot, previous);
      // One column without ground marks the whole wall for another try. Until then the column
      // takes the last known height, even from an earlier line, or its own if there is none yet.
      wall.unresolved |= !height;
      if (height) previous = height;
      foot.y = previous.value_or(foot.y) + Lift;
      const auto at = std::uint32_t(points.size());
      points.insert(points.end(), {foot - origin, foot - origin + Vec3(0, ui.hudLayout->farmZoneHeight, 0)});
      colors.insert(colors.end(), {Vec4(1), Vec4(1, 1, 1, 0)});
      // Joins this column to the one before it: at - 2 and at - 1 are the previous foot and top,
      // at and at + 1 the new ones. A line's first column has no partner, so separate lines stay
      // unconnected.
      if (k > 0) triangles.insert(triangles.end(), {at - 2, at - 1, at, at, at - 1, at + 1});
    }
  }
  MeshData data;
  data.name = name;
  data.Write(Attribute::Position, points);
  data.Write(Attribute::Color, colors, Number::Unit8);
  data.AddPart(triangles);
  data.FitBounds();
  wall.mesh = Mesh::Create(std::move(data), false);
  wall.object->SetPosition(origin);
  wall.object->Find<MeshRenderer>()->mesh = wall.mesh;
}

void ZoneWalls::UpdateServerPrimitives(double now) {
  if (walls.empty()) return;
  // A wall exists only after EnsureMaterial succeeded, so the material is set here. The opacity
  // swings between 70% and 100% of the configured one, about once in four seconds.
  material->values.Set(shading::BaseColor,
                       Color{color.r, color.g, color.b, color.a * (0.85f + 0.15f * float(std::sin(1.6 * now)))});
  if (rebuilds == MostRebuilds || now < rebuildAt) return;
  ++rebuilds;
  rebuildAt = now + RebuildSeconds;
  for (auto& [name, wall] : walls) {
    if (wall.unresolved) BuildZoneWall(name, wall);
  }
}

}  // namespace orvessa
