/*
 * Joins the skinned parts of an outfit into one mesh and shares it between wearers. Renting
 * numbers the distinct bones and materials of the parts and hashes this numbering and the mesh ids
 * into a key; only if the cache has no mesh for the key are weights, vertices and triangles joined
 * by that numbering. Wearers are counted for each key, and a mesh without any waits in an idle
 * list until it is rented again or dropped. Bones and materials come from the wearer's own
 * renderers and are not cached.
 */
#include "actors/dressing/merged_meshes.h"

#include <algorithm>
#include <map>

#include "actors/dressing/scene_wide.h"
#include "engine/render/mesh_memory.h"
#include "measure/game_performance.h"
#include "models/materials/actor_lit_materials.h"

namespace orvessa {
namespace {

using Parts = std::span<SkinnedRenderer* const>;

// The parts of a merged mesh, and the numbering of their bones and materials in it.
struct Recipe {
  std::vector<Ref<Mesh>> meshes;
  std::vector<Mat4> bindPoses;
  std::vector<int> slotOf;   // for each bone of each part
  std::vector<int> groupOf;  // for each piece of each part's mesh
  std::size_t groups = 0;
};

// Adds what belongs to one wearer. Build takes only the Recipe part, so the copy kept for
// rebuilding holds no actor's bones or materials.
struct Layout : Recipe {
  explicit Layout(Parts parts);

