/*
 * Decodes the binary region pack and rejects a malformed one with an exception. TableBytes sizes
 * the header and table, ReadSections turns the table into a map, DataStart finds where the bulk
 * begins, and Parse runs a Parser over the small sections. The Parser gives each section its own
 * Reader, which hands out values strictly in file order. Sections are parsed in an order that lets
 * most references be checked against tables already filled; the remaining ones are checked once
 * their targets exist. Indices copies index runs out of the bulk, both for these checks and for
 * later callers.
 */
#include "world/packs/region_pack_data.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/render/texture_format.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Pack = RegionPackData;

// Two values up to this limit add up to at most 0xfffffffe, which still fits 32 unsigned bits.
// Range checks such as start + count rely on that and cannot wrap.
constexpr std::uint64_t LargestInt = 0x7fffffff;
// A table entry has its name in bytes 0 to 3, the offset at 8 and the length at 16.
constexpr std::size_t TableEntryBytes = 24, MostSections = 64;
constexpr const char* BadTable = "Invalid region-pack section table";
constexpr const char* DataMustEnd = "Region-pack DATA must end the file";

bool Within(std::int64_t value, std::int64_t low, std::int64_t high) { return value >= low && value <= high; }
bool AreTriangles(std::uint32_t indexCount) { return indexCount >= 3 && indexCount % 3 == 0; }

// With a 32-byte vertex, 67,108,863 vertices give 2,147,483,616 bytes and pass; one more reaches
// 2^31 and throws.
std::uint64_t Product(std::uint64_t count, std::uint64_t size) {
  if (count * size > LargestInt) throw OverflowError("Region-pack size overflows");
  return count * size;
}

// The order of the tests matters: FullLevelCount is reached only with sides already known to be at
// least 1.
bool IsSound(const Pack::ArrayEntry& array, int longestSide) {
  return Within(array.width, 1, longestSide) && Within(array.height, 1, longestSide) &&
         Within(array.mips, 1, std::min<int>(Pack::MaximumArrayMips, FullLevelCount(array.width, array.height))) &&
         Within(array.slices, 1, Pack::MaximumArraySlices);
}

// Copies instead of casting the pointer, because a mesh's index offset need not be a multiple of
// the index size. The range must lie inside `data`; the Parser checks that before its first call.
template <class Index>
std::vector<std::uint32_t> ReadIndices(const Bytes& data, std::size_t offset, std::size_t count) {
  std::vector<Index> indices(count);
  std::memcpy(indices.data(), data.data() + offset, count * sizeof(Index));
  return {indices.begin(), indices.end()};
}

// The values of one section, in their order.
class Reader {
 public:
  Reader(ByteSpan bytes, ByteSpan strings) : rest(bytes), strings(strings) {}

  std::uint32_t UInt() { return Next<std::uint32_t>(); }
  std::int32_t SignedInt() { return Next<std::int32_t>(); }
  // Unsigned, yet small enough to become an int without changing sign. 0x80000000 throws here but
  // passes UInt, which the flag word of a submesh needs.
  std::uint32_t Int() { return AtMost(UInt(), LargestInt, "Region-pack value out of range"); }
  std::uint32_t Count() { return AtMost(Int(), Pack::MaximumCount, "Region-pack count exceeds limit"); }
  // Stored in 64 bits; the limit makes the narrowing to 32 bits in AtMost lossless.
  std::size_t Offset() { return AtMost(Next<std::uint64_t>(), LargestInt, "Region-pack offset out of range"); }
  float Float() {
    const float value = Next<float>();
    Demand(std::isfinite(value), "Non-finite region-pack value");
    return value;
  }
  // The braces are essential: they evaluate the reads from left to right, while parentheses would
  // leave the order of x, y and z to the compiler. The record methods below depend on the same
  // rule.
  Vec3 Vector() { return Vec3{Float(), Float(), Float()}; }
  Vec4 Vector4() { return Vec4{Vector(), Float()}; }
  // Two integers refer into the string section: offset 10 with length 5 needs at least 15 bytes
  // there. The result is a copy, so it does not depend on the section's memory.
  std::string Text() {
    const std::size_t offset = Int(), length = Int();
    Demand(offset + length <= strings.size(), "Region-pack string exceeds table");
    return DecodeUtf8Lossy(strings.subspan(offset, length));
  }

