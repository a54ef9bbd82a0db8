#include "actors/dressing/merged_meshes.h"

#include <algorithm>
#include <map>

#include "actors/dressing/scene_wide.h"
#include "measure/game_performance.h"
#include "models/materials/actor_lit_materials.h"

namespace orvessa {
namespace {

using Parts = std::span<SkinnedRenderer* const>;

// How the parts' bones and materials are numbered in the merged mesh.
struct Layout {
  explicit Layout(Parts parts);

  std::vector<Ref<SceneObject>> bones;
  std::vector<Mat4> bindPoses;
  std::vector<int> slotOf;  // for each bone of each part
  std::vector<Ref<Material>> materials;
  std::vector<int> groupOf;  // for each piece of each part's mesh
};

bool SamePose(const Mat4& a, const Mat4& b) {
  constexpr float Tolerance = 1e-5f;
  for (int column = 0; column < 4; ++column)
    if (!glm::all(glm::lessThanEqual(glm::abs(a[column] - b[column]), Vec4(Tolerance)))) return false;
  return true;
}

Layout::Layout(Parts parts) {
  for (const SkinnedRenderer* part : parts) {
    const std::span<const Mat4> poses = part->mesh->BindPoses();
    for (std::size_t bone = 0; bone < part->bones.size(); ++bone) {
      std::size_t slot = std::ranges::find(bones, part->bones[bone]) - bones.begin();
      if (slot == bones.size() || !SamePose(bindPoses[slot], poses[bone])) {
        slot = bones.size();
        bones.push_back(part->bones[bone]);
        bindPoses.push_back(poses[bone]);
      }
      slotOf.push_back(int(slot));
    }
    for (const Ref<Material>& material : part->materials) {
      // Every file brings its own material, but most show the same shared texture in the same way.
      const auto alike = [&](const Ref<Material>& known) {
        return known == material || ActorLitMaterials::Alike(*known, *material);
      };
      groupOf.push_back(int(std::ranges::find_if(materials, alike) - materials.begin()));
      if (groupOf.back() == std::ssize(materials)) materials.push_back(material);
    }
  }
}

// Two FNV-1a hashes. The materials themselves are no part of it: each wearer's renderer has its own list.
MergedMeshes::Key KeyOf(Parts parts, const Layout& layout) {
  constexpr std::uint64_t Offset = 0xCBF29CE484222325, Prime = 0x100000001B3, GoldenRatio = 0x9E3779B97F4A7C15;
  const auto mix = [](std::uint64_t& hash, std::uint32_t value) { hash = (hash ^ value) * Prime; };
  MergedMeshes::Key key{Offset, Offset ^ GoldenRatio};
  for (const SkinnedRenderer* part : parts) mix(key.meshes, part->mesh.Id());
  mix(key.meshes, std::uint32_t(parts.size()));
  for (const int slot : layout.slotOf) mix(key.layout, slot);
  mix(key.layout, 0xFFFFFFFF);
  for (const int group : layout.groupOf) mix(key.layout, group);
  return key;
}

// A part that lacks what another one has gets `neutral`.
template <class V>
void JoinAttribute(MeshData& merged, Parts parts, Attribute what, V neutral, bool always = false) {
  if (!always &&
      std::ranges::none_of(parts, [&](const auto* part) { return part->mesh->Data()->Components(what) > 0; }))
    return;
  std::vector<V> all, values;
  for (const SkinnedRenderer* part : parts) {
    const MeshData& data = *part->mesh->Data();
    data.Read(what, values);
    for (int missing = data.Components(what); missing < V::length(); ++missing)
      for (V& value : values) value[missing] = neutral[missing];
    values.resize(data.vertexCount, neutral);
    all.insert(all.end(), values.begin(), values.end());
  }
  merged.Write(what, all);
}

void JoinVertices(MeshData& merged, Parts parts) {
  const MeshData& first = *parts.front()->mesh->Data();
  // Parts of one maker have the same fields, and then their bytes can simply follow each other.
  if (first.Components(Attribute::Uv0) > 0 &&
      std::ranges::all_of(parts, [&](const auto* part) { return part->mesh->Data()->fields == first.fields; })) {
    merged.fields = first.fields;
    for (const SkinnedRenderer* part : parts) {
      const MeshData& data = *part->mesh->Data();
      merged.vertexCount += data.vertexCount;
      for (int stream = 0; stream < StreamCount; ++stream)
        merged.streams[stream].insert(merged.streams[stream].end(), data.streams[stream].begin(),
                                      data.streams[stream].end());
    }
    return;
  }
  JoinAttribute(merged, parts, Attribute::Position, Vec3(0), true);
  JoinAttribute(merged, parts, Attribute::Normal, Vec3(0, 1, 0));
  JoinAttribute(merged, parts, Attribute::Tangent, Vec4(1, 0, 0, 1));
  JoinAttribute(merged, parts, Attribute::Uv0, Vec2(0), true);
  JoinAttribute(merged, parts, Attribute::Uv1, Vec2(0));
  JoinAttribute(merged, parts, Attribute::Color, Vec4(1));
}

bool JoinWeights(MeshData& merged, Parts parts, const Layout& layout) {
  std::size_t firstBone = 0;
  for (const SkinnedRenderer* part : parts) {
    const MeshData& data = *part->mesh->Data();
    if (data.boneCounts.size() != data.vertexCount) return false;
    merged.boneCounts.insert(merged.boneCounts.end(), data.boneCounts.begin(), data.boneCounts.end());
    for (const auto [weight, bone] : data.weights) {
      const bool exists = bone >= 0 && bone < std::ssize(part->bones);
      if (!exists && weight > 0) return false;
      merged.weights.push_back({weight, layout.slotOf[firstBone + (exists ? bone : 0)]});
    }
    firstBone += part->bones.size();
  }
  merged.bindPoses = layout.bindPoses;
  return true;
}

void JoinTriangles(MeshData& merged, Parts parts, const Layout& layout) {
  std::vector<std::vector<std::uint32_t>> groups(layout.materials.size());
  std::uint32_t firstVertex = 0;
  std::size_t piecesBefore = 0;
  for (const SkinnedRenderer* part : parts) {
    const MeshData& data = *part->mesh->Data();
    for (const MeshPart& piece : data.parts) {
      std::vector<std::uint32_t>& group = groups[layout.groupOf[piecesBefore++]];
      for (const std::uint32_t index : std::span(data.indices).subspan(piece.firstIndex, piece.indexCount))
        group.push_back(firstVertex + piece.baseVertex + index);
    }
    firstVertex += data.vertexCount;
  }
  for (const std::vector<std::uint32_t>& group : groups) merged.AddPart(group);
}

Owned<Mesh> Build(Parts parts, const Layout& layout) {
  const auto scope = GamePerformance::Measure("Actors.SkinMergeBuild");
  MeshData merged{.name = "Merged outfit"};
  if (!JoinWeights(merged, parts, layout)) return nullptr;
  JoinVertices(merged, parts);
  JoinTriangles(merged, parts, layout);
  merged.FitBounds();
  return Mesh::Create(std::move(merged), true);
}

struct Cache final : Component {
  struct SharedMesh {
    Owned<Mesh> mesh;
    int references = 0;
  };

