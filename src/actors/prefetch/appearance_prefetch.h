#pragma once

#include "actors/prefetch/appearance_prefetch_queue.h"
#include "engine/engine.h"
#include "host/models/appearance_preparation.h"
#include "state/world/equipment_appearance.h"

namespace orvessa {

class ActorTemplates;
class AssetGallery;
struct ActorState;
struct ClientState;
struct WorldEntity;

// Fetches what the nearest players wear before they are dressed, and imports it while nothing else is being imported.
// It rests whenever the device has better things to do.
class AppearancePrefetch final : public MainTasks {
 public:
  static constexpr double IntervalSeconds = 0.25;
  static constexpr int AppearanceImportActors = 16;
  static constexpr double PrefetchReimportDelay = 60;  // what was trimmed is left alone for so long

  AppearancePrefetch(const Engine& engine, const ClientState& client, const ActorState& actors, AssetGallery& host,
                     ActorTemplates& templates);
  ~AppearancePrefetch();

  // Once a frame, after the selection.
  void ScheduleAppearancePrefetch();
  // A packet has described this actor's looks. True when he is a player.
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
  bool ImportAppearanceTemplate(std::string_view job);
  bool NeedsPlan(int id) const;
  Task<> ResolveAppearancePreparation(std::vector<int> ids);
  Task<> Plan(int id);
  Task<std::int64_t> PrepareAppearanceJob(const AppearancePrefetchKey& key, CancelToken token);
  void FlushAppearancePrefetch();

  const Engine& engine;
  const ClientState& client;
  const ActorState& actors;
  AssetGallery& host;
  ActorTemplates& templates;

  AppearancePreparation::Context owner;  // null while it rests
  std::int64_t ownerGeneration = 0, receiptGeneration = 0;
  std::map<int, Receipt> receipts;
  std::vector<int> selected;
  std::vector<std::int64_t> planned, reconciled;  // the generations whose keys are wanted, now and as the queue knows
  double nextPass = 0, nextReconcile = 0;
  Task<> planning = Task<>::Done();
  AppearancePrefetchQueue queue;
};

}  // namespace orvessa
