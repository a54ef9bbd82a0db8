/*
 * Turns a template model into meshes that stand still, and keeps them for reuse. A bake rents a
 * copy of the template, freezes its skinned meshes in their present pose and merges what it can
 * read into one mesh; a mesh without readable data becomes a piece of its own. Spawning builds
 * plain renderers from those pieces. The table finds a statue by its template, bakes again when a
 * mesh has been destroyed, and trims after a new bake.
 */
#include "objects/ground_items/ground_item_statue.h"

#include <deque>

#include "actors/dressing/equipment_part_pool.h"
#include "engine/render/renderer.h"
#include "measure/game_performance.h"

namespace orvessa {

std::shared_ptr<GroundItemStatue> GroundItemStatue::Bake(SceneObject& original) {
  const auto scope = GamePerformance::Measure("World.GroundItemStatueBake");
  const Owned<SceneObject> holder(SceneObject::Create("Ground item bake"));
  SceneObject& instance = EquipmentPartPool::Rent(original, *holder);
  // Declared after the holder, so it runs first on leaving: the copy is back in the pool before
  // its parent is destroyed.
  const AtExit giveBack([&] { EquipmentPartPool::Release(instance); });
  instance.SetLocal({});
  instance.SetActive(true);

  auto statue = std::make_shared<GroundItemStatue>();
  std::vector<Renderer*> renderers;
  instance.Collect(renderers, Include::ActiveOnly);
  // A deque, because the parts keep pointers to its elements; a vector would move them as it
  // grows.
  std::deque<MeshData> posed;
  std::vector<MeshData::Placed> parts;
  std::vector<Ref<Material>> materials;
  for (const Renderer* renderer : renderers) {
    if (!renderer->IsEnabled()) continue;
    const Mat4& place = renderer->Owner().LocalToWorld();
    const MeshData* data = nullptr;
    if (const auto* skinned = dynamic_cast<const SkinnedRenderer*>(renderer);
        skinned && skinned->mesh && skinned->mesh->Data()) {
      skinned->Bake(posed.emplace_back(), SkinnedRenderer::Baked::InOwnSpace);
      data = &posed.back();
    } else if (const auto* rigid = dynamic_cast<const MeshRenderer*>(renderer); rigid && rigid->mesh) {
      data = rigid->mesh->Data();
      if (!data) statue->pieces.push_back({rigid->mesh, rigid->materials, PoseOf(place)});
    }
    // A part without a material is left out: with three parts and two materials, the third is not
    // merged. Parts and materials are added in pairs, so they share an index.
    for (std::size_t part = 0; data && part < std::min(data->parts.size(), renderer->materials.size()); ++part) {
      if (!renderer->materials[part]) continue;
      parts.push_back({data, int(part), place});
      materials.push_back(renderer->materials[part]);
    }
  }
  if (!parts.empty()) {
    MeshData data = MeshData::Combine(parts);
    data.name = "Ground item " + original.name;
    data.FitBounds();
    statue->merged = Mesh::Create(std::move(data), false);
    statue->pieces.insert(statue->pieces.begin(), {statue->merged, std::move(materials), {}});
  }
  BoundsOfPoints all;
  for (const Piece& piece : statue->pieces) all.Add(piece.mesh->bounds.Under(Place(piece.pose)));
  statue->extent = all.Box();
  return statue->pieces.empty() ? nullptr : statue;
}

SceneObject& GroundItemStatue::Spawn(SceneObject& parent, int layer) const {
  SceneObject& statue = SceneObject::Create("Statue", &parent);
  for (const Piece& piece : pieces) {
    // A lone merged mesh sits on the root itself. A lone unreadable piece gets a child, since its
    // pose would otherwise become the root's.
    SceneObject& object = merged && pieces.size() == 1 ? statue : SceneObject::Create("Piece", &statue);
    object.SetLocal(piece.pose);
    auto& renderer = object.Add<MeshRenderer>();
    renderer.mesh = piece.mesh;
    renderer.materials = piece.materials;
    renderer.castsShadows = renderer.receivesShadows = false;
  }
  statue.SetLayer(layer, true);
  return statue;
}

bool GroundItemStatue::Alive() const {
  return std::ranges::all_of(pieces, [](const Piece& piece) { return bool(piece.mesh); });
}

std::shared_ptr<const GroundItemStatue> GroundItemStatues::Acquire(SceneObject& original) {
  const auto known = std::ranges::find(statues, Ref(original), &Entry::original);
  if (known != statues.end() && known->statue->Alive()) return known->statue;
  const std::shared_ptr<const GroundItemStatue> statue = GroundItemStatue::Bake(original);
  if (!statue) return nullptr;
  (known != statues.end() ? *known : statues.emplace_back()) = {original, statue};
  // The local pointer still counts as a holder here, so the new statue is not idle and cannot be
  // trimmed.
  Trim();
  return statue;
}

void GroundItemStatues::Trim() {
  const auto idle = [](const Entry& entry) { return entry.statue.use_count() == 1; };
  std::erase_if(statues, [&](const Entry& entry) { return idle(entry) && !entry.original; });
  // With 19 idle statues the excess is 3, and the first three idle ones go; with 10 it is -6 and
  // nothing does.
  for (auto excess = std::ranges::count_if(statues, idle) - IdleLimit; excess > 0; --excess)
    statues.erase(std::ranges::find_if(statues, idle));
}

}  // namespace orvessa
