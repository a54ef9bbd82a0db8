/*
 * Turns the cells of a tile model into GLB scenes and writes two JSON documents that describe
 * them. For each cell, ground, paving, objects and water become nodes placed relative to the
 * cell's anchor, and a mesh used by several nodes is stored once. Writing a scene also measures it
 * and widens a height range shared by the whole tile. The region's index needs that range and the
 * streaming catalog needs the index's record, so chunks, index and catalog are written in this
 * order.
 */
#include "land/chunk_writer.h"

#include <map>

#include "land/things.h"

namespace modelling::land {
namespace {

/// Catalogs are in the files' space, whose x is the engine's negative.
Json SourcePoint(Vec3 point) { return Json::List({0 - point.x, point.y, point.z}); }

// Bounds in the engine's space, mirrored to the files' space only on conversion to Json.
struct Box {
  void Add(const Shape& shape, const Pose& place) {
    for (const Facet& facet : shape) {
      for (const Corner& corner : facet.corners)
        low = glm::min(low, place(corner.position)), high = glm::max(high, place(corner.position));
    }
  }
  // Negating x swaps its ends, so the highest x goes into min: 2 to 5 in the engine becomes -5 to
  // -2.
  operator Json() const {
    return Json::Object({{"min", SourcePoint({high.x, low.y, low.z})}, {"max", SourcePoint({low.x, high.y, high.z})}});
  }

  // Inside out at first, so that the first corner added sets both ends.
  Vec3 low{1e9f}, high{-1e9f};
};

/// The shade of a cell: the colour is the remaining light of the sky; alpha falls to a half where there is no sun.
std::shared_ptr<const Raster> ShadePicture(const TileModel& model, const TileCell& cell) {
  constexpr Vec3 Darkest{0.42f, 0.45f, 0.5f};
  const int side = cell.visited ? 510 : 126;
  // The picture's outermost pixels lie on the cell's borders, as those of its neighbours do.
  const double step = double(CellSize) / (side - 1);
  Raster picture{side, side};
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      const Shade::Amounts taken =
          model.ShadeAt(cell.minX + x * step, cell.minY + y * step, float(step) / UnitsInMetre);
      for (int i = 0; i < 3; ++i) picture.rgba.push_back(uint8_t(255 * ToShown(Mix(1, Darkest[i], 0.8f * taken.sky))));
      // With the sun fully taken this gives 255 - 127 = 128.
      picture.rgba.push_back(uint8_t(255 - 127 * taken.sun));
    }
  }
  return std::make_shared<const Raster>(std::move(picture));
}

/// A primitive for each colour, all under the cell's shade.
SceneMesh TerrainMesh(const TileModel& model, const TileCell& cell) {
  const std::string name = "Terrain_" + cell.id;
  // The chunks of a tile with a pack are only a fallback for some devices.
  if (model.tile.packed) return PaintedMesh(name, cell.terrain);

  const std::shared_ptr<const Raster> picture = ShadePicture(model, cell);
  const Vec3 corner = model.Local(cell.minX, cell.minY, 0);
  std::map<std::array<float, 3>, Shape> byColor;
  for (Facet facet : cell.terrain) {
    for (Corner& at : facet.corners) {
      // The share runs from 0 to 1 across the cell and is then moved to pixel centres: with 510
      // pixels, 0 becomes 0.5 / 510 and 1 becomes 509.5 / 510. So the cell's borders fall on the
      // middles of the outermost pixels, where ShadePicture measured them.
      const Vec2 share = Vec2(corner.x - at.position.x, at.position.z - corner.z) * UnitsInMetre / float(CellSize);
      const Vec2 pixel = (share * float(picture->width - 1) + 0.5f) / float(picture->width);
      at.uv = {pixel.x, 1 - pixel.y};
    }
    // One corner's colour stands for the facet, as GroundLayer gives the three corners the same
    // one.
    const Vec3 color = facet.corners[0].color;
    byColor[{color.r, color.g, color.b}].push_back(facet);
  }
  SceneMesh mesh{name};
  for (auto& [color, shape] : byColor)
    mesh.primitives.push_back(
        {std::move(shape), {"terrain", Finish::Color::Picture, picture, {color[0], color[1], color[2], 1}}});
  return mesh;
}

class ChunkScene {
 public:
  ChunkScene(const std::string& id, Vec3 anchor) : scene{.name = id}, anchor(anchor) {}

  SceneNode& Add(const SceneMesh& mesh, const Pose& pose = {}) {
    // Meshes are told apart by address, so they have to stay alive while the scene is being
    // filled. The number is taken before AddMesh, when it is still the place of the new mesh.
    const auto [known, isNew] = meshes.try_emplace(&mesh, int(scene.meshes.size()));
    if (isNew) scene.AddMesh(mesh);
    return scene.nodes.emplace_back(SceneNode{mesh.name, known->second, At(-anchor) * pose});
  }

  // Node poses already hold -anchor, so adding origin + anchor brings the bounds into the world.
  // Only heights go into region, as its other sides come from the tile.
  Json Write(JobFolder& role, Job& job, const std::string& folder, Vec3 origin, Box& region) const {
    Box box;
    for (const SceneNode& node : scene.nodes) {
      for (const ScenePrimitive& primitive : scene.meshes[node.mesh].primitives)
        box.Add(primitive.shape, At(origin + anchor) * node.pose);
    }
    region.low.y = std::min(region.low.y, box.low.y);
    region.high.y = std::max(region.high.y, box.high.y);
    return Json::Object({{"id", scene.name},
                         {"geometry", role.AddModel(job, folder + "/" + scene.name + ".glb", scene)},
                         {"origin", SourcePoint(origin + anchor)},
                         {"bounds", box}});
  }

 private:
  Scene scene;
  const Vec3 anchor;
  std::map<const SceneMesh*, int> meshes;
};

}  // namespace

void WriteChunks(const TileModel& model, JobFolder& role, Job& job, const std::string& folder) {
  const Json intangible = Json::Raw(R"({"collision":{"collideActors":false}})");
  Box heights;
  std::vector<Json> chunks;
  for (const TileCell& cell : model.cells) {
    ChunkScene chunk(cell.id, model.AnchorOf(cell));
    const SceneMesh terrain = TerrainMesh(model, cell), paving = PaintedMesh("Paving", cell.paving);
    const SceneMesh water{"Water", {Named("Sea", cell.water)}};
    chunk.Add(terrain).extras = Json::Object({{"source_mesh", terrain.name}});
    if (!cell.paving.empty()) chunk.Add(paving);
    for (const TileObject& object : cell.objects)
      chunk.Add(*object.mesh, object.pose).extras = object.solid ? Json() : intangible;
    if (!cell.water.empty()) chunk.Add(water);
    chunks.push_back(chunk.Write(role, job, folder, model.Origin(), heights));
  }

  // The server's x keeps its sign here: the engine's x is its negative, and the files' x is the
  // negative of that.
  const auto corner = [&](int units, float height) {
    return Json::List({(model.tile.MinX() + units) / 100.0, height, (model.tile.MinY() + units) / 100.0});
  };
  const Json bounds =
      Json::Object({{"min", corner(0, heights.low.y)}, {"max", corner(sample::Tile::Size, heights.high.y)}});
  const FileRecord region = role.AddFile(job, folder + "/region.json",
                                         Json::Object({{"schema_version", 1}, {"terrain_bounds", bounds}}).Text());
  role.AddFile(job, folder + "/region-streaming.json",
               Json::Object({{"schema_version", 1}, {"region_index", region}, {"chunks", Json::List(chunks)}}).Text());
}

}  // namespace modelling::land
