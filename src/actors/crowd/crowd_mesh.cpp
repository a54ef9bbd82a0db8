/*
 * Folds the shown renderers of a template into a single mesh with one material per distinct look.
 * Build picks the renderers and passes them one by one to a Combiner, whose Finish writes out what
 * has been gathered. The vertex lists must grow in step, one entry a vertex, because the indices
 * address them all alike. A vertex is tied to the skeleton through slots, which are distinct pairs
 * of a bone and a bind pose, and it stores their numbers as floats. Unsuitable input raises
 * DataError, and the half-filled Combiner is dropped with it.
 */
#include "actors/crowd/crowd_mesh.h"

#include <set>

#include "actors/material_look.h"
#include "engine/render/detail_group.h"
#include "engine/render/mesh_memory.h"
#include "measure/game_performance.h"

namespace orvessa {
namespace {

constexpr float SamePoseTolerance = 0.0001f;
constexpr float UnculledMetres = 500;  // the crowd's renderer culls each instance itself

// Compares element by element with one tolerance for rotation and position alike: a difference of
// 0.00005 is ignored, one of 0.001 makes the poses distinct.
bool SamePose(const Mat4& a, const Mat4& b) {
  for (int i = 0; i < 16; ++i) {
    if (std::abs(a[i / 4][i % 4] - b[i / 4][i % 4]) > SamePoseTolerance) return false;
  }
  return true;
}

// Ignores that the template itself is inactive: only objects switched off within it are hidden.
bool IsShown(const Renderer& renderer, const SceneObject& root) {
  // The renderer must sit on the root or below it, since the walk ends nowhere else.
  for (const SceneObject* node = &renderer.Owner(); node != &root; node = node->Parent()) {
    if (!node->IsActive()) return false;
  }
  // Line renderers are dropped here, before Combiner::Add, which takes whatever is not skinned for
  // a MeshRenderer.
  return renderer.IsEnabled() && !dynamic_cast<const LineRenderer*>(&renderer);
}

// Takes only the coarsest level of each detail group that draws anything.
std::vector<Renderer*> SelectRenderers(const SceneObject& root) {
  std::vector<DetailGroup*> groups;
  root.Collect(groups, Include::Everything);
  std::set<Ref<Renderer>> excluded;
  for (const DetailGroup* group : groups) {
    bool chosen = false;
    // Goes from the last level to the first. With levels of 3, 2 and 0 renderers, the empty last
    // one is passed over, the middle one is kept, and the 3 of the first are excluded.
    for (auto level = group->levels.rbegin(); level != group->levels.rend(); ++level) {
      if (chosen) excluded.insert(level->renderers.begin(), level->renderers.end());
      chosen |= !level->renderers.empty();
    }
  }
  std::vector<Renderer*> renderers;
  root.Collect(renderers, Include::Everything);
  // Renderers that belong to no detail group were never excluded, so they stay if they are shown.
  std::erase_if(renderers, [&](Renderer* one) { return excluded.contains(one) || !IsShown(*one, root); });
  return renderers;
}

// Serves for one mesh only, since Finish moves the slots out.
class Combiner {
 public:
  void Add(const Renderer& renderer);
  CrowdMesh Finish(const std::string& name, Shader& shader);

 private:
  // Becomes one part of the mesh. Its position in the list is also that of its material in the
  // result, and CrowdTier::Flush pairs parts and materials by that position.
  struct Group {
    MaterialLook look;
    std::string name;
    std::vector<std::uint32_t> indices{};
  };

  float SlotOf(SceneObject& bone, const Mat4& bindPose);
  void AddSkin(const SkinnedRenderer& renderer, const MeshData& data);
  void AddShape(const MeshData& data, std::span<const Ref<Material>> materials);

