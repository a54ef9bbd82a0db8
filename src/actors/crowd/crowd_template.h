#pragma once

#include <deque>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "actors/crowd/crowd_bake_cache.h"
#include "actors/crowd/crowd_handle.h"
#include "actors/crowd/crowd_mesh.h"
#include "engine/animation/clip_player.h"
#include "engine/render/texture.h"

namespace orvessa {

// One actor of a crowd, as the shader needs it.
struct CrowdInstance {
  static constexpr double FadeSeconds = 0.15;

  // After a change of clip, the last pose of the old one fades away.
  void Play(Ref<Clip> clip, const CrowdClip& rows, float time, double now);

  CrowdHandle* handle = nullptr;
  Mat4 place{1};
  Vec4 frameA{}, frameB{};
  Ref<Clip> source{};
  std::optional<double> fadeStart{};
};

class CrowdInstances {
 public:
  explicit CrowdInstances(CrowdTemplate& owner) : owner(owner) {}
  CrowdInstances(const CrowdInstances&) = delete;
  ~CrowdInstances();

  void Add(CrowdHandle& handle);
  // The last one takes its place.
  void Remove(CrowdHandle& handle);
  CrowdInstance& operator[](const CrowdHandle& handle) { return all[handle.index]; }
  std::span<const CrowdInstance> All() const { return all; }

 private:
  CrowdTemplate& owner;
  std::vector<CrowdInstance> all;
};

// An avatar template, made fit for drawing many of it at once.
struct CrowdTemplate {
  enum class Phase { Pending, Ready, Failed };

  explicit CrowdTemplate(SceneObject& original) : original(original) {}
  std::int64_t GpuBytes() const {
    return bones ? std::int64_t(bake.slots) * bones->Height() * CrowdBake::BytesInSlot : 0;
  }

  const Ref<SceneObject> original;
  Phase phase = Phase::Pending;
  Ref<ClipPlayer> player;
  CrowdMesh mesh;

  CrowdBake bake;  // with the rows of the clip in work, as far as it has come
  Owned<Texture> bones;
  int uploadedRows = 0;
  std::map<Ref<Clip>, CrowdClip> clips;
  std::set<Ref<Clip>> unavailable;  // there is no room for them
  std::deque<Ref<Clip>> pending;
  std::optional<CrowdClip> job;  // the rows of the first of those

  std::string cacheName;
  std::uint64_t signature = 0;
  Task<std::optional<CrowdBake>> cacheRead;
  bool cacheDirty = false;

  CrowdInstances instances{*this};
};

}  // namespace orvessa
