#pragma once

#include "effects/combat/enchant_tables.h"
#include "effects/combat/weapon_blade.h"
#include "effects/emitters/emitter_pool.h"

namespace orvessa {

class EffectAssets;
class IWeaponModels;
struct WorldEntity;

// The particles that stream along an enchanted weapon, and the radiant shell around it.
class WeaponEnchantEffects {
 public:
  static constexpr int MaximumWeapons = 6, MaximumEmitters = 24, MaximumParticles = 384, ParticleCap = 64;
  static constexpr std::string_view ShellName = "Enchant radiance";

  WeaponEnchantEffects(EffectAssets& assets, const EffectData::Items& items);

  static bool MayGlow(const WorldEntity& actor);
  bool Ready() const;

  // Call Begin and End in every frame. An actor that is not visited in between loses his effects. The first six actors
  // keep theirs.
  void Begin() { ++frame; }
  void Visit(const WorldEntity& actor, SceneObject& avatar, const IWeaponModels& models, double now,
             const Camera* camera);
  void End();

  int ActiveWeapons() const { return int(entries.size()); }
  int ActiveEmitters() const { return pool.Used().emitters; }

 private:
  struct Hand {
    Ref<SceneObject> model;
    EnchantTables::Flow flow{};
    std::string awaited{};  // component of the flow while it is loading
    Snapshot<EffectData::Component> component{};
    std::vector<int> missing{};  // its emitters that wait for a texture or a mesh
    EmitterPool::Held emitters{};
    std::vector<Owned<SceneObject>> shells{};
  };
  struct Entry {
    bool Shows(const EnchantTables::Weapon& held, SceneObject& on, const IWeaponModels& models) const;

    Ref<SceneObject> avatar;
    EnchantTables::Weapon weapon;
    int generation;
    double started;
    Hand right, left;
    int touched = 0;
  };

  EnchantTables::Weapon WeaponOf(const WorldEntity& actor) const;
  void Build(Entry& entry, const EnchantTables::Look& look);
  void Shell(Hand& hand, const Values& colors);
  void CompleteFlow(Hand& hand, const EnchantTables::Weapon& weapon);
  void Sample(const Hand& hand, float age, const Camera* camera);
  void Release(Entry& entry);

  EffectAssets& assets;
  const EnchantTables tables;
  EmitterPool pool;
  WeaponBlade blades;
  Owned<Material> radianceMaterial;
  std::map<int, Entry> entries;  // by actor
  int frame = 0;
};

}  // namespace orvessa
