/*
 * Gives each of the nearest dropped items a scene object, first with a flat icon card and then,
 * where a model loads, with a statue in its place. Scan, run at intervals by Update, removes
 * entries that no longer fit, creates new ones, settles them on the ground and fills in icons.
 * Create starts LoadStatue, which runs on by itself and finds its entry again by object id, so an
 * entry must have its load cancelled when it is removed. Taps are tested against the drops, so an
 * item can be picked before its model exists.
 */
#include "objects/ground_items/ground_item_models.h"

#include "actors/dressing/avatar_equipment.h"
#include "actors/templates/actor_templates.h"
#include "engine/device/device.h"
#include "engine/render/camera.h"
#include "host/models/model_lookup.h"
#include "host/streamed_world.h"
#include "import/pacing/visual_publication_scheduler.h"
#include "measure/game_performance.h"
#include "models/catalogs/external_model_content.h"
#include "models/templates/avatar_template_resources.h"
#include "objects/ground_items/nearest_drops.h"
#include "runtime/log.h"
#include "ui/icons/delivered_icons.h"
#include "ui/icons/icon_atlas.h"
#include "world/camera/game_camera.h"
#include "world/drawing/world_entity_render_layer.h"
#include "world/engine_position.h"
#include "world/materials/world_shaders.h"
#include "world/sky/air_layer.h"