  void KeepIdle(std::size_t most) {
    for (; idle.size() > most; idle.erase(idle.begin())) meshes.erase(idle.front());
  }
  void OnDestroy() override {
    meshes.clear();
    idle.clear();
  }

  std::map<MergedMeshes::Key, SharedMesh> meshes;
  std::vector<MergedMeshes::Key> idle;  // oldest first
};

using Shared = SceneWide<Cache>;

}  // namespace

std::optional<MergedMeshes::Outfit> MergedMeshes::Rent(Parts parts) {
  Cache& cache = Shared::Get("Merged outfits");
  Layout layout(parts);
  const Key key = KeyOf(parts, layout);
  const auto known = cache.meshes.find(key);
  if (known != cache.meshes.end() && known->second.mesh) {
    GamePerformance::Increment("Actors.SkinMergeCacheHits");
  } else {
    Owned<Mesh> mesh = Build(parts, layout);
    if (!mesh) return std::nullopt;
    cache.meshes[key].mesh = std::move(mesh);
    GamePerformance::Increment("Actors.SkinMergeMeshesBuilt");
  }
  std::erase(cache.idle, key);
  Cache::SharedMesh& shared = cache.meshes.at(key);
  ++shared.references;
  return Outfit{key, shared.mesh, std::move(layout.bones), std::move(layout.materials)};
}

void MergedMeshes::Return(Key key) {
  Cache* cache = Shared::Find();
  if (!cache || !cache->meshes.contains(key) || --cache->meshes.at(key).references > 0) return;
  cache->idle.push_back(key);
  cache->KeepIdle(IdleMeshLimit);
  GamePerformance::Counter("Actors.SkinMergeIdleMeshes", std::ssize(cache->idle));
}

void MergedMeshes::TrimUnused() {
  if (Cache* cache = Shared::Find()) cache->KeepIdle(0);
}

int MergedMeshes::Count() { return Shared::Find() ? int(Shared::Find()->meshes.size()) : 0; }

int MergedMeshes::IdleCount() { return Shared::Find() ? int(Shared::Find()->idle.size()) : 0; }

}  // namespace orvessa