  std::vector<CrowdSlot> slots;
  std::vector<Vec3> positions, normals;
  std::vector<Vec2> uvs;
  std::vector<Vec4> skins;
  std::vector<Group> groups;
};

void Combiner::Add(const Renderer& renderer) {
  const auto* skinned = dynamic_cast<const SkinnedRenderer*>(&renderer);
  const Ref<Mesh> mesh = skinned ? skinned->mesh : dynamic_cast<const MeshRenderer&>(renderer).mesh;
  // A renderer without a mesh and a mesh without readable data end in the same error.
  const std::shared_ptr<const MeshData> data = mesh ? DataOf(*mesh) : nullptr;
  if (!data) throw DataError((skinned ? "unreadable skinned mesh " : "unreadable mesh ") + renderer.Owner().name);
  if (skinned) {
    AddSkin(*skinned, *data);
  } else {
    // An unskinned mesh is treated as if skinned to its own object. Its vertices are already in
    // that object's space, hence the identity as bind pose, and shares of 1 and 0 let them follow
    // it rigidly.
    const float slot = SlotOf(renderer.Owner(), Mat4(1));
    skins.insert(skins.end(), mesh->VertexCount(), Vec4(slot, slot, 1, 0));
  }
  AddShape(*data, renderer.materials);
}

// Renderers that share a bone and its bind pose share a slot. The same bone with another bind pose
// needs a slot of its own, because its matrix for the vertices differs.
float Combiner::SlotOf(SceneObject& bone, const Mat4& bindPose) {
  const auto found = std::ranges::find_if(
      slots, [&](const CrowdSlot& slot) { return slot.bone.Id() == bone.Id() && SamePose(slot.bindPose, bindPose); });
  const auto slot = found - slots.begin();
  // For a new pair the number equals the current count, so 1023 is the last that fits and 1024
  // throws before anything is added.
  if (slot >= CrowdMesh::MaximumSlots) throw DataError("too many bones");
  if (found == slots.end()) slots.push_back({bone, bindPose});
  return float(slot);
}

void Combiner::AddSkin(const SkinnedRenderer& renderer, const MeshData& data) {
  const std::string& name = renderer.Owner().name;
  const std::span<const Mat4> poses = renderer.mesh->BindPoses();
  if (renderer.bones.empty() || renderer.bones.size() != poses.size()) throw DataError("bone/bindpose count " + name);
  std::vector<float> slotOfBone;
  for (const Ref<SceneObject>& bone : renderer.bones) {
    if (!bone) throw DataError("null bone " + name);
    // One entry is added per bone, so the size so far is the index of the current bone and of its
    // bind pose.
    slotOfBone.push_back(SlotOf(*bone, poses[slotOfBone.size()]));
  }
  if (data.boneCounts.size() != data.vertexCount) throw DataError("bone weights missing");
  const auto slot = [&](const BoneWeight& influence) {
    // A negative index turns into a huge one by the cast, so this single test covers both ends of
    // the range.
    if (std::size_t(influence.bone) >= slotOfBone.size()) throw DataError("bone index out of range");
    return slotOfBone[influence.bone];
  };
  // The weights of all vertices lie in one packed list, and this is where those of the current
  // vertex begin.
  std::size_t next = 0;
  for (const int count : data.boneCounts) {
    // A vertex without weights follows bone 0 entirely. With one weight, the second influence
    // repeats the same bone at weight 0, so that its slot is valid too.
    const BoneWeight first = count > 0 ? data.weights.at(next) : BoneWeight{1, 0};
    const BoneWeight second = count > 1 ? data.weights.at(next + 1) : BoneWeight{0, first.bone};
    // The two shares are scaled to add up to 1. Weights of 0.6, 0.3 and 0.1 give 0.6 / 0.9 = 0.67
    // and 0.33; the third is left out, but `next` still advances by 3.
    const float sum = first.weight + second.weight, share = sum > 0 ? first.weight / sum : 1;
    skins.emplace_back(slot(first), slot(second), share, 1 - share);
    next += count;
  }
}

void Combiner::AddShape(const MeshData& data, std::span<const Ref<Material>> materials) {
  // Must be taken before the positions are appended, or the indices below would point past this
  // mesh's vertices.
  const auto base = std::uint32_t(positions.size());
  const auto append = [&]<class V>(std::vector<V>& all, Attribute what, V missing) {
    std::vector<V> values;
    data.Read(what, values);
    // Fills whatever the stream lacks with the default, which keeps the lists equally long.
    values.resize(data.vertexCount, missing);
    all.insert(all.end(), values.begin(), values.end());
  };
  append(positions, Attribute::Position, Vec3(0));
  append(normals, Attribute::Normal, Vec3(0, 1, 0));
  append(uvs, Attribute::Uv0, Vec2(0));

  for (std::size_t i = 0; i < data.parts.size(); ++i) {
    // Parts beyond the end of the material list get the look of a null material.
    const Material* material = i < materials.size() ? materials[i].Get() : nullptr;
    const MaterialLook look = MaterialLook::Of(material, /*blends=*/false);
    // Looks are compared across all renderers added so far, so parts of different renderers can
    // end up in one group, named after the first material that had the look.
    auto group = std::ranges::find(groups, look, &Group::look);
    if (group == groups.end()) group = groups.insert(group, {look, material ? material->name : "default"});
    const MeshPart& part = data.parts[i];
    // Indices are relative to the part's baseVertex, and now to this mesh's start as well: with
    // base 100 and baseVertex 20, index 3 becomes 123.
    for (const std::uint32_t index : std::span(data.indices).subspan(part.firstIndex, part.indexCount))
      group->indices.push_back(base + part.baseVertex + index);
  }
}

CrowdMesh Combiner::Finish(const std::string& name, Shader& shader) {
  if (positions.empty() || groups.empty()) throw DataError("empty crowd mesh");
  static const PropertyId Cull("_Cull");
  CrowdMesh result{.mesh = {}, .materials = {}, .slots = std::move(slots)};
  MeshData data;
  data.name = "Crowd " + name;
  data.Write(Attribute::Position, positions);
  data.Write(Attribute::Normal, normals);
  data.Write(Attribute::Uv0, uvs);
  data.Write(Attribute::Uv3, skins);
  data.bounds.extents = Vec3(UnculledMetres);
  for (const Group& group : groups) {
    data.AddPart(group.indices);
    data.parts.back().bounds = data.bounds;
    Material& material = *result.materials.emplace_back(Material::Create(shader, "Crowd " + group.name));
    group.look.WriteTo(material.values);
    material.values.Set(Cull, group.look.cull);
    material.Switch("_ALPHATEST_ON", group.look.cutoff.has_value());
  }
  result.mesh = Mesh::Create(std::move(data), false);
  GamePerformance::Increment("Crowd.MaterialGroups", std::ssize(groups));
  return result;
}

}  // namespace

// Slots are numbered in the order in which the renderers and their bones are met here.
CrowdMesh CrowdMesh::Build(const SceneObject& original, Shader& shader) {
  const std::vector<Renderer*> renderers = SelectRenderers(original);
  if (renderers.empty()) throw DataError("no drawn renderers");
  Combiner combiner;
  for (const Renderer* renderer : renderers) combiner.Add(*renderer);
  return combiner.Finish(original.name, shader);
}

}  // namespace orvessa