namespace orvessa {
namespace {

const PropertyId MainTex("_MainTex"), MainTexPlace("_MainTex_ST");
constexpr double ScanSeconds = 0.7;
constexpr float CardSize = 0.11f, CardLift = 0.012f, CardTilt = 8, FarthestFromServerHeight = 0.6f;

// A square in the XZ plane, centred on its origin, so it lies flat without a turn.
Owned<Mesh> CardMesh() {
  constexpr float Half = CardSize / 2;
  MeshData data;
  data.name = "Ground item card";
  data.Write(Attribute::Position,
             std::vector<Vec3>{{-Half, 0, -Half}, {Half, 0, -Half}, {Half, 0, Half}, {-Half, 0, Half}});
  data.Write(Attribute::Uv0, std::vector<Vec2>{{0, 0}, {1, 0}, {1, 1}, {0, 1}});
  AddQuadIndices(data, true);
  data.FitBounds();
  return Mesh::Create(std::move(data), false);
}

}  // namespace

GroundItemModels::~GroundItemModels() {
  // The tasks use models, so they stop before it is emptied.
  StopTasks();
  Clear();
}

// Centres the statue over the origin with its underside 0.002 above the floor. With centre height
// 0.3 and half height 0.5, it is raised by 0.202, and its bottom moves from -0.2 to 0.002.
Pose GroundItemModels::RestOnFloor(const Bounds& extent) {
  return {Vec3(0, extent.extents.y + 0.002f, 0) - extent.center};
}

// Turns the thinnest side upright and rescales only sizes outside 0.04 to 1.2. A weapon of 2 by
// 0.1 by 0.3 needs no turn, as y is thinnest; its scale is 0.3 / 2 = 0.15, its thickness 0.015,
// and its centre lies at 0.0075 + 0.004 = 0.0115.
Pose GroundItemModels::LayWeaponFlat(const Bounds& extent) {
  constexpr float Shortest = 0.04f, Longest = 1.2f, Fitted = 0.3f;
  const Vec3 size = extent.extents * 2.0f;
  const float largest = std::max({size.x, size.y, size.z}), smallest = std::min({size.x, size.y, size.z});
  // An extent without size would lead to a division by zero below.
  if (largest <= 0.0001f) return {};
  const Quat turn = size.x == smallest   ? TurnAbout({0, 0, 1}, 90)
                    : size.z == smallest ? TurnAbout({1, 0, 0}, -90)
                                         : Quat{};
  const float scale = largest > Longest || largest < Shortest ? Fitted / largest : 1;
  // The centre is scaled and turned like the mesh before it is subtracted, so an off-centre model
  // still lies over the origin.
  return {Vec3(0, smallest / 2 * scale + 0.004f, 0) - turn * (extent.center * scale), turn, Vec3(scale)};
}

void GroundItemModels::Update() {
  if (c.Now() < nextScan) return;
  nextScan = c.Now() + ScanSeconds;
  Scan();
}

void GroundItemModels::Scan() {
  const auto scope = GamePerformance::Measure("World.GroundItemModels");
  const auto& drops = c.client.stores.world.lifecycle.Drops();
  NearestDrops<MaximumModels> nearest;
  for (const auto& [id, item] : drops) {
    if (const double squared = SquaredDistance(item.position, c.Player()->position); squared <= Range * Range)
      nearest.Offer({squared, id});
  }
  std::erase_if(models, [&](auto& entry) {
    const Model& model = entry.second;
    // The same object id with another item id is treated as a new item. Find cannot fail here,
    // because the chosen ids come from drops.
    const bool goes = !nearest.Contains(entry.first) || drops.Find(entry.first)->itemId != model.itemId;
    // Must happen before the entry is erased, or LoadStatue would resume and look for it in vain.
    if (goes) model.load.Cancel();
    return goes;
  });
  // After the erasure, which has released the statues of the removed entries.
  statues.Trim();
  for (const auto& entry : nearest.Sorted()) {
    const GroundItem& item = *drops.Find(entry.objectId);
    if (!models.contains(item.objectId)) Create(item);
    Model& model = models[item.objectId];
    if (model.settledAt != item.position) {
      const std::optional<Vec3> ground = OnGround(item);
      model.root->SetPosition(ground.value_or(EnginePosition(item.position)));
      // Stays empty while the ground is not loaded, so each scan tries again; until then the item
      // stands at the server's position.
      model.settledAt = ground ? std::optional(item.position) : std::nullopt;
    }
    // The card is still disabled because its icon had no texture yet, so ask again.
    if (model.card && !model.statue && !model.card->IsEnabled()) ApplyCardIcon(model);
  }
}

// Returns nullopt while the ground there is not loaded.
std::optional<Vec3> GroundItemModels::OnGround(const GroundItem& item) const {
  const Vec3 told = EnginePosition(item.position);
  const std::optional<Vec3> ground = c.world.NetworkGroundReady(told);
  // Ground 0.6 or more away from the server's height is not used: for a height of 10, ground at
  // 9.5 gives 9.5, but ground at 9 gives 10.
  return ground && std::abs(ground->y - told.y) >= FarthestFromServerHeight ? told : ground;
}

void GroundItemModels::Create(const GroundItem& item) {
  if (!parent) parent = Owned<SceneObject>(SceneObject::Create("Ground item models"));
  Model& model = models[item.objectId];
  model.itemId = item.itemId;
  model.root = Owned<SceneObject>(SceneObject::Create(Concat("Ground item ", item.itemId), parent.Get()));
  // A turn derived from the id: it stays the same for an item, while neighbouring ids differ by
  // about 222 degrees and do not lie parallel.
  model.root->SetLocalRotation(TurnAbout({0, 1, 0}, float(360 * Repeat(item.objectId * 0.6180339))));
  CreateCard(model);
  model.root->SetLayer(WorldEntityRenderLayer::Layer, true);

  const std::string* own = lookup.ExternalModels() ? lookup.ExternalModels()->GroundItem(item.itemId) : nullptr;
  // An item's own ground model is preferred and rests as it was made; a weapon model is the second
  // choice and is laid flat.
  const bool upright = own && lookup.HasNetworkModel(*own);
  const std::string modelId = upright ? *own : WeaponModel(item.itemId);
  // The entry must be filled in by now, since LoadStatue reads it before its first wait.
  if (!modelId.empty() && lookup.HasNetworkModel(modelId)) LoadStatue(item.objectId, modelId, upright).Detach();
}

std::string GroundItemModels::WeaponModel(int itemId) const {
  const auto& delivered = lookup.ExternalModels();
  // Once a delivered catalogue exists it alone decides; the local bindings are not a second try
  // for weapons it lacks.
  const ExternalWeaponBinding* weapon =
      delivered ? delivered->Weapon(itemId) : AvatarEquipment::LocalWeaponBinding(itemId);
  return weapon ? weapon->job : std::string();
}

void GroundItemModels::CreateCard(Model& model) {
  // Material and mesh are made once and shared by the cards. Without the shader the item gets no
  // card, and the next item tries again.
  if (Shader* shader = cardMaterial ? nullptr : shading::UsableShader("Mobile/GroundItemCard")) {
    cardMaterial = Material::Create(*shader, "Ground item card");
    cardMesh = CardMesh();
  }
  if (!cardMaterial) return;
  SceneObject& card = SceneObject::Create("Card", model.root.Get());
  card.SetLocal({{0, CardLift, 0}, TurnAbout({1, 0, 0}, CardTilt)});
  model.card = card.Add<MeshRenderer>();
  model.card->mesh = cardMesh;
  model.card->materials = {cardMaterial};
  model.card->castsShadows = model.card->receivesShadows = false;
  // Stays hidden until ApplyCardIcon has a texture for it.
  model.card->SetEnabled(false);
}

void GroundItemModels::ApplyCardIcon(Model& model) {
  const Sprite icon = icons.ToolkitSprite(IconKey::Item(model.itemId));
  if (!icon.texture) return;
  // Held as long as the model, because the card draws from this texture.
  model.iconClaim = ClaimIcon(icon);
  Values block;
  block.Set(MainTex, icon.texture);
  // Scale first, then offset: an icon a quarter wide and high at (0.5, 0.75) gives (0.25, 0.25,
  // 0.5, 0.75). The block keeps this per card, as the material is shared.
  block.Set(MainTexPlace, Vec4(icon.uv.Size(), icon.uv.Position()));
  model.card->SetBlock(block);
  model.card->SetEnabled(true);
}

// If this fails, the card stays visible.
Task<> GroundItemModels::LoadStatue(int objectId, std::string modelId, bool upright) {
  // Token and item id are copied now, because the entry may be gone after a wait.
  const CancelToken token = models[objectId].load.Token();
  const int itemId = models[objectId].itemId;
  try {
    const Ref<SceneObject> original = co_await templates.EquipmentTemplate(std::move(modelId), token);
    const auto slot = co_await VisualPublicationScheduler::WaitAsync(token);
    // Must come before the lookup below: a cancelled load may no longer have an entry.
    token.ThrowIfCancelled();
    const auto scope = GamePerformance::Measure("World.GroundItemWeaponPlace");
    Model& model = models.at(objectId);
    if (!original) throw IoError("Its template is gone");
    if (!(model.statue = statues.Acquire(*original))) co_return;
    // The unused clone keeps the template loaded, because the statue uses its materials.
    AvatarTemplateResources::Clone(original, model.root.Get());
    SceneObject& pivot = SceneObject::Create("Pivot", model.root.Get());
    pivot.SetLocal(upright ? RestOnFloor(model.statue->Extent()) : LayWeaponFlat(model.statue->Extent()));
    model.statue->Spawn(pivot, WorldEntityRenderLayer::Layer);
    if (model.card) model.card->SetEnabled(false);
  } catch (const CancelledError&) {
  } catch (const std::exception& error) {
    GamePerformance::Increment("World.GroundItemWeaponFailed");
    LogWarning("OVGroundItem · weapon ", itemId, " model: ", error.what());
  }
}

int GroundItemModels::At(Vec2 pixels) const {
  // The reach is 0.9 cm on the screen but at least 36 pixels: about 113 pixels at 320 dpi, while
  // 72 dpi would give 26 and is raised to 36.
  constexpr float LeastRadius = 36, RadiusInches = 0.9f / 2.54f, AssumedDpi = 320, AimLift = 0.08f;
  const float dpi = c.engine.device.facts.dpi;
  float nearest = std::max(LeastRadius, (dpi > 0 ? dpi : AssumedDpi) * RadiusInches);
  int chosen = 0;
  for (const auto& [id, item] : c.client.stores.world.lifecycle.Drops()) {
    if (!IsGroundItemInPickupRange(c.Player()->position, item.position)) continue;
    // Uses the same ground height as the model, so that the tap is compared with the place where
    // the item is drawn.
    const Vec3 seen =
        c.camera.View().ToScreen(OnGround(item).value_or(EnginePosition(item.position)) + Vec3(0, AimLift, 0));
    if (seen.z <= 0 || glm::distance(Vec2(seen), pixels) >= nearest) continue;
    // The radius shrinks to the best hit so far, so a later item must be closer to the tap; on a
    // tie the earlier one stays.
    nearest = glm::distance(Vec2(seen), pixels);
    chosen = id;
  }
  return chosen;
}

int GroundItemModels::StatueCount() const {
  return int(std::ranges::count_if(models, [](const auto& entry) { return entry.second.statue != nullptr; }));
}

void GroundItemModels::Clear() {
  nextScan = 0;
  if (models.empty()) return;
  // The entries are moved out first and destroyed when the loop ends, so their statues are
  // released before Trim runs.
  for (auto& [id, model] : std::exchange(models, {})) model.load.Cancel();
  statues.Trim();
}

}  // namespace orvessa
