#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "actors/actor_state.h"
#include "runtime/wait.h"

namespace engine::gltf {
class Import;
}

namespace orvessa {

class AssetGallery;
struct WorldEntity;

// Loads the bodies that actors are cloned from, once for each model job, and keeps them in ActorState::templates. It
// must outlive their clones, whose meshes, materials and clips it owns.
class ActorTemplates final : public MainTasks {
 public:
  static constexpr std::string_view BodyPrefix = "character-";

  ActorTemplates(ActorState& actors, AssetGallery& host);
  ~ActorTemplates();

  // The body job of a player character; empty for a race that has none.
  static std::string_view ResolveCharacterModel(int race, int sex, int classId);
  static std::string_view ResolveCharacterModel(const WorldEntity& entity);
  // The variant of a body that is made to wear equipment, if the content has one; else the job itself.
  std::string ResolveModel(std::string_view job) const;
  std::string WorldCharacterModel(const WorldEntity& entity) const {
    return ResolveModel(ResolveCharacterModel(entity));
  }

  // An inactive object. Callers share one load, and the token ends only this caller's wait. A failure is an
  // InvalidOperationError whose message is for the player; the next call tries again.
  Task<Ref<SceneObject>> LoadTemplate(std::string job, CancelToken token = {});
  int LoadsRunning() const { return int(loading.size()); }

 private:
  struct Template;

  Task<Ref<SceneObject>> Load(std::string job);
  Task<Ref<SceneObject>> Import(std::string job);

  ActorState& actors;
  AssetGallery& host;
  KeyedTasks<std::string, Ref<SceneObject>> loading;
  std::vector<std::unique_ptr<Template>> loaded;
};

}  // namespace orvessa
