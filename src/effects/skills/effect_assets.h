#pragma once

#include "effects/emitters/emitter_stock.h"
#include "effects/skills/effect_library.h"

namespace orvessa {

// All that effects are made of, loaded in the background and shared by whoever shows one. Main thread.
class EffectAssets : public EmitterStock {
 public:
  static constexpr std::size_t ComponentsRetained = 128;
  static constexpr int ParseAttempts = 3;

  explicit EffectAssets(Clock& clock);

  // ---- The library. Starts to parse it, or takes the result.
  void Preload();
  // Null until it is parsed, and for good when it is of no use. It stays where it is.
  const EffectData::Library* Shared();
  const EffectData::Library* LoadBlocking();
  // In the place of the built-in one, before that is asked for.
  void UseLibrary(EffectData::Library own) { library = std::make_shared<EffectData::Library>(std::move(own)); }

  // ---- Components. A path outside their folder is as good as a bad file.
  static bool ComponentPath(std::string_view path) { return EffectFiles::IsIn(EffectFiles::Components, path); }
  bool IsLoading(const std::string& path) const { return ComponentPath(path) && !components.Knows(path); }
  void Prefetch(const std::string& path);
  // Never waits: null while it loads, and for a bad file.
  Snapshot<EffectData::Component> GetComponent(const std::string& path);
  // Once a frame: takes in the components and meshes that have arrived.
  void Pump();

  // These start what will be needed, and say whether nothing is left to wait for.
  bool Warm(const std::string& path);
  bool WarmSkill(int skill, int level);

  // For warming up outside the frame. They do not wait for a reader.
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
