/*
 * Builds a ship out of boxes at once and replaces them when its two models have loaded. Colliders
 * are made first for a simple deck and later from the hull's triangles, and a hit on one is traced
 * back to the ship through the objects above it. The boxes go last, so a failure leaves a ship
 * that still has its deck.
 */
#include "objects/ships/server_vehicle_visual.h"

#include "engine/render/renderer.h"
#include "objects/thing_model.h"
#include "runtime/log.h"
#include "world/drawing/world_entity_render_layer.h"

namespace orvessa {
namespace {

// Positions are the centres of the boxes: the deck is 0.3 high with its centre at -0.15, so its
// top is at 0, where the mast begins (17 high, centre at 8.5).
struct Part {
  const char* name;
  Vec3 size, position;
  Color color;
};
constexpr Color Spars{0.32f, 0.19f, 0.09f};
constexpr std::array<Part, 7> Parts{{{"Hull", {10, 2.4f, 36}, {0, -1.5f, -12}, {0.24f, 0.13f, 0.06f}},
                                     {"Deck", {10, 0.3f, 36}, {0, -0.15f, -12}, {0.48f, 0.31f, 0.15f}},
                                     {"Rail", {0.18f, 1, 36}, {-4.9f, 0.5f, -12}, Spars},
                                     {"Rail", {0.18f, 1, 36}, {4.9f, 0.5f, -12}, Spars},
                                     {"Mast", {0.35f, 17, 0.35f}, {0, 8.5f, -10}, Spars},
                                     {"Yard", {13, 0.22f, 0.22f}, {0, 15, -10}, Spars},
                                     {"Sail", {11, 10, 0.08f}, {0, 9.7f, -10}, {0.9f, 0.85f, 0.69f}}}};
constexpr Bounds ProvisionalDeck{{0, -0.35f, -1.65f}, {2.5f, 0.15f, 6.15f}};

void AddColliders(SceneObject& hull) {
  std::vector<MeshRenderer*> renderers;
  hull.Collect(renderers, Include::Everything);
  for (const MeshRenderer* renderer : renderers) {
    const MeshData* data = renderer->mesh ? renderer->mesh->Data() : nullptr;
    if (!data) throw DataError("The hull's mesh cannot be read");
    std::vector<Vec3> points;
    data->Read(Attribute::Position, points);
    std::vector<std::uint32_t> triangles;
    for (const MeshPart& part : data->parts) {
      // Indices count from the part's base vertex: index 4 with base 100 means point 104.
      for (const std::uint32_t index : std::span(data->indices).subspan(part.firstIndex, part.indexCount))
        triangles.push_back(index + part.baseVertex);
    }
    renderer->Owner().Add<Collider>().SetMesh(CollisionMesh::Build(points, triangles));
  }
}

}  // namespace

ServerVehicleVisual* ServerVehicleVisual::Of(const Hit& hit) {
  const auto* collider = dynamic_cast<const Collider*>(hit.body->owner.Get());
  return collider ? collider->Owner().FindAbove<ServerVehicleVisual>() : nullptr;
}

void ServerVehicleVisual::OnCreate() {
  provisional = SceneObject::Create("Provisional ship", &Owner());
  for (const Part& part : Parts)
    geometry.Part(*provisional, AttachmentGeometry::Primitive::Cube, part.name, part.size, part.color)
        .SetLocalPosition(part.position);
  Owner().SetLayer(WorldEntityRenderLayer::Layer, true);
  provisional->Add<Collider>().SetBox(ProvisionalDeck);
}

Task<> ServerVehicleVisual::LoadNative(Loader loader) {
  // The new source is in place before the old load is cancelled, so the token below belongs to
  // this load alone.
  std::exchange(request, {}).Cancel();
  const CancelToken token = request.Token();
  try {
    const Ref<SceneObject> base = co_await loader("vehicle-boat-base", token);
    // The ship may be destroyed during the wait, which cancels the token; its owner must not be
    // used after that.
    token.ThrowIfCancelled();
    // Cloned at once, but hidden: a template without a clone may be trimmed while the mast is loading.
    Owned<SceneObject> hull(ShowThing(*base, Owner()));
    hull->SetActive(false);
    const Ref<SceneObject> mast = co_await loader("vehicle-boat-mast", token);
    token.ThrowIfCancelled();
    hull->SetActive(true);
    AddColliders(*hull);
    ShowThing(*mast, Owner());
    // Up to here a failure destroys the hull along with its handle; from now on it stays as a part
    // of the ship.
    hull.Release();
    // Once this reference is empty, the ship counts as native.
    Destroy(provisional);
  } catch (const CancelledError&) {
  } catch (const std::exception& error) {
    LogWarning("Ship native model unavailable · ", error.what());
  }
}

}  // namespace orvessa
