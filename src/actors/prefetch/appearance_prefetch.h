#pragma once

#include "actors/prefetch/appearance_prefetch_queue.h"
#include "engine/engine.h"
#include "host/models/appearance_preparation.h"
#include "state/world/equipment_appearance.h"

namespace orvessa {

class ActorTemplates;
class ContentHost;
struct ActorState;
struct ClientState;
struct WorldEntity;

// Fetches equipment models of the nearest players before they are dressed, and imports them while no other imports run.
// It pauses whenever the device is busy.
class AppearancePrefetch final : public MainTasks {
 public:
  static constexpr double IntervalSeconds = 0.25;
  static constexpr int AppearanceImportActors = 16;
  static constexpr double PrefetchReimportDelay = 60;  // a trimmed template is not imported again for this long

  AppearancePrefetch(const Engine& engine, const ClientState& client, const ActorState& actors, ContentHost& host,
                     ActorTemplates& templates);
  ~AppearancePrefetch();

  // Once a frame, after the selection.
  void ScheduleAppearancePrefetch();
  // Called when a packet has described the actor's appearance. Returns true for a player.
  bool ObserveAppearanceReceipt(int objectId);
  void AppearanceBodyReady(const WorldEntity& actor);
  void ResetAppearancePrefetch();

  int ReceiptCount() const { return int(receipts.size()); }

 private:
  // One look of one actor.
  struct Receipt {
    std::int64_t generation, received;
    bool fromPacket;
    std::string_view profile;
    Snapshot<EquipmentAppearance> equipment;
    std::optional<std::vector<AppearancePrefetchKey>> keys{};  // once it is planned
    int planAttempts = 0, missingBindings = 0;
    double nextPlanAttempt = 0;
    CancelSource plan{};
    bool bodyReported = false, readyReported = false;
  };

  bool Allowed() const;
  bool Observe(const WorldEntity& actor, bool fromPacket);
  void RemoveReceipt(int id);
  void SelectActors();
  void ReconcileAppearancePreparation();
  void ReportReady();
  void ImportPreparedAppearance();
  bool ImportAppearanceTemplate(std::string_view modelId);
  bool NeedsPlan(int id) const;
  Task<> ResolveAppearancePreparation(std::vector<int> ids);
  Task<> Plan(int id);
  Task<std::int64_t> PrepareAppearanceModel(const AppearancePrefetchKey& key, CancelToken token);
  void FlushAppearancePrefetch();

  const Engine& engine;
  const ClientState& client;
  const ActorState& actors;
  ContentHost& host;
  ActorTemplates& templates;

  AppearancePreparation::Context owner;  // null while paused
  std::int64_t ownerGeneration = 0, receiptGeneration = 0;
  std::map<int, Receipt> receipts;
  std::vector<int> selected;
  std::vector<std::int64_t> planned, reconciled;  // generations that need keys: now, and in the queue
  double nextPass = 0, nextReconcile = 0;
  Task<> planning = Task<>::Done();
  AppearancePrefetchQueue queue;
};

}  // namespace orvessa
