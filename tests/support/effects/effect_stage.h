/*
 * Sets up what effect tests need: effect files held in memory, a skill catalog, and a world with a
 * player and other actors. Files go onto the shelf with the Put methods, and the asset loader
 * reads them from there once Publish or Load has run. Skills collect in `catalog` and reach the
 * assets only through UseLibrary. Combat packets pass through Tell into the combat store and then
 * the presentation, and Frame gathers the state that effects are drawn from.
 */
#pragma once

#include "actors/actor_state.h"
#include "effects/combat/combat_visual_pool.h"
#include "engine/engine.h"
#include "runtime/json.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/world/population.h"
#include "state/combat/combat_presentation.h"
#include "state/combat/combat_store.h"
#include "state/world/world_state.h"
#include "world/engine_position.h"

namespace orvessa {

inline const std::string WhitePath = "SkillEffects/textures/white";
inline std::string ComponentAt(std::string_view name) { return Concat(EffectFiles::Components, name); }
// Both ends of each range are equal, so the value leaves nothing to chance.
inline EffectData::Range3 Exactly(Vec3 v) { return {{v.x, v.x}, {v.y, v.y}, {v.z, v.z}}; }

// White billboards of 20 x 20 cm that stand still, all born within one life.
inline EffectData::Emitter Billboards(int capacity = 1, float life = 1) {
  EffectData::Emitter record;
  record.texture = WhitePath;
  record.capacity = capacity;
  record.life = {life, life};
  record.atlasX = record.atlasY = record.drawStyle = record.coordinateSystem = 1;
  record.opacity = 1;
  record.size = Exactly(Vec3(10));
  record.colorMultiplier = Exactly(Vec3(1));
  record.scale.emplace();
  record.color.emplace();
  return record;
}

// Effect files in memory, and a world whose player stands at the origin. It needs an engine.
struct EffectStage {
  // The gate guards both maps, because the reader may run on another thread than the test.
  struct Shelf {
    std::mutex gate;
    std::map<std::string, std::optional<Bytes>> files;  // nothing: reading it fails
    // Counts every attempt by file name, including those for files that are absent or fail.
    std::map<std::string, int> reads;
  };

  // The order matters: the packet makes the player, its id is known only after that, and the
  // combat store is built from the id.
  EffectStage() {
    WorldEntity body = sandbox::CrowdMember(0).body;
    body.position = {};
    world.Apply(packets::UserInfo(body), 0);
    player = world.PlayerId();
    combat.emplace(player);
    world.Player()->CombatVisuals();
    PutPicture(WhitePath);
  }

  void Put(const std::string& name, std::optional<Bytes> content) {
    std::lock_guard lock(shelf->gate);
    shelf->files[name] = std::move(content);
  }
  void PutPicture(const std::string& path, int width = 1) {
    // Four bytes of 255 for each pixel give opaque white. A width of 3 makes 12 bytes in a single
    // row.
    Put(path + ".png", EncodePng({width, 1, Bytes(4 * width, 255)}));
  }
  // Returns the path without ".json", in the form that Load expects.
  std::string PutComponent(std::string_view name, std::vector<EffectData::Emitter> emitters, float speed = 0) {
    Put(ComponentAt(name) + ".json",
        ToBytes(ToJson(EffectData::Component{std::string(name), std::move(emitters), speed})));
    return ComponentAt(name);
  }
  // The name includes its extension, as in Put. A file that was never read gives 0.
  int Reads(const std::string& name) {
    std::lock_guard lock(shelf->gate);
    return shelf->reads[name];
  }
  void Publish() {
    // The reader shares ownership of the shelf, so a late read is valid even after the stage is
    // gone. It looks at the shelf on each read. A name that was never put is answered with
    // nothing, one put without content fails, and any other gives its bytes.
    assets->files.SetReader([shelf = shelf](std::string name) {
      std::lock_guard lock(shelf->gate);
      ++shelf->reads[name];
      const auto found = shelf->files.find(name);
      if (found == shelf->files.end()) return EffectFiles::Reading::Done();
      return found->second ? EffectFiles::Reading::Done(found->second)
                           : EffectFiles::Reading::Failed(std::make_exception_ptr(IoError("unreadable")));
    });
  }
  // Publishes, and waits until the component and its textures are there or have failed.
  Snapshot<EffectData::Component> Load(const std::string& path) {
    Publish();
    const auto component = assets->GetComponentBlocking(path);
    // A component that did not load counts as one without emitters, so Load then returns null
    // without waiting for textures.
    for (const EffectData::Emitter& record : component ? component->emitters : std::vector<EffectData::Emitter>())
      Hold(record.texture);
    return component;
  }
  void Hold(const std::string& texture) {
    Publish();
    // A failed texture is neither acquired nor pending, so it ends the wait too.
    MainThread::RunUntil([&] { return assets->textures.Acquire(texture) || !assets->textures.Pending(texture); }, 60);
  }

