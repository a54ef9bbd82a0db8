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

// Data of one crowd member for the shader.
struct CrowdInstance {
  static constexpr double FadeSeconds = 0.15;

  // Switches to another clip, while the last pose of the previous one fades out.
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
  // Moves the last instance into the freed place.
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

  CrowdBake bake;  // includes the finished rows of the clip that is being baked
  Owned<Texture> bones;
  int uploadedRows = 0;
  std::map<Ref<Clip>, CrowdClip> clips;
  std::set<Ref<Clip>> unavailable;  // clips for which there is no room
  std::deque<Ref<Clip>> pending;
  std::optional<CrowdClip> baking;  // rows for the first of `pending`

  std::string cacheName;
  std::uint64_t signature = 0;
  Task<std::optional<CrowdBake>> cacheRead;
  bool cacheDirty = false;

  CrowdInstances instances{*this};
};

}  // namespace orvessa