 private:
  template <class N>
  N Next() {
    Demand(rest.size() >= sizeof(N), "Truncated region-pack section");
    // The exchange advances `rest` and passes on the span as it was before: reading 4 bytes of 12
    // leaves 8 for the next call.
    return ReadLittle<N>(std::exchange(rest, rest.subspan(sizeof(N))), 0);
  }
  // Takes 64 bits so that a wide value is compared before it is narrowed, not after.
  static std::uint32_t AtMost(std::uint64_t value, std::uint64_t most, const char* complaint) {
    Demand(value <= most, complaint);
    return std::uint32_t(value);
  }

  ByteSpan rest, strings;
};

class Parser {
 public:
  // The file length is computed here, in the initializer, because the body then moves `data` away.
  Parser(ByteSpan head, Bytes data) : head(head), sections(Pack::ReadSections(head, head.size() + data.size())) {
    pack.data = std::move(data);
  }

  Pack Parse() {
    const Pack::Section text = Find("STRS"), bulk = Find("DATA");
    // DATA must begin exactly where `head` ends and fill the rest. Hence the offsets inside
    // records count from the start of DATA, not of the file.
    Demand(bulk.offset == head.size() && bulk.length == pack.data.size(), DataMustEnd);
    // Must precede the first call of Records, since each Reader takes its own copy of this span.
    strings = BytesOf(text);
    // MESH comes before OBJS, and TEXA before MATL, because the later records are checked against
    // the earlier tables.
    pack.meshes = Records("MESH", &Parser::Mesh);
    pack.cells = Records("CELL", &Parser::Cell);
    pack.objects = Records("OBJS", &Parser::Object);
    pack.ground = Records("GRND", &Parser::Ground);
    // Cells are read before the objects and ground parts they refer to, so their ranges can be
    // checked only now.
    CheckCellRanges();
    pack.terrainMaterials = Records("TMAT", &Parser::Number);
    // Optional. Without it `terrains` stays empty, and a submesh with the terrain flag fails in
    // CheckMaterialReferences.
    if (sections.contains("TERL")) pack.terrains = Records("TERL", &Parser::Terrain);
    pack.arrays = Records("TEXA", &Parser::Array);
    pack.materials = Records("MATL", &Parser::Material);
    if (sections.contains("MATN")) NameMaterials();
    CheckMaterialReferences();
    CheckCellIds();
    // `pack` is a member, so a plain return would copy it together with the whole bulk. The Parser
    // is spent afterwards.
    return std::move(pack);
  }

 private:
  Pack::Section Find(const std::string& name) const {
    const auto found = sections.find(name);
    if (found == sections.end()) throw DataError("Region-pack section missing: " + name);
    return found->second;
  }

  ByteSpan BytesOf(Pack::Section section) const {
    // ReadSections compared the section with the whole file only, but `head` stops where DATA
    // begins.
    Demand(section.offset + section.length <= head.size(), "Region-pack section overlaps DATA");
    return head.subspan(section.offset, section.length);
  }

  // Reserves no memory: the declared count may be larger than the number of records that follow.
  template <class Record>
  std::vector<Record> Records(const std::string& name, Record (Parser::*read)(Reader&) const) const {
    Reader in(BytesOf(Find(name)), strings);
    std::vector<Record> records;
    // A count of zero gives an empty table. If the section ends before the count is reached, the
    // Reader throws at the first missing value.
    for (std::uint32_t left = in.Count(); left > 0; --left) records.push_back((this->*read)(in));
    return records;
  }

  void CheckRange(std::size_t offset, std::uint64_t bytes) const {
    Demand(offset % 4 == 0 && offset + bytes <= pack.data.size(), "Region-pack data range exceeds DATA");
  }

  // Call it only after the range and the index count have been checked: Indices copies without
  // looking at the bounds, and the maximum of an empty list is undefined.
  template <class Entry>
  void CheckIndices(const Entry& entry) const {
    Demand(std::ranges::max(pack.Indices(entry)) < entry.vertexCount, "Region-pack index exceeds its vertex count");
  }

