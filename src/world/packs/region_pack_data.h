#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/math.h"
#include "runtime/bytes.h"
#include "settings/base.h"

namespace orvessa {

// The file "region.ovr": a whole region, prebuilt. A header and a table of sections, the small sections, and last the
// bulk, DATA, which the tables below point into. Plain data, for any thread.
struct RegionPackData {
  static constexpr std::uint32_t Version = 2, MaximumCount = 4'194'304;
  static constexpr std::uint32_t MaximumTerrainLayers = 16, MaximumArraySlices = 256, MaximumArrayMips = 12;
  static constexpr std::size_t HeaderBytes = 16, VertexStride = 32, GroundVertexStride = 12;

  struct Section {
    std::size_t offset, length;
  };
  using Sections = std::map<std::string, Section, std::less<>>;

  struct SubmeshEntry {
    std::uint32_t start, count;
    std::uint32_t material;  // index in `terrains` or in `materials`
    bool terrain;
  };
  struct MeshEntry {
    std::uint32_t vertexCount, indexCount, indexBits;
    std::size_t vertexOffset, indexOffset;
    Vec3 min, max;
    std::string name;
    std::vector<SubmeshEntry> submeshes;
  };
  struct CellEntry {
    std::string id;
    Vec3 anchor;
    std::uint32_t firstObject, objectCount, firstGround, groundCount;
  };
  struct ObjectEntry {
    std::uint32_t mesh;
    std::string name;
    Pose pose;  // relative to its cell's anchor
  };
  struct GroundEntry {
    std::uint32_t vertexCount, indexCount;
    std::size_t vertexOffset, indexOffset;
  };
  // ASTC 6 x 6: slice after slice, each with its mips.
  struct ArrayEntry {
    std::size_t MipBytes(int mip) const;
    std::size_t SliceBytes() const;

    std::uint32_t width, height, mips, slices;
    bool linear;
    std::size_t offset;
  };
  struct TerrainLayer {
    Vec3 u, v;
    std::uint32_t mode, diffuseSlice;
    std::int32_t weightSlice;  // -1: none
  };
  struct TerrainEntry {
    Vec4 grid, grid2;
    ArrayEntry diffuse;
    std::uint32_t weightWidth, weightHeight, weightSlices;  // a byte for each texel
    std::size_t weightOffset;
    std::vector<TerrainLayer> layers;
  };
  struct TextureSlot {
    std::int32_t array, slice;
    bool IsSet() const { return array >= 0; }
  };
  enum class Alpha { Opaque, Mask, Blend };
  struct MaterialEntry {
    TextureSlot base, emissive;
    Vec4 baseColor, emissiveColor;
    Alpha alpha;
    float cutoff;
    bool doubleSided;
    std::string name;
  };

  // ---- The functions below throw DataError for an invalid file.

  // The length of header and section table.
  static std::size_t TableBytes(ByteSpan header);
  static Sections ReadSections(ByteSpan table, std::uint64_t fileLength);
  static std::size_t DataStart(ByteSpan table, std::uint64_t fileLength);
  // `head` is everything before DATA. Every range and index of the result has been checked.
  static RegionPackData Parse(ByteSpan head, Bytes data);

  std::vector<std::uint32_t> Indices(const MeshEntry& mesh) const;
  std::vector<std::uint32_t> Indices(const GroundEntry& part) const;

  Bytes data;
  std::vector<MeshEntry> meshes;
  std::vector<CellEntry> cells;
  std::vector<ObjectEntry> objects;
  std::vector<GroundEntry> ground;
  std::vector<std::uint32_t> terrainMaterials;  // not used
  std::vector<TerrainEntry> terrains;
  std::vector<ArrayEntry> arrays;
  std::vector<MaterialEntry> materials;
};

}  // namespace orvessa
