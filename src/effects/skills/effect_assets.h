#pragma once

#include "effects/emitters/emitter_stock.h"
#include "effects/skills/effect_library.h"

namespace orvessa {

// All resources of effects, loaded in the background and shared by everything that shows them. Main thread.
class EffectAssets : public EmitterStock {
 public:
  static constexpr std::size_t ComponentsRetained = 128;
  static constexpr int ParseAttempts = 3;

  explicit EffectAssets(Clock& clock);

  // ---- Library. Preload starts parsing it, or takes over the result.
  void Preload();
  // Returns null until the library is parsed, and always when it is unusable. The pointer stays valid.
  const EffectData::Library* Shared();
  const EffectData::Library* LoadBlocking();
  // Replaces the built-in library. Call it before that is first used.
  void UseLibrary(EffectData::Library own) { library = std::make_shared<EffectData::Library>(std::move(own)); }

  // ---- Components. A path outside their folder is as good as a bad file.
  static bool ComponentPath(std::string_view path) { return EffectFiles::IsIn(EffectFiles::Components, path); }
  bool IsLoading(const std::string& path) const { return ComponentPath(path) && !components.Knows(path); }
  void Prefetch(const std::string& path);
  // Never blocks: returns null while loading, and for a bad file.
  Snapshot<EffectData::Component> GetComponent(const std::string& path);
  // Called once a frame: takes over the components and meshes that have arrived.
  void Pump();

  // Both start loading everything that will be needed, and return true when nothing is left to wait for.
  bool Warm(const std::string& path);
  bool WarmSkill(int skill, int level);

  // For preloading outside the frame. These functions do not wait for a reader.
  Snapshot<EffectData::Component> GetComponentBlocking(const std::string& path);
  void WarmSkillBlocking(int skill, int level);
  void WarmAbnormalBlocking(int abnormal);

 private:
  Snapshot<EffectData::Library> library;
  Task<Snapshot<EffectData::Library>> parsing;
  int parseFailures = 0;
  LoadCache<EffectData::Component> components;
};

}  // namespace orvessa