  Pack::MeshEntry Mesh(Reader& in) const {
    constexpr std::uint32_t TerrainFlag = 0x80000000, LastShort = 65535;
    Pack::MeshEntry mesh{.vertexCount = in.Int(), .indexCount = in.Int(), .indexBits = in.Int()};
    const std::uint32_t submeshes = in.Count();
    mesh.vertexOffset = in.Offset();
    mesh.indexOffset = in.Offset();
    mesh.min = in.Vector();
    mesh.max = in.Vector();
    mesh.name = in.Text();
    // With at most 65535 vertices the highest valid index is 65534, so 0xffff never occurs as an
    // index in a 16-bit mesh.
    const bool indexable = mesh.indexBits == 32 || (mesh.indexBits == 16 && mesh.vertexCount <= LastShort);
    if (mesh.vertexCount == 0 || !AreTriangles(mesh.indexCount) || !indexable || submeshes == 0)
      throw DataError("Invalid region-pack mesh " + mesh.name);
    CheckRange(mesh.vertexOffset, Product(mesh.vertexCount, Pack::VertexStride));
    // Not CheckRange, as that would demand an offset divisible by 4, which a run of 16-bit indices
    // need not have.
    Demand(mesh.indexOffset + Product(mesh.indexCount, mesh.indexBits / 8) <= pack.data.size(),
           "Region-pack index range exceeds DATA");
    while (mesh.submeshes.size() < submeshes) {
      // The top bit of the word selects the table and the rest is the index: 0x80000003 means
      // entry 3 of `terrains`, and 3 means entry 3 of `materials`.
      const std::uint32_t start = in.Int(), count = in.Int(), word = in.UInt(), material = word & ~TerrainFlag;
      // Both start and count must fall on whole triangles. In a mesh of 12 indices, start 6 with
      // count 6 fits, while start 9 with count 6 ends at 15 and throws. Whether the material
      // exists is checked after MATL.
      if (!AreTriangles(count) || start % 3 != 0 || start + count > mesh.indexCount || material > LastShort)
        throw DataError("Invalid region-pack submesh in " + mesh.name);
      mesh.submeshes.push_back({start, count, material, word != material});
    }
    CheckIndices(mesh);
    return mesh;
  }

  Pack::CellEntry Cell(Reader& in) const { return {in.Text(), in.Vector(), in.Int(), in.Int(), in.Int(), in.Int()}; }

  Pack::ObjectEntry Object(Reader& in) const {
    Pack::ObjectEntry object{in.Int(), in.Text(), {in.Vector()}};
    const Vec4 turn = in.Vector4();
    // The file stores x, y, z, w, but the constructor takes w first.
    object.pose.rotation = Quat(turn.w, turn.x, turn.y, turn.z);
    object.pose.scale = in.Vector();
    Demand(object.mesh < pack.meshes.size(), "Region-pack object references a missing mesh");
    return object;
  }

  Pack::GroundEntry Ground(Reader& in) const {
    const Pack::GroundEntry part{in.Int(), in.Int(), in.Offset(), in.Offset()};
    Demand(part.vertexCount >= 3 && AreTriangles(part.indexCount), "Invalid region-pack ground part");
    CheckRange(part.vertexOffset, Product(part.vertexCount, Pack::GroundVertexStride));
    CheckRange(part.indexOffset, Product(part.indexCount, sizeof(std::uint32_t)));
    CheckIndices(part);
    return part;
  }

  std::uint32_t Number(Reader& in) const { return in.Int(); }
  std::string Name(Reader& in) const { return in.Text(); }

