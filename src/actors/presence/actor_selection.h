#pragma once

#include <set>
#include <string>
#include <vector>

#include "actors/actor_state.h"
#include "engine/engine.h"

namespace orvessa {

class ActorSpawner;
class ActorTemplates;
class ContentHost;
struct ClientState;

// Chooses the actors to be shown, ten times a second, and loads their missing models in order of urgency.
class ActorSelection final : public MainTasks {
 public:
  static constexpr double IntervalSeconds = 0.1;
  static constexpr double OutsideSeconds = 1.5;  // an actor that is no longer chosen stays visible for this long

  ActorSelection(const Engine& engine, const ClientState& client, ActorState& actors, const ContentHost& host,
                 ActorTemplates& templates, ActorSpawner& spawner);
  ~ActorSelection() { StopTasks(); }

  // Call both once a frame.
  void SelectVisibleActors();
  void ScheduleVisibleActorLoads();
  // Makes the next frame choose again.
  void Invalidate() { nextSelection = 0; }
  void Reset();

  // Writes one log line every five seconds.
  void ReportActorDiagnostics();

 private:
  struct NpcCounts {
    int known = 0, published = 0;
    std::vector<int> missingSample;  // template ids
  };

  bool PublishedActor(const WorldEntity& actor);
  WorldViewHint ActorViewHint() const;
  void RemoveOutsiders(double now);
  const std::string* MissingModel(int id);
  bool IsTooFarToImport(int id) const;
  bool NeedsActorTemplate(int id);
  bool NeedsDeferredFiles(int id);
  Task<> PrepareDeferredFiles(std::string modelId);

  const Engine& engine;
  const ClientState& client;
  ActorState& actors;
  const ContentHost& host;
  ActorTemplates& templates;
  ActorSpawner& spawner;
  double nextSelection = 0, nextReport = 0;
  NpcCounts npcs;
  bool modelsMissing = false;  // true when a chosen actor lacks its model
  std::set<std::string, std::less<>> deferredPreparing;
  std::map<std::string, double, std::less<>> deferredRetryAt;
};

}  // namespace orvessa
