#pragma once

#include <string>

#include "actors/actor_state.h"
#include "engine/engine.h"
#include "session/client_state.h"

namespace orvessa {

class ActorTemplates;

// Provides problem reports with the state of the client, for as long as it lives. Main thread.
class ReportContext {
 public:
  ReportContext(const Engine& engine, const ClientState& client, const ActorState& actors, ActorTemplates& templates);
  ReportContext(const ReportContext&) = delete;

  // Call once a frame. A new stage renews the copy that is kept for reports from other threads.
  void ObserveStage();

  // Returns lines of "name: value". A stage that has changed since the last call is also recorded as an event.
  std::string CrashReportContext();

 private:
  std::string_view StageText() const;
  int MissingNpcs();

  const Engine& engine;
  const ClientState& client;
  const ActorState& actors;
  ActorTemplates& templates;
  std::string_view reportedStage;
  Subscription installed;
};

}  // namespace orvessa