  Pack::TerrainEntry Terrain(Reader& in) const {
    constexpr int LongestSide = 2048, LastMode = 2;
    Pack::TerrainEntry terrain{.grid = in.Vector4(), .grid2 = Vec4(in.Vector(), 0)};
    const std::uint32_t side = in.Int();
    // One side serves for width and height, so the diffuse array is square. `linear` is not in the
    // file and stays false.
    terrain.diffuse = {.width = side, .height = side, .mips = in.Int(), .slices = in.Int()};
    terrain.weightWidth = in.Int();
    terrain.weightHeight = in.Int();
    terrain.weightSlices = in.Int();
    const std::uint32_t layers = in.Int();
    terrain.diffuse.offset = in.Offset();
    terrain.weightOffset = in.Offset();
    // Used only when there are weight slices; with none, the stored weight size may be anything.
    const bool weightsFit = Within(terrain.weightWidth, 2, LongestSide) && Within(terrain.weightHeight, 2, LongestSide);
    Demand(Within(layers, 1, Pack::MaximumTerrainLayers) && IsSound(terrain.diffuse, LongestSide) &&
               terrain.diffuse.slices <= layers && terrain.weightSlices <= layers &&
               (terrain.weightSlices == 0 || weightsFit),
           "Invalid region-pack terrain");
    CheckRange(terrain.diffuse.offset, Product(terrain.diffuse.slices, terrain.diffuse.SliceBytes()));
    // One byte for each texel: 2 slices of 512 x 512 need 524,288 bytes. The limits checked above
    // keep the product at 67,108,864 or less.
    const std::uint64_t weights = std::uint64_t{terrain.weightSlices} * terrain.weightWidth * terrain.weightHeight;
    Demand(terrain.weightOffset + weights <= pack.data.size(), "Region-pack terrain weights exceed DATA");

    for (std::uint32_t index = 0; index < layers; ++index) {
      const Pack::TerrainLayer layer{in.Vector(), in.Vector(), in.UInt(), in.UInt(), in.SignedInt()};
      // With no weight slices the upper bound becomes -1 as well, so that each layer must then say
      // "none".
      Demand(layer.mode <= LastMode && layer.diffuseSlice < terrain.diffuse.slices &&
                 Within(layer.weightSlice, -1, int(terrain.weightSlices) - 1),
             "Invalid region-pack terrain layer");
      // The first layer is kept even without weights; later ones without are validated and then
      // dropped. Weight slices -1, 0, -1, 1 leave three layers, so `layers` can be shorter than
      // the stored count.
      if (index == 0 || layer.weightSlice >= 0) terrain.layers.push_back(layer);
    }
    return terrain;
  }

  Pack::ArrayEntry Array(Reader& in) const {
    constexpr int LongestSide = 4096;
    Pack::ArrayEntry array{in.Int(), in.Int(), in.Int(), in.Int()};
    const std::uint32_t linear = in.UInt();
    array.linear = linear == 1;
    array.offset = in.Offset();
    Demand(IsSound(array, LongestSide) && linear <= 1, "Invalid region-pack texture array");
    CheckRange(array.offset, Product(array.slices, array.SliceBytes()));
    return array;
  }

  Pack::MaterialEntry Material(Reader& in) const {
    Pack::MaterialEntry material{.base = {in.SignedInt(), in.SignedInt()}, .baseColor = in.Vector4()};
    material.emissive = {in.SignedInt(), in.SignedInt()};
    material.emissiveColor = Vec4(in.Vector(), 1);
    const std::uint32_t alpha = in.UInt();
    material.cutoff = in.Float();
    const std::uint32_t doubleSided = in.UInt();
    // The number must be checked before the cast below, which would accept a value outside the
    // enumeration.
    Demand(alpha <= std::uint32_t(Pack::Alpha::Blend) && doubleSided <= 1, "Invalid region-pack material");
    material.alpha = Pack::Alpha(alpha);
    material.doubleSided = doubleSided == 1;
    for (const Pack::TextureSlot slot : {material.base, material.emissive}) {
      // An unset slot has array -1 and its slice is ignored. The left test guards the lookup on
      // the right, and IsSound guarantees at least one slice, so the subtraction cannot wrap.
      Demand(Within(slot.array, -1, std::ssize(pack.arrays) - 1) &&
                 (!slot.IsSet() || Within(slot.slice, 0, pack.arrays[slot.array].slices - 1)),
             "Region-pack material texture out of range");
    }
    return material;
  }

  // Names are matched to materials by position alone, hence the equal counts. Without this section
  // the names stay empty.
  void NameMaterials() {
    std::vector<std::string> names = Records("MATN", &Parser::Name);
    Demand(names.size() == pack.materials.size(), "Region-pack material names differ from materials");
    for (std::size_t i = 0; i < names.size(); ++i) pack.materials[i].name = std::move(names[i]);
  }

  void CheckCellRanges() const {
    for (const Pack::CellEntry& cell : pack.cells) {
      // With 10 objects, first 7 and count 3 is the last range of that length that fits. An empty
      // range may start at the very end.
      Demand(cell.firstObject + cell.objectCount <= pack.objects.size() &&
                 cell.firstGround + cell.groundCount <= pack.ground.size(),
             "Region-pack cell range exceeds tables");
    }
  }

