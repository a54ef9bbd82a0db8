/*
 * Shows particle flows and a radiant shell on the weapons of the actors visited in a frame. Visit
 * keeps an entry for each actor it shows, rebuilds it when weapon, avatar or models change, and
 * then fetches what is still loading and samples both hands. End gives up the entries whose frame
 * number is old, so Begin must raise the number before the visits. All entries draw their emitters
 * from one pool with fixed limits.
 */
#include "effects/combat/weapon_enchant_effects.h"

#include <numeric>

#include "actors/dressing/avatar_equipment.h"
#include "effects/skills/effect_assets.h"
#include "measure/game_performance.h"
#include "state/world/world_entity.h"

namespace orvessa {
namespace {

constexpr std::uint32_t LevelSeedStep = 104729;

// Adds to `shell` a renderer of the same shape. Null for one without a mesh.
Renderer* CopyShape(const Renderer& original, SceneObject& shell) {
  if (const auto* plain = dynamic_cast<const MeshRenderer*>(&original); plain && plain->mesh) {
    auto& copy = shell.Add<MeshRenderer>();
    copy.mesh = plain->mesh;
    copy.materials.resize(plain->mesh->Parts().size());
    return &copy;
  }
  const auto* skinned = dynamic_cast<const SkinnedRenderer*>(&original);
  if (!skinned || !skinned->mesh) return nullptr;
  auto& copy = shell.Add<SkinnedRenderer>();
  copy.mesh = skinned->mesh;
  copy.materials.resize(skinned->mesh->Parts().size());
  // The copy uses the original's bones, so it takes the same pose without being animated itself.
  copy.bones = skinned->bones;
  copy.rootBone = skinned->rootBone;
  copy.localBounds = skinned->localBounds;
  copy.boundsFollowPose = skinned->boundsFollowPose;
  copy.weightsPerVertex = skinned->weightsPerVertex;
  return &copy;
}

}  // namespace

WeaponEnchantEffects::WeaponEnchantEffects(EffectAssets& assets, const EffectData::Items& items)
    : assets(assets),
      tables(items),
      pool(assets, {MaximumEmitters, MaximumParticles, MaximumEmitters * SourceSkillEmitter::MaximumVertices},
           ParticleCap) {
  if (Shader* shader = tables.Usable() ? SupportedShader("Mobile/WeaponRadiance") : nullptr)
    radianceMaterial = Material::Create(*shader, "Weapon enchant radiance");
}

bool WeaponEnchantEffects::MayGlow(const WorldEntity& actor) {
  return actor.weaponEnchant > 0 || actor.weaponVariation1 != 0 || actor.weaponVariation2 != 0;
}

bool WeaponEnchantEffects::Ready() const { return tables.Usable() && assets.ParticleShader(); }

EnchantTables::Weapon WeaponEnchantEffects::WeaponOf(const WorldEntity& actor) const {
  int item = actor.npcEquipment ? actor.npcEquipment->rightHandItemId : 0;
  if (actor.equipment) {
    // Equipment goes before the NPC's item. The effective item may have no row in the tables; the
    // displayed one is tried then.
    item = actor.equipment->Effective(AvatarEquipment::RightHandSlot);
    if (!tables.Lists(item)) item = actor.equipment->Display(AvatarEquipment::RightHandSlot);
  }
  return {item, std::min(actor.weaponEnchant, EnchantTables::MaximumLevel), actor.weaponVariation1,
          actor.weaponVariation2};
}

bool WeaponEnchantEffects::Entry::Shows(const EnchantTables::Weapon& held, SceneObject& on,
                                        const IWeaponModels& models) const {
  // Any difference makes Visit build the entry anew, also a model that was added or removed, since
  // null is compared as well.
  return weapon == held && avatar.Get() == &on && generation == models.Generation() &&
         right.model.Get() == models.WeaponModel(false) && left.model.Get() == models.WeaponModel(true);
}

void WeaponEnchantEffects::Visit(const WorldEntity& actor, SceneObject& avatar, const IWeaponModels& models, double now,
                                 const Camera* camera) {
  if (!Ready()) return;
  const EnchantTables::Weapon weapon = WeaponOf(actor);
  auto found = entries.find(actor.objectId);
  if (found != entries.end() && !found->second.Shows(weapon, avatar, models)) {
    Release(found->second);
    // The iterator is set to the end before its old value is erased, so the next test can build a
    // new entry in the same frame.
    entries.erase(std::exchange(found, entries.end()));
  }
  if (found == entries.end()) {
    // Entries already present are not pushed out; a further actor is tried again at each visit
    // until a place is free.
    if (ActiveWeapons() >= MaximumWeapons) return;
    SceneObject *right = models.WeaponModel(false), *left = models.WeaponModel(true);
    const std::optional<EnchantTables::Look> look = right || left ? tables.LookOf(weapon) : std::nullopt;
    if (!look) return;
    found = entries.emplace(actor.objectId, Entry{avatar, weapon, models.Generation(), now, {right}, {left}}).first;
    Build(found->second, *look);
  }
  Entry& entry = found->second;
  entry.touched = frame;
  for (Hand* hand : {&entry.right, &entry.left}) {
    CompleteFlow(*hand, weapon);
    Sample(*hand, float(now - entry.started), camera);
  }
}

void WeaponEnchantEffects::Build(Entry& entry, const EnchantTables::Look& look) {
  static const PropertyId ColorA("_ColorA"), ColorB("_ColorB");
  entry.right.flow = look.first;
  // Without a right model the left one is the only weapon, so it gets the first flow and not the
  // one for the second of a pair.
  entry.left.flow = entry.right.model ? look.second : look.first;
  for (Hand* hand : {&entry.right, &entry.left}) {
    if (!hand->model) continue;
    hand->awaited = hand->flow.component;
    if (!look.radiance || !radianceMaterial) continue;
    Values colors;
    colors.Set(ColorA, look.radiance->first);
    colors.Set(ColorB, look.radiance->second);
    Shell(*hand, colors);
  }
}

void WeaponEnchantEffects::Shell(Hand& hand, const Values& colors) {
  std::vector<Renderer*> parts;
  hand.model->Collect(parts, Include::Everything);
  for (const Renderer* part : parts) {
    if (part->Owner().name == ShellName) continue;  // left by the previous holder of this model
    Owned<SceneObject> shell(SceneObject::Create(std::string(ShellName), &part->Owner()));
    Renderer* copy = CopyShape(*part, *shell);
    if (!copy) continue;
    shell->SetLayer(part->Owner().Layer());
    std::ranges::fill(copy->materials, Ref<Material>(radianceMaterial));
    copy->castsShadows = copy->receivesShadows = false;
    // The colours are set on the renderer, as all shells share one material.
    copy->SetBlock(colors);
    hand.shells.push_back(std::move(shell));
  }
}

void WeaponEnchantEffects::CompleteFlow(Hand& hand, const EnchantTables::Weapon& weapon) {
  if (!hand.awaited.empty()) {
    hand.component = assets.GetComponent(hand.awaited);
    // A load that ended without a component clears the name too, so it is not asked for again.
    if (!assets.IsLoading(hand.awaited)) hand.awaited.clear();
    if (!hand.component) return;
    hand.missing.resize(hand.component->emitters.size());
    std::iota(hand.missing.begin(), hand.missing.end(), 0);
  }
  // The seed depends only on item and level, so it is the same whenever the entry is rebuilt. A
  // result of 0 becomes 1.
  const std::uint32_t seed =
      std::max(1u, std::uint32_t(weapon.item) * EffectData::SeedStep + std::uint32_t(weapon.level) * LevelSeedStep);
  // An emitter leaves the list as soon as the result of Take is no longer loading, so one that
  // failed is not tried again.
  std::erase_if(hand.missing, [&](int index) {
    return !SourceSkillEmitter::Loading(
        pool.Take(hand.component, index, seed + std::uint32_t(index) * EffectData::SeedStep, hand.emitters));
  });
}

void WeaponEnchantEffects::Sample(const Hand& hand, float age, const Camera* camera) {
  if (hand.emitters.empty()) return;
  // Hidden emitters stay held by the hand, so the flow can go on when the model is active again.
  if (!hand.model || !hand.model->IsActiveInScene()) return pool.Hide(hand.emitters);
  const WeaponBlade::Frame blade = blades.Pose(*hand.model);
  // The blade's scale applies to offset and particles, the flow's to particles only: with 2 and
  // 0.5 the offset is doubled and the particles get scale 1.
  pool.Sample(hand.emitters,
              {.age = age,
               .looping = true,
               .anchor = blade.origin + blade.rotation * EffectData::Position(hand.flow.offset) * blade.scale,
               .orientation = blade.rotation,
               .scale = blade.scale * hand.flow.scale,
               .camera = camera,
               .layer = hand.model->Layer()});
}

void WeaponEnchantEffects::Release(Entry& entry) {
  pool.Release(entry.right.emitters);
  pool.Release(entry.left.emitters);
}

void WeaponEnchantEffects::End() {
  for (auto& [actor, entry] : entries) {
    // Emitters must go back to the pool before the entries that hold them are erased.
    if (entry.touched != frame) Release(entry);
  }
  std::erase_if(entries, [this](const auto& row) { return row.second.touched != frame; });
  GamePerformance::Counter("Combat.EnchantWeapons", ActiveWeapons());
  GamePerformance::Counter("Combat.EnchantEmitters", ActiveEmitters());
}

}  // namespace orvessa
