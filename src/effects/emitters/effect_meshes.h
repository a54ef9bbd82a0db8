#pragma once

#include "effects/bank/effect_files.h"
#include "effects/bank/load_cache.h"
#include "effects/emitters/effect_geometry.h"

namespace orvessa {

struct EffectMesh {
  Snapshot<EffectData::Geometry> geometry;
  Snapshot<std::vector<Vec3>> frames{};  // frame after frame; null when not animated
};

// The meshes of effects. Files are read and decoded on workers.
class EffectMeshes {
 public:
  static constexpr std::size_t Retained = 96, MaximumSections = 24;

  explicit EffectMeshes(const EffectFiles& files);
  EffectMeshes(const EffectMeshes&) = delete;

  static bool Path(std::string_view path) { return EffectFiles::IsIn(EffectFiles::Meshes, path); }
  static bool ValidSections(std::span<const EffectData::Section> sections);
  // Both give null for a bad file.
  static Snapshot<EffectData::Geometry> Parse(ByteSpan file);
  static Snapshot<std::vector<Vec3>> DecodeFrames(const EffectData::Geometry& geometry, ByteSpan file);

  void Prefetch(const std::string& path);
  // Returns nothing while the mesh is loading; null for one that cannot be loaded.
  std::optional<Snapshot<EffectMesh>> TryGet(const std::string& path);
  void Pump() { cache.Pump(); }
  void LoadMeshBlocking(const std::string& path);

 private:
  LoadCache<EffectMesh>::Load AddFrames(Snapshot<EffectMesh>& mesh);

  const EffectFiles& files;
  LoadCache<EffectMesh> cache;
  std::map<std::string, Snapshot<std::vector<Vec3>>> frameAssets;
};

}  // namespace orvessa