  void CheckMaterialReferences() const {
    for (const Pack::MeshEntry& mesh : pack.meshes) {
      for (const Pack::SubmeshEntry& submesh : mesh.submeshes) {
        Demand(submesh.material < (submesh.terrain ? pack.terrains.size() : pack.materials.size()),
               "Region-pack submesh references a missing material");
      }
    }
  }

  void CheckCellIds() const {
    // The views point into the ids in `pack.cells`, which must not change while the set exists.
    std::set<std::string_view> ids;
    for (const Pack::CellEntry& cell : pack.cells) {
      if (!ids.insert(cell.id).second) throw DataError("Duplicate region-pack cell " + cell.id);
    }
  }

  // Borrowed, as is `strings`, which points into it: the caller's bytes must outlive Parse.
  const ByteSpan head;
  const Pack::Sections sections;
  ByteSpan strings;
  Pack pack;
};

}  // namespace

std::size_t Pack::ArrayEntry::MipBytes(int mip) const {
  // The longer side can still be shrinking when the shorter has reached zero: level 8 of 256 x 128
  // shifts to 1 x 0 and is counted as 1 x 1.
  return PictureBytes(TextureFormat::Astc6x6, std::max(1u, width >> mip), std::max(1u, height >> mip));
}

std::size_t Pack::ArrayEntry::SliceBytes() const {
  std::size_t bytes = 0;
  for (std::uint32_t mip = 0; mip < mips; ++mip) bytes += MipBytes(mip);
  return bytes;
}

// Needs just the first HeaderBytes bytes, so a caller can learn how much to read next. Ten
// sections give 16 + 10 * 24 = 256 bytes.
std::size_t Pack::TableBytes(ByteSpan header) {
  Demand(header.size() >= HeaderBytes && AsText(header).starts_with("OVRP"), "Not a region-pack file");
  Demand(ReadLittle<std::uint32_t>(header, 4) == Version, "Unsupported region-pack version");
  const std::size_t count = ReadLittle<std::uint32_t>(header, 8);
  Demand(count <= MostSections, BadTable);
  return HeaderBytes + count * TableEntryBytes;
}

Pack::Sections Pack::ReadSections(ByteSpan table, std::uint64_t fileLength) {
  const std::size_t end = TableBytes(table);
  Demand(table.size() >= end && fileLength <= LargestInt, BadTable);
  Sections sections;
  for (std::size_t at = HeaderBytes; at < end; at += TableEntryBytes) {
    const ByteSpan name = table.subspan(at, 4);
    const auto offset = ReadLittle<std::uint64_t>(table, at + 8), length = ReadLittle<std::uint64_t>(table, at + 16);
    // Comparing the length with what remains avoids adding two 64-bit values that might wrap. In a
    // file of 1000 bytes, offset 900 allows length 100 but not 101. A repeated name fails too,
    // because emplace does not insert it.
    if (offset > fileLength || length > fileLength - offset ||
        !sections.emplace(AsText(name), Section{offset, length}).second)
      throw DataError("Invalid region-pack section " + DecodeUtf8Lossy(name));
  }
  return sections;
}

std::size_t Pack::DataStart(ByteSpan table, std::uint64_t fileLength) {
  Sections sections = ReadSections(table, fileLength);
  // Taking DATA out of the map leaves just the other sections for the loop, each of which must end
  // before DATA starts.
  const auto bulk = sections.extract("DATA");
  Demand(bulk && bulk.mapped().offset + bulk.mapped().length == fileLength, DataMustEnd);
  for (const auto& [name, section] : sections)
    Demand(section.offset + section.length <= bulk.mapped().offset, "Region-pack section overlaps DATA");
  return bulk.mapped().offset;
}

Pack Pack::Parse(ByteSpan head, Bytes data) { return Parser(head, std::move(data)).Parse(); }

std::vector<std::uint32_t> Pack::Indices(const MeshEntry& mesh) const {
  return (mesh.indexBits == 16 ? ReadIndices<std::uint16_t> : ReadIndices<std::uint32_t>)(data, mesh.indexOffset,
                                                                                          mesh.indexCount);
}

std::vector<std::uint32_t> Pack::Indices(const GroundEntry& part) const {
  return ReadIndices<std::uint32_t>(data, part.indexOffset, part.indexCount);
}

}  // namespace orvessa