  std::vector<Ref<SceneObject>> bones;
  std::vector<Ref<Material>> materials;
};

bool SamePose(const Mat4& a, const Mat4& b) {
  constexpr float Tolerance = 1e-5f;
  for (int column = 0; column < 4; ++column)
    if (!glm::all(glm::lessThanEqual(glm::abs(a[column] - b[column]), Vec4(Tolerance)))) return false;
  return true;
}

Layout::Layout(Parts parts) {
  for (const SkinnedRenderer* part : parts) {
    meshes.push_back(part->mesh);
    const std::span<const Mat4> poses = part->mesh->BindPoses();
    for (std::size_t bone = 0; bone < part->bones.size(); ++bone) {
      // A slot is one bone with one bind pose. Two parts that bind the same bone alike share it;
      // if the poses differ by more than the tolerance, the bone is listed again, because a slot
      // can carry only one bind pose.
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
      // For a new material the index equals the list's size, which is the place it takes in the
      // next line. JoinTriangles reads one entry per mesh piece, so each part needs as many
      // materials as pieces.
      groupOf.push_back(int(std::ranges::find_if(materials, alike) - materials.begin()));
      if (groupOf.back() == std::ssize(materials)) materials.push_back(material);
    }
  }
  groups = materials.size();
}

// Two FNV-1a hashes. The materials themselves are no part of it: each wearer's renderer has its own list.
MergedMeshes::Key KeyOf(Parts parts, const Layout& layout) {
  constexpr std::uint64_t Offset = 0xCBF29CE484222325, Prime = 0x100000001B3, GoldenRatio = 0x9E3779B97F4A7C15;
  const auto mix = [](std::uint64_t& hash, std::uint32_t value) { hash = (hash ^ value) * Prime; };
  MergedMeshes::Key key{Offset, Offset ^ GoldenRatio};
  for (const SkinnedRenderer* part : parts) mix(key.meshes, part->mesh.Id());
  mix(key.meshes, std::uint32_t(parts.size()));
  for (const int slot : layout.slotOf) mix(key.layout, slot);
  // Slots are counted from 0, so this marker cannot be one. Without it, slots 0 1 with group 0
  // would hash like slot 0 with groups 1 0.
  mix(key.layout, 0xFFFFFFFF);
  for (const int group : layout.groupOf) mix(key.layout, group);
  return key;
}

using Sources = std::span<const MeshData* const>;

// Parts without this attribute get `neutral` if another part has it.
template <class V>
void JoinAttribute(MeshData& merged, Sources parts, Attribute what, V neutral, bool always = false) {
  if (!always && std::ranges::none_of(parts, [&](const auto* part) { return part->Components(what) > 0; })) return;
  std::vector<V> all, values;
  for (const MeshData* part : parts) {
    part->Read(what, values);
    // Fills only the components that the part lacks: a color with three gets 1 as its fourth from
    // Vec4(1). The resize below covers a part that has no values at all.
    for (int missing = part->Components(what); missing < V::length(); ++missing)
      for (V& value : values) value[missing] = neutral[missing];
    values.resize(part->vertexCount, neutral);
    all.insert(all.end(), values.begin(), values.end());
  }
  merged.Write(what, all);
}

void JoinVertices(MeshData& merged, Sources parts) {
  // Needs at least one part. The shortcut also asks for Uv0, so that a merged mesh has it either
  // way: the long way below writes it in any case.
  const MeshData& first = *parts.front();
  // Parts from the same source have the same fields, so that their bytes can simply be appended.
  if (first.Components(Attribute::Uv0) > 0 &&
      std::ranges::all_of(parts, [&](const auto* part) { return part->fields == first.fields; })) {
    merged.fields = first.fields;
    for (const MeshData* part : parts) {
      merged.vertexCount += part->vertexCount;
      for (int stream = 0; stream < StreamCount; ++stream)
        merged.streams[stream].insert(merged.streams[stream].end(), part->streams[stream].begin(),
                                      part->streams[stream].end());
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

bool JoinWeights(MeshData& merged, Sources parts, const Recipe& recipe) {
  std::size_t firstBone = 0;
  for (const MeshData* part : parts) {
    if (part->boneCounts.size() != part->vertexCount) return false;
    merged.boneCounts.insert(merged.boneCounts.end(), part->boneCounts.begin(), part->boneCounts.end());
    for (const auto [weight, bone] : part->weights) {
      const bool exists = bone >= 0 && bone < std::ssize(part->bindPoses);
      // A weight of zero may name a missing bone; it goes to the part's first bone, where it moves
      // nothing. With real weight on such a bone, the parts cannot be merged.
      if (!exists && weight > 0) return false;
      merged.weights.push_back({weight, recipe.slotOf[firstBone + (exists ? bone : 0)]});
    }
    // slotOf has one entry for each bone of the renderer, so this offset fits only if the mesh has
    // equally many bind poses.
    firstBone += part->bindPoses.size();
  }
  merged.bindPoses = recipe.bindPoses;
  return true;
}

void JoinTriangles(MeshData& merged, Sources parts, const Recipe& recipe) {
  std::vector<std::vector<std::uint32_t>> groups(recipe.groups);
  std::uint32_t firstVertex = 0;
  std::size_t piecesBefore = 0;
  for (const MeshData* part : parts) {
    for (const MeshPart& piece : part->parts) {
      std::vector<std::uint32_t>& group = groups[recipe.groupOf[piecesBefore++]];
      // Indices are relative to the piece's base vertex, and that to its part. After a part of 100
      // vertices, index 3 of a piece with base 20 becomes 123.
      for (const std::uint32_t index : std::span(part->indices).subspan(piece.firstIndex, piece.indexCount))
        group.push_back(firstVertex + piece.baseVertex + index);
    }
    firstVertex += part->vertexCount;
  }
  // Adds one mesh part per group in the order of the materials, so that part n belongs to material
  // n.
  for (const std::vector<std::uint32_t>& group : groups) merged.AddPart(group);
}

// Nothing when the weights do not fit, or a part is gone.
std::unique_ptr<MeshData> Join(const Recipe& recipe) {
  const auto scope = GamePerformance::Measure("Actors.SkinMergeBuild");
  std::vector<const MeshData*> parts;
  for (const Ref<Mesh>& mesh : recipe.meshes) {
    if (!mesh || !mesh->Data()) return nullptr;
    parts.push_back(mesh->Data());
  }
  auto merged = std::make_unique<MeshData>();
  merged->name = "Merged outfit";
  if (!JoinWeights(*merged, parts, recipe)) return nullptr;
  JoinVertices(*merged, parts);
  JoinTriangles(*merged, parts, recipe);
  merged->FitBounds();
  return merged;
}

// Keeps no data on the CPU: hundreds of these meshes are in use, and only tapped actors need it. It is then rebuilt.
Owned<Mesh> Build(const Recipe& recipe) {
  const std::unique_ptr<MeshData> merged = Join(recipe);
  if (!merged) return nullptr;
  Owned<Mesh> mesh = Mesh::Create(std::move(*merged), false);
  MakeDataWhenAsked(*mesh, [recipe] { return Join(recipe); });
  return mesh;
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
    Owned<Mesh> mesh = Build(layout);
    // Leaves before the cache is touched, so a failed build adds no entry.
    if (!mesh) return std::nullopt;
    cache.meshes[key].mesh = std::move(mesh);
    GamePerformance::Increment("Actors.SkinMergeMeshesBuilt");
  }
  // A worn mesh must not stay in the idle list, where KeepIdle would destroy it.
  std::erase(cache.idle, key);
  Cache::SharedMesh& shared = cache.meshes.at(key);
  ++shared.references;
  return Outfit{key, shared.mesh, std::move(layout.bones), std::move(layout.materials)};
}

void MergedMeshes::Return(Key key) {
  Cache* cache = Shared::Find();
  // A key that the cache does not know is ignored. With two wearers, the first return leaves a
  // count of 1 and ends here; the second makes the mesh idle.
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