  // The skill and its visual share the id. Call UseLibrary afterwards, since the assets hold a
  // library parsed from an earlier state of the catalog.
  void AddSkill(int id, std::vector<EffectData::Binding> stages, float flight = 0) {
    catalog.skills->push_back({id, 1, 99, {{id}}});
    catalog.visuals->push_back({id, Concat("OrvessaSkillEffect.ov_", id, "_skill"), flight, std::move(stages)});
  }
  void UseLibrary() { assets->UseLibrary(EffectData::Library::Parse(ToJson(catalog), ToJson(items))); }

  // Adds an NPC at `place`, which is in server units from the player.
  WorldEntity& AddActor(int id, WorldPosition place = {}) {
    WorldEntity& actor = world.Entity(id);
    actor.position = place;
    actor.isNpc = true;
    actor.CombatVisuals();
    return actor;
  }
  // The actor must already be in the world, because the result of Find is used unchecked. `actors`
  // owns the avatar, and the caller gets only a reference.
  SceneObject& Show(int id) {
    ShownActor shown;
    shown.avatar = Owned<SceneObject>(SceneObject::Create("avatar", actors.avatars.Get()));
    shown.avatar->SetPosition(EnginePosition(world.Find(id)->position));
    return *actors.visible.Set(id, std::move(shown)).avatar;
  }
  void Tell(const Bytes& packet) {
    // The store takes the packet first, so that the presentation observes the state that follows
    // from it.
    combat->Apply(packet);
    presentation.Observe(world, &*combat, packet, now, 0);
  }
  void Use(int caster, int target, int skill, int milliseconds) {
    Tell(packets::SkillUse({caster, target, skill, 1, milliseconds, -1, 0, {}, {}}));
  }
  void Launch(int caster, int target, int skill) { Tell(packets::SkillLaunch({caster, skill, 1, {target}})); }
  // The frame is given pointers to the world and the actors, so it must not outlive the stage.
  EffectFrame Frame() const { return {&world, &actors, now, selected, camera}; }

  // Declared before the assets, which are constructed with it.
  ManualClock clock;
  const std::shared_ptr<Shelf> shelf = std::make_shared<Shelf>();
  const std::shared_ptr<EffectAssets> assets = std::make_shared<EffectAssets>(clock);
  // The lists are present but empty, because AddSkill appends through them.
  EffectData::Catalog catalog{1, std::vector<EffectData::Skill>(), std::vector<EffectData::Visual>(),
                              std::vector<EffectData::Abnormal>()};
  EffectData::Items items = [] {
    EffectData::Items empty;
    empty.schema = 1;
    return empty;
  }();
  WorldState world;
  ActorState actors;
  // Optional because the player's id does not exist until the constructor has applied the first
  // packet.
  std::optional<CombatStore> combat;
  CombatPresentation presentation;
  int player = 0, selected = 0;
  // Tests move this time by hand; it is separate from `clock`.
  double now = 100;
  const Camera* camera = nullptr;
};

}  // namespace orvessa
