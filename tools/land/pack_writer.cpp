/*
 * Packs a whole tile into one binary file: a header, a table of sections, then the sections
 * themselves. PackWriter first adds the pictures, then the terrain materials, which store where
 * the pictures lie, then the cells with their meshes, objects and ground. Records refer to each
 * other by number, in the order in which they were added, and to texts and bulk data by offset.
 * Vertices, indices, weights and pictures all go into one growing block, so an offset stays valid
 * once it is given out. Write joins everything at the end, when the sizes are known.
 */
#include "land/pack_writer.h"

#include <algorithm>
#include <map>

#include "land/ground.h"
#include "land/things.h"
#include "modelling/palette.h"
#include "sample_game/terrain.h"

namespace modelling::land {
namespace {

// The top bit tells the two kinds of material number apart: with it the rest is the number of a
// district's terrain, without it the number of a record in MATL.
constexpr uint32_t Version = 2, TerrainFlag = 0x80000000;
constexpr int PaletteMip = 2;  // the smallest in which every cell is exact
constexpr int32_t None = -1;

// Copies the raw bytes of each value in turn, so the type of an argument fixes the width of its
// field: 0u takes four bytes, a uint64_t eight. Changing a type at a call shifts all that follows
// in the file.
template <class... Values>
void Append(std::string& bytes, const Values&... values) {
  (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
}

/// A section of the file: the number of its records, followed by the records.
struct Records {
  // Returns the number of the new record, counted from 0, by which others refer to it.
  template <class... Values>
  uint32_t Add(const Values&... values) {
    Append(bytes, values...);
    return count++;
  }
  // Without records this is just a count of zero, which is how the empty TMAT section is written.
  std::string Bytes() const {
    std::string all;
    Append(all, count);
    return all + bytes;
  }

  uint32_t count = 0;
  std::string bytes;
};

/// Ground that has one terrain material, with weights of its own.
struct District {
  // Both edges count as inside, so districts that touch share their border. The first in the list
  // wins there: a point at x = 80128 goes to the finer district.
  bool Holds(Vec2 at) const { return at.x >= minX && at.x <= maxX && at.y >= minY && at.y <= maxY; }

  int minX, minY, maxX, maxY;  // on lines of the grid
  double texel;                // in the server's units
  bool heath = false;
};

/// The finest first; the last is the whole tile.
std::vector<District> DistrictsOf(const sample::Tile& tile) {
  // Catches what the finer districts leave over. PlaceGround relies on it, since a facet that no
  // district holds would make it throw.
  const District whole{tile.MinX(), tile.MinY(), tile.MinX() + sample::Tile::Size, tile.MinY() + sample::Tile::Size,
                       32};
  if (tile.Holds(sample::places::Isle.x, sample::places::Isle.y))
    return {{80128, 165888, 84480, 170240, 5, true}, whole};
  return {{80128, 146688, 84480, 150272, 3.2}, {65536, 145920, 80128, 150272, 8}, whole};
}

/// Packs have the top row of their pictures first.
Vec2 InPalette(Vec3 color) { return Vec2(0, 1) + PaletteUv(color) * Vec2(1, -1); }

/// A heather texture of irregular facets, which repeats seamlessly.
Raster Heather(int side) {
  constexpr uint32_t Tones[] = {0x7a6478, 0x6c7840, 0x5c4a58, 0x7a6478, 0x5c6b45};
  constexpr int Patch = 12;
  const int patches = side / Patch;
  // Patch numbers wrap around, so that a pixel at the left border sees the same patches as one at
  // the right. Adding the count first keeps -1 from staying negative under the remainder.
  const auto chance = [&](glm::ivec2 patch, uint32_t seed) {
    return float(sample::Chance((patch.x + patches) % patches, (patch.y + patches) % patches, seed));
  };
  Raster picture{side, side};
  for (int i = 0; i < side * side; ++i) {
    const glm::ivec2 pixel(i % side, i / side);
    uint32_t tone = 0;
    // Each patch has one point at a random place inside it, and a pixel takes the tone of the
    // nearest. That point may lie in a neighbouring patch, hence the search through all nine
    // around the pixel.
    for (float least = side; const int near : {0, 1, 2, 3, 4, 5, 6, 7, 8}) {
      const glm::ivec2 patch = pixel / Patch + glm::ivec2(near % 3 - 1, near / 3 - 1);
      const Vec2 middle = (Vec2(patch) + Vec2(chance(patch, 62), chance(patch, 63))) * float(Patch);
      if (const float distance = glm::distance(middle, Vec2(pixel)); distance < least) {
        least = distance;
        tone = Tones[int(chance(patch, 61) * std::size(Tones))];
      }
    }
    picture.rgba.insert(picture.rgba.end(), {uint8_t(tone >> 16), uint8_t(tone >> 8), uint8_t(tone), 255});
  }
  return picture;
}

class PackWriter {
 public:
  explicit PackWriter(const TileModel& model) : model(model), districts(DistrictsOf(model.tile)) {}

  // The pictures must come before the terrains, whose records hold their side, mip count and
  // offset.
  std::string Write() {
    AddPictures();
    for (const District& district : districts) AddTerrain(district);
    for (const TileCell& cell : model.cells) AddCell(cell);
    const std::pair<std::string_view, std::string> sections[] = {{"STRS", strings},
                                                                 {"MESH", meshes.Bytes()},
                                                                 {"CELL", cells.Bytes()},
                                                                 {"OBJS", objects.Bytes()},
                                                                 {"GRND", ground.Bytes()},
                                                                 {"TMAT", Records().Bytes()},
                                                                 {"TERL", terrains.Bytes()},
                                                                 {"TEXA", arrays.Bytes()},
                                                                 {"MATL", materials.Bytes()},
                                                                 {"MATN", names.Bytes()},
                                                                 {"DATA", data}};
    std::string file = "OVRP";
    Append(file, Version, uint32_t(std::size(sections)), 0u);
    constexpr size_t EntryBytes = 24;
    // The header takes 16 bytes and the table 11 * 24 = 264, so the first section starts at byte
    // 280. An entry is a name of four letters, a zero, and the offset and size in eight bytes
    // each; EntryBytes has to follow any change to it.
    uint64_t offset = file.size() + std::size(sections) * EntryBytes;
    for (const auto& [name, bytes] : sections) {
      Append(file += name, 0u, offset, uint64_t(bytes.size()));
      offset += bytes.size();
    }
    // The same order as in the table, or the offsets would point into other sections.
    for (const auto& [name, bytes] : sections) file += bytes;
    return file;
  }

 private:
  struct Part {
    const Shape* shape;
    uint32_t material;
    bool palette;
  };

  // Gives the offset and length of the text within STRS. Texts have no terminator, so a reader
  // needs both numbers.
  std::array<uint32_t, 2> Text(const std::string& text) {
    strings += text;
    return {uint32_t(strings.size() - text.size()), uint32_t(text.size())};
  }

  // Pads the block to a multiple of four before adding: after 10 bytes the next piece starts at
  // 12. The offset counts from the start of DATA, not of the file.
  uint64_t Bulk(std::string_view bytes) {
    data.resize((data.size() + 3) / 4 * 4);
    data += bytes;
    return data.size() - bytes.size();
  }

  /// Two slices: the palette, which is also the things' only picture, and the heather of the isle.
  void AddPictures() {
    const Raster palette = MipChain(*Palette())[PaletteMip];
    std::string slices;
    // Heather is made as wide as the palette, because both slices share one side and one mip
    // count.
    for (const Raster& slice : {palette, Heather(palette.width)}) {
      const std::vector<Raster> chain = MipChain(slice);
      for (const Raster& mip : chain) slices += AstcBlocks(mip);
      pictureMips = uint32_t(chain.size());
    }
    pictureSide = palette.width;
    picturesAt = Bulk(slices);
    arrays.Add(pictureSide, pictureSide, 1u, 1u, 0u, picturesAt);
  }

  /// The layers as the client's terrain shader takes them: the facets' own colours, heather, the sky's shade, shadow.
  void AddTerrain(const District& district) {
    constexpr uint32_t Paints = 0, Tints = 1, Shadows = 2;
    // Rounds down to a multiple of four: 4352 units at 5 a texel give 870, which becomes 868. The
    // texels are then spread over the full width, so they grow slightly and no strip is left out.
    const auto texels = [&](int units) { return uint32_t(units / district.texel) / 4 * 4; };
    const uint32_t width = texels(district.maxX - district.minX), height = texels(district.maxY - district.minY);
    std::string sky, sun, heather;
    for (uint32_t row = 0; row < height; ++row) {
      for (uint32_t column = 0; column < width; ++column) {
        // Samples the middle of the texel.
        const double x = std::lerp<double>(district.minX, district.maxX, (column + 0.5) / width);
        const double y = std::lerp<double>(district.minY, district.maxY, (row + 0.5) / height);
        const Shade::Amounts taken = model.ShadeAt(x, y, float(district.texel + 1.5) / UnitsInMetre);
        // Sky shade stops at 200 of 255, so that even a fully covered spot keeps some of the
        // ground's own colour; sun shadow may use the whole range.
        sky += char(200 * taken.sky);
        sun += char(255 * taken.sun);
        if (!district.heath) continue;
        // The three factors are multiplied, so heather grows where the noise is high, away from
        // roads and above the low ground by the water, and thins out towards each limit.
        heather += char(230 * sample::Ease(0.52, 0.6, sample::Noise(x, y, 260, 62)) *
                        sample::Ease(110, 190, sample::RoadDistance(x, y)) *
                        sample::Ease(-3720, -3680, sample::GroundZ(x, y)));
      }
    }
    const Vec3 corner = model.Origin() + model.Local(district.minX, district.minY, 0);
    // The scene's x runs against the server's, so the first scale is negative. Together with the
    // corner it maps positions in the district to 0 to 1.
    const Vec4 grid(corner.x, corner.z, UnitsInMetre / (district.minX - district.maxX),
                    UnitsInMetre / (district.maxY - district.minY));
    const uint32_t weights = district.heath ? 3 : 2;
    // The weights lie one after the other as whole planes: sky, sun, then heather if there is any.
    // There is one layer more than planes, since the lowest needs no weight.
    terrains.Add(grid, TowardsSun, pictureSide, pictureMips, district.heath ? 2u : 1u, width, height, weights,
                 weights + 1, picturesAt, Bulk(sky + sun + heather));
    // The layers follow their record directly, without raising the count of terrains. The last
    // number of a layer is its plane: 0 for sky, 1 for sun, 2 for heather, None for the ground
    // layer that covers everything. The number of layers written has to match the one in the
    // record.
    Append(terrains.bytes, Vec3(0), Vec3(0), Paints, 0u, None);
    if (district.heath) Append(terrains.bytes, Vec3(0.4f, 0, 0.3f), Vec3(-0.3f, 0, 0.4f), Paints, 1u, 2);
    Append(terrains.bytes, Vec3(0), Vec3(InPalette(Rgb(0x4a4e54)), 0), Tints, 0u, 0);
    Append(terrains.bytes, Vec3(0), Vec3(0), Shadows, 0u, 1);
  }

  uint32_t MaterialOf(const Finish& finish) {
    // Materials are told apart by name alone: a second finish with a known name gets the first
    // one's record. The number is noted before the record exists, which works because it is the
    // current count.
    const auto [known, isNew] = materialsByName.try_emplace(finish.name, materials.count);
    if (!isNew) return known->second;
    constexpr float Glow = 1.35f, Cutoff = 0.5f;
    const bool matt = finish.color == Finish::Color::Palette && !finish.unlit;
    materials.Add(matt ? 0 : None, 0, finish.unlit ? Vec4(0, 0, 0, 1) : finish.tint, finish.unlit ? 0 : None, 0,
                  Vec3(finish.unlit ? Glow : 0), uint32_t(finish.alpha), Cutoff, uint32_t(finish.doubleSided));
    // MATL and MATN grow in step, so the number of the name is also that of the material.
    return names.Add(Text(finish.name));
  }

  uint32_t AddMesh(const std::string& name, const std::vector<Part>& parts) {
    // Corners that agree in position, normal and picture coordinates become one vertex.
    std::map<std::array<float, 8>, uint32_t> known;
    std::string vertices, ranges;
    std::vector<uint32_t> indices;
    Vec3 low(1e9f), high(-1e9f);
    for (const Part& part : parts) {
      // Notes the first index before the part adds its own: its range is start, length and
      // material.
      Append(ranges, uint32_t(indices.size()), uint32_t(3 * part.shape->size()), part.material);
      for (const Facet& facet : *part.shape) {
        const Vec3 color = (facet.corners[0].color + facet.corners[1].color + facet.corners[2].color) / 3.0f,
                   n = facet.normal;
        // A painted facet takes one cell of the palette for the mean of its three corner colours.
        // Separate cells would smear across the palette between the corners.
        const Vec2 cell = part.palette ? InPalette(facet.surface == Surface::Glowing ? Tamed(color) : color) : Vec2();
        for (const Corner& corner : facet.corners) {
          const Vec3 p = corner.position;
          const Vec2 uv = part.palette ? cell : corner.uv;
          const auto [vertex, isNew] =
              known.try_emplace({p.x, p.y, p.z, n.x, n.y, n.z, uv.x, uv.y}, uint32_t(known.size()));
          // A vertex is written just when it gets its number, so that the number matches its place
          // in the data.
          if (isNew) Append(vertices, vertex->first);
          indices.push_back(vertex->second);
          low = glm::min(low, p), high = glm::max(high, p);
        }
      }
    }
    // With 65535 vertices the highest index is 65534, which still fits 16 bits.
    const bool shortIndices = known.size() <= UINT16_MAX;
    std::string indexBytes;
    for (const uint32_t index : indices) shortIndices ? Append(indexBytes, uint16_t(index)) : Append(indexBytes, index);
    const uint64_t verticesAt = Bulk(vertices), indicesAt = Bulk(indexBytes);
    const uint32_t mesh = meshes.Add(uint32_t(known.size()), uint32_t(indices.size()), shortIndices ? 16u : 32u,
                                     uint32_t(parts.size()), verticesAt, indicesAt, low, high, Text(name));
    // The ranges stand right behind their record, whose part count tells a reader how many to
    // expect.
    meshes.bytes += ranges;
    return mesh;
  }

  uint32_t AddMesh(const SceneMesh& mesh) {
    std::vector<Part> parts;
    for (const ScenePrimitive& primitive : mesh.primitives)
      parts.push_back(
          {&primitive.shape, MaterialOf(primitive.finish), primitive.finish.color == Finish::Color::Palette});
    return AddMesh(mesh.name, parts);
  }

  // Knows a mesh by its address, so things that point to the same SceneMesh share one record. The
  // model must keep its meshes in place while the pack is written.
  uint32_t SharedMesh(const SceneMesh& mesh) {
    const auto known = sharedMeshes.find(&mesh);
    return known != sharedMeshes.end() ? known->second : sharedMeshes[&mesh] = AddMesh(mesh);
  }

  void Place(uint32_t mesh, const std::string& name, const Pose& pose, Vec3 anchor) {
    const Quat turn = pose.rotation;
    // The parts of the rotation are named one by one, which fixes their order in the file whatever
    // the memory layout of Quat is.
    objects.Add(mesh, Text(name), pose.position - anchor, Vec4(turn.x, turn.y, turn.z, turn.w), pose.scale);
  }

  void PlaceGround(const std::string& name, const Shape& shape, Vec3 anchor) {
    std::vector<Shape> byDistrict(districts.size());
    for (const Facet& facet : shape) {
      // Ground too deep to be seen is left out. This compares exact colours, so the terrain has to
      // be painted with DeepBed unchanged.
      if (facet.corners[0].color == Rgb(DeepBed)) continue;
      // Back from the scene to the server's units, with x mirrored.
      const Vec2 at(model.tile.MinX() - facet.Center().x * UnitsInMetre,
                    model.tile.MinY() + facet.Center().z * UnitsInMetre);
      byDistrict
          .at(std::ranges::find_if(districts, [&](const District& any) { return any.Holds(at); }) - districts.begin())
          .push_back(facet);
    }
    for (uint32_t i = 0; i < districts.size(); ++i) {
      // One mesh for each district that has facets. The number in the material is the place in the
      // list of districts, which is also the order in which Write added the terrains.
      if (!byDistrict[i].empty()) Place(AddMesh(name, {{&byDistrict[i], TerrainFlag | i, true}}), name, {}, anchor);
    }
  }

  // Stores plain positions with 32-bit indices. Unlike the drawn ground, whose object is moved by
  // the anchor, these vertices are shifted themselves.
  void AddGroundPart(const Shape& shape, Vec3 anchor) {
    std::map<std::array<float, 3>, uint32_t> known;
    std::string vertices, indices;
    for (const Facet& facet : shape) {
      for (const Corner& corner : facet.corners) {
        const Vec3 p = corner.position - anchor;
        const auto [vertex, isNew] = known.try_emplace({p.x, p.y, p.z}, uint32_t(known.size()));
        if (isNew) Append(vertices, vertex->first);
        Append(indices, vertex->second);
      }
    }
    const uint64_t verticesAt = Bulk(vertices), indicesAt = Bulk(indices);
    ground.Add(uint32_t(known.size()), uint32_t(3 * shape.size()), verticesAt, indicesAt);
  }

  void AddCell(const TileCell& cell) {
    const Vec3 anchor = model.AnchorOf(cell);
    const uint32_t firstObject = objects.count;
    PlaceGround("Terrain_" + cell.id, cell.terrain, anchor);
    PlaceGround("Paving", cell.paving, anchor);
    if (!cell.water.empty()) Place(AddMesh({"Water", {Named("Sea", cell.water)}}), "Water", {}, anchor);
    for (const TileObject& object : cell.objects) {
      // Gives the impostor a mesh record without placing an object for it.
      if (object.impostor) SharedMesh(*object.impostor);
      Place(SharedMesh(*object.mesh), object.litter ? "litter" : object.mesh->name, object.pose, anchor);
    }
    // The objects of a cell are consecutive, so a start and a length describe them. The current
    // ground count is the number of the part that the next line adds; swapping the two would make
    // each cell point to its neighbour's ground.
    cells.Add(Text(cell.id), model.Origin() + anchor, firstObject, objects.count - firstObject, ground.count, 1u);
    AddGroundPart(cell.ground, anchor);
  }

  const TileModel& model;
  const std::vector<District> districts;
  std::string strings, data;
  Records meshes, cells, objects, ground, terrains, arrays, materials, names;
  uint32_t pictureSide = 0, pictureMips = 0;
  uint64_t picturesAt = 0;
  std::map<std::string, uint32_t> materialsByName;
  std::map<const SceneMesh*, uint32_t> sharedMeshes;
};

}  // namespace

std::string WritePack(const TileModel& model) { return PackWriter(model).Write(); }

}  // namespace modelling::land
