#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "actors/actor_state.h"
#include "actors/animation/locomotion_calibrator.h"
#include "actors/templates/avatar_body_pool.h"
#include "actors/templates/avatar_template_load_gate.h"
#include "models/templates/avatar_load_retry_gate.h"
#include "runtime/semaphore.h"

namespace orvessa {

class AssetGallery;
struct ClientState;

// Loads the models that actors and what they wear are cloned from, once for each job, and keeps them in
// ActorState::templates for as long as they are used, and a while longer. A job that fails for a passing reason is
// tried again later; any other is given up until the next disconnect or release.
class ActorTemplates final : public MainTasks {
 public:
  static constexpr std::string_view BodyPrefix = "character-", EquippedPrefix = "character-equipped-";
  static constexpr int TemplateDownloadLanes = 6;
  static constexpr double GraceSeconds = 120;  // an idle template that was used so lately is spared

  enum class Priority { Appearance, Body };
  struct Model {
    std::string job;  // empty: it has none
    bool published = false;
  };

  ActorTemplates(Engine& engine, const ClientState& client, ActorState& actors, AssetGallery& host);
  ~ActorTemplates();

  // ---- Which model

  // The body job of a player character; empty for a race that has none.
  static std::string_view ResolveCharacterModel(int race, int sex, int classId);
  static std::string_view ResolveCharacterModel(const WorldEntity& entity);
  // What armor is made for: the body job without its prefix.
  static std::string_view CharacterProfile(std::string_view job);
  // The variant of a body that is made to wear equipment, if the content has one; else the job itself.
  std::string ResolveModel(std::string_view job) const;
  std::string WorldCharacterModel(const WorldEntity& entity) const {
    return ResolveModel(ResolveCharacterModel(entity));
  }
  // Of any actor, and cheap enough for every frame. Good until the content changes.
  const Model& AvatarModel(const WorldEntity& entity);

  // ---- Loading. Templates are inactive. Callers share one load, which ends early only when all have given up.

  // A failure is an InvalidOperationError whose message is for the player.
  Task<Ref<SceneObject>> LoadTemplate(std::string job, CancelToken token = {}, Priority priority = Priority::Body);
  // For what is worn, held or ridden. A failure keeps its kind, which says whether it may pass.
  Task<Ref<SceneObject>> EquipmentTemplate(std::string job, CancelToken token);
  Task<Ref<SceneObject>> NpcEquipmentTemplate(std::string job, CancelToken token);
  // The ready-made bodies that a release for phones wants loaded at the entry, as far as their memory reaches.
  Task<> LoadStartupBodies(CancelToken token);
  // Nobody waits for it. Does nothing unless the load is due.
  void RequestTemplate(const std::string& job, Priority priority);
  // Fetches its files and imports nothing.
  Task<> PrepareTemplateFiles(std::string job, CancelToken token);

  // Null unless it is loaded. Counts as a use.
  SceneObject* Use(std::string_view job);
  bool IsLoaded(std::string_view job) const { return actors.templates.contains(job); }
  bool IsLoading(std::string_view job) const { return loading.contains(job); }
  bool IsUnavailable(std::string_view job) const { return unavailable.contains(job); }
  bool FilesReady(std::string_view job) const { return filesReady.contains(job); }
  bool AvatarLoadDue(std::string_view job) const;
  bool TrimmedWithin(std::string_view job, double seconds) const;
  int LoadsRunning() const { return int(loading.size()); }
  int UnavailableCount() const { return int(unavailable.size()); }
  int Backlog() const { return backlog; }  // loads that import, or wait for their turn to
  int RetriesWaiting() const { return retries.Count(); }
  const AvatarTemplateLoadGate& Gate() const { return gate; }
  // Ends with the next ResetLoads.
  CancelToken OwnerToken() const { return avatarLoads.Token(); }

  // ---- Letting go

  // Keeps so many that nobody shows or is about to; without a number, as many as suit the device.
  void TrimTemplateCache(std::optional<int> retainIdle = {});
  // The lobby loads its bodies with their idle clips only. This gives the own one all of them, and drops the others.
  void DropLobbyBodyCurves(std::string_view ownJob);
  // Drops all that is idle, and keeps less for a while.
  void AnswerMemoryPressure();
  bool MemoryShort() const;
  // Ends the loads that run, and forgets all failures.
  void ResetLoads();
  // Of one job, whose files have been fetched anew.
  void ForgetFailure(std::string_view job);
  // When other content has been bound, raises ContentChanged and retires all templates.
  void EnsureAvatarContentOwner();
  Event<> ContentChanged;

  AvatarBodyPool bodies;
  LocomotionCalibrator gaits;

 private:
  struct Load;
  struct LastUse {
    std::int64_t touch = 0;
    double at = 0;
  };
  template <class T>
  using ByJob = std::map<std::string, T, std::less<>>;
  using Jobs = std::set<std::string, std::less<>>;

  Task<Ref<SceneObject>> Obtain(std::string job, CancelToken token, Priority priority);
  std::shared_ptr<Load> Join(const std::string& job, Priority priority, bool awaited);
  Task<> Run(std::string job, std::shared_ptr<Load> load);
  Task<Ref<SceneObject>> Import(std::string job, std::shared_ptr<Load> load);
  void Publish(const std::string& job, SceneObject& original);
  void NoteFailure(const std::string& job, const std::exception& error);
  std::set<std::string_view> NeededJobs();
  void Evict(std::string job);
  void RetireAll();

  Engine& engine;
  const ClientState& client;
  ActorState& actors;
  AssetGallery& host;
  Owned<SceneObject> shelf;  // inactive, so that nothing runs or shows while it is being imported

  std::string contentIdentity;
  bool contentReady = false;
  std::unordered_map<int, Model> npcModels;
  std::map<std::string_view, Model> characterModels;  // by plain body

  AvatarTemplateLoadGate gate;
  Semaphore downloadLanes{TemplateDownloadLanes};
  CancelSource avatarLoads;
  ByJob<std::shared_ptr<Load>> loading;
  AvatarLoadRetryGate retries{AvatarLoadRetryGate::LargestCapacity};
  Jobs unavailable, filesReady;
  int backlog = 0, downloadWaiters = 0;

  ByJob<LastUse> uses;
  ByJob<double> trimmedAt;
  std::int64_t useClock = 0;
  double memoryCooldown = 0;
};

// Whether a load that failed so may succeed later.
bool TransientAvatarFailure(const std::exception& error);

}  // namespace orvessa
