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

class ContentHost;
struct ClientState;

// Loads the models that actors and their equipment are cloned from, each once. They are kept in ActorState::templates
// while in use and for some time afterwards. A model that fails temporarily is retried later; any other failure lasts
// until the next disconnect or release. A model's id is that of the job that delivers it, such as "npc-12621".
class ActorTemplates final : public MainTasks {
 public:
  static constexpr std::string_view BodyPrefix = "character-", EquippedPrefix = "character-equipped-";
  static constexpr int TemplateDownloadLanes = 6;
  static constexpr double GraceSeconds = 120;  // idle templates used within this time are kept

  enum class Priority { Appearance, Body };
  struct Model {
    std::string id;  // empty when there is none
    bool published = false;
  };

  ActorTemplates(Engine& engine, const ClientState& client, ActorState& actors, ContentHost& host);
  ~ActorTemplates();

  // ---- Choosing a model

  // The id of a player character's body; empty for a race that has none.
  static std::string_view ResolveCharacterModel(int race, int sex, int classId);
  static std::string_view ResolveCharacterModel(const WorldEntity& entity);
  // Returns the profile that armor is made for: the body's id without its prefix.
  static std::string_view CharacterProfile(std::string_view modelId);
  // Returns the variant of a body that can wear equipment, if the content has one; otherwise the body itself.
  std::string ResolveModel(std::string_view modelId) const;
  std::string WorldCharacterModel(const WorldEntity& entity) const {
    return ResolveModel(ResolveCharacterModel(entity));
  }
  // Returns the model of any actor; cheap enough for every frame. Valid until the content changes.
  const Model& AvatarModel(const WorldEntity& entity);

  // ---- Loading. Templates are inactive. Callers share one load, which is cancelled only when all of them have given
  // up.

  // A failure is an InvalidOperationError whose message is for the player.
  Task<Ref<SceneObject>> LoadTemplate(std::string modelId, CancelToken token = {}, Priority priority = Priority::Body);
  // For equipment and mounts. Failures keep their type, which tells whether they are temporary.
  Task<Ref<SceneObject>> EquipmentTemplate(std::string modelId, CancelToken token);
  Task<Ref<SceneObject>> NpcEquipmentTemplate(std::string modelId, CancelToken token);
  // Loads the prebuilt bodies that a release for phones lists for startup, as far as memory allows.
  Task<> LoadStartupBodies(CancelToken token);
  // Starts a load without waiting for it. Does nothing unless the load is due.
  void RequestTemplate(const std::string& modelId, Priority priority);
  // Fetches its files and imports nothing.
  Task<> PrepareTemplateFiles(std::string modelId, CancelToken token);

  // Null unless it is loaded. Counts as a use.
  SceneObject* Use(std::string_view modelId);
  bool IsLoaded(std::string_view modelId) const { return actors.templates.contains(modelId); }
  bool IsLoading(std::string_view modelId) const { return loading.contains(modelId); }
  bool IsUnavailable(std::string_view modelId) const { return unavailable.contains(modelId); }
  bool FilesReady(std::string_view modelId) const { return filesReady.contains(modelId); }
  bool AvatarLoadDue(std::string_view modelId) const;
  bool TrimmedWithin(std::string_view modelId, double seconds) const;
  int LoadsRunning() const { return int(loading.size()); }
  int UnavailableCount() const { return int(unavailable.size()); }
  int Backlog() const { return backlog; }  // loads that import, or wait for their turn to
  int RetriesWaiting() const { return retries.Count(); }
  const AvatarTemplateLoadGate& Gate() const { return gate; }
  // Token that is cancelled by the next ResetLoads.
  CancelToken OwnerToken() const { return avatarLoads.Token(); }

  // ---- Releasing

  // Keeps at most this many templates that are neither shown nor about to be; without a number, as many as suit the
  // device.
  void TrimTemplateCache(std::optional<int> retainIdle = {});
  // Completes the clips of the own body, and releases the lobby's other bodies, which have only their idle clips.
  void DropLobbyBodyCurves(std::string_view ownModel);
  // Drops all that is idle, and keeps less for a while.
  void AnswerMemoryPressure();
  bool MemoryShort() const;
  // Cancels running loads, and clears all failures.
  void ResetLoads();
  // Clears the failure of one model whose files have been fetched again.
  void ForgetFailure(std::string_view modelId);
  // Raises ContentChanged and releases all templates when the content has changed.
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
  using ByModel = std::map<std::string, T, std::less<>>;
  using ModelIds = std::set<std::string, std::less<>>;

  Task<Ref<SceneObject>> Obtain(std::string modelId, CancelToken token, Priority priority);
  std::shared_ptr<Load> Join(const std::string& modelId, Priority priority, bool awaited);
  Task<> Run(std::string modelId, std::shared_ptr<Load> load);
  Task<Ref<SceneObject>> Import(std::string modelId, std::shared_ptr<Load> load);
  void Publish(const std::string& modelId, SceneObject& original);
  void NoteFailure(const std::string& modelId, const std::exception& error);
  std::set<std::string_view> NeededModels();
  void Evict(std::string modelId);
  void RetireAll();

  Engine& engine;
  const ClientState& client;
  ActorState& actors;
  ContentHost& host;
  Owned<SceneObject> shelf;  // inactive, so that nothing runs or shows while it is being imported

  std::string contentIdentity;
  bool contentReady = false;
  std::unordered_map<int, Model> npcModels;
  std::map<std::string_view, Model> characterModels;  // by the id of the body without equipment

  AvatarTemplateLoadGate gate;
  Semaphore downloadLanes{TemplateDownloadLanes};
  CancelSource avatarLoads;
  ByModel<std::shared_ptr<Load>> loading;
  AvatarLoadRetryGate retries{AvatarLoadRetryGate::LargestCapacity};
  ModelIds unavailable, filesReady;
  int backlog = 0, downloadWaiters = 0;

  ByModel<LastUse> uses;
  ByModel<double> trimmedAt;
  std::int64_t useClock = 0;
  double memoryCooldown = 0;
};

// True when a load that failed this way may succeed later.
bool TransientAvatarFailure(const std::exception& error);

}  // namespace orvessa
