#pragma once

#include <functional>
#include <map>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "engine/scene/scene_object.h"
#include "settings/base.h"
#include "state/world/primitive_shape.h"

namespace orvessa {

struct UiState;

// Shows the border of auto-hunt's area, as a veil that stands on the ground and fades upwards.
class ZoneWalls {
 public:
  static constexpr std::size_t MostWalls = 16;
  // Returns the height of the floor near a point; nullopt while it is not loaded.
  using Ground = std::function<std::optional<float>(Vec3 point)>;

  ZoneWalls(const UiState& ui, Ground ground) : ui(ui), ground(std::move(ground)) {}

  bool ApplyPrimitivePacket(ByteSpan packet, double now);
  void ShowPrimitive(PrimitiveShape shape, double now);
  // Call once a frame. Walls whose ground was missing are rebuilt, for a while.
  void UpdateServerPrimitives(double now);
  void ClearServerPrimitives() { walls.clear(); }

  int Count() const { return int(walls.size()); }
  const Mesh* MeshOf(const std::string& name) const {
    return walls.contains(name) ? walls.at(name).mesh.Get() : nullptr;
  }

 private:
  struct Wall {
    std::vector<PrimitiveShape::Line> lines;  // lines at the foot of the outline
    Owned<Mesh> mesh;
    Owned<SceneObject> object;
    bool unresolved = false;
  };

  bool EnsureMaterial();
  void BuildZoneWall(const std::string& name, Wall& wall);
  std::optional<float> ZoneGround(Vec3 point, std::optional<float> previous) const;

  const UiState& ui;
  Ground ground;
  Owned<Material> material;
  Color color;
  std::map<std::string, Wall> walls;
  int rebuilds = 0;
  double rebuildAt = 0;
};

}  // namespace orvessa
