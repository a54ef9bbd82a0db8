/*
 * Holds a decoded model as plain structs that refer to one another by index instead of by pointer.
 * OVModelData owns the lists: a mesh names its node and skin, a submesh its material, and a clip
 * its range of curves. The decoder fills the lists once and the loader reads them through a shared
 * const snapshot, so the position of an item in its list is its identity.
 */
#pragma once

#include <string>
#include <vector>

#include "engine/render/mesh_data.h"
#include "import/animation/animation_curve_cache.h"
#include "runtime/crypto.h"

// Contents of a decoded model container, in the engine's space. Every index has been validated.
namespace orvessa {

struct OVModelNode {
  std::string name;
  int parent = -1;  // index of an earlier node
  Pose pose{};
};

struct OVModelSubmesh {
  std::uint32_t indexStart = 0, indexCount = 0, material = 0;
};

struct OVModelSkin {
  std::vector<int> joints;
  std::vector<Mat4> bindposes;
};

struct OVModelMesh {
  MeshData data;  // with a part for each submesh
  std::string partTag;
  int node = 0, skin = -1, rootBone = -1, maxInfluences = 0;
  // The mesh uses the submeshes from here on, as many as data.parts has entries.
  int firstSubmesh = 0;
  Bounds skinBounds{};
};

enum class OVModelAlphaMode : std::uint8_t { Opaque, Mask, Blend };
enum class OVModelAlphaPolicy : std::uint8_t { None, Cutoff, Opaque, Brighten };

struct OVModelMaterialSpec {
  int index = 0;
  std::string name;
  OVModelAlphaMode alphaMode{};
  OVModelAlphaPolicy policy{};
  bool doubleSided = false, topLeftOrigin = false, textured = false, unlit = false;
  float alphaCutoff = 0;
  Vec4 baseColor{1};
  std::string textureId, sourcePackageSha256, textureSha256;
  int width = 0, height = 0, mipCount = 0;
  int blockSize = 0;  // 0 when it is not ASTC
};

struct OVModelClip {
  std::string name;
  float length = 0, sourceFps = 0;
  bool loop = false;
  // The ranges of successive clips join without a gap: clips with 3 and 2 curves start at 0 and 3.
  std::uint32_t firstCurve = 0, curveCount = 0;
  // bakedStart is a byte offset into bakedMatrices; both stay 0 when the tables are skipped.
  std::size_t bakedStart = 0, bakedFrames = 0;
};

struct OVModelSocket {
  std::string name;
  int node = 0, kind = 0;
};

struct OVModelMeta {
  Vec3 boundsMin{}, boundsMax{};
  float soleLow = 0, soleHigh = 0;
  int vertices = 0;
};

struct OVModelData {
  static constexpr std::uint32_t FlagSkinned = 1, FlagAnimated = 2, FlagBaked = 4, FlagHairRoots = 8;

  bool Skinned() const { return flags & FlagSkinned; }

  std::uint32_t flags = 0;
  Hash256 sourceSha256{};
  std::vector<OVModelNode> nodes;
  std::vector<OVModelMesh> meshes;
  std::vector<OVModelSubmesh> submeshes;
  std::vector<OVModelSkin> skins;
  std::vector<OVModelMaterialSpec> materials;
  std::vector<OVModelClip> clips;
  std::vector<OVModelSocket> sockets;
  OVModelMeta meta;
  AnimationCurveCache::Data curves;
  Bytes bakedMatrices;
};

}  // namespace orvessa
