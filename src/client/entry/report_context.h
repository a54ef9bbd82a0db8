#pragma once

#include <string>

#include "actors/actor_state.h"
#include "engine/engine.h"
#include "session/client_state.h"

namespace orvessa {

class ActorTemplates;

// What a problem report says about the state of the client, for as long as this lives. Main thread.
class ReportContext {
 public:
  ReportContext(const Engine& engine, const ClientState& client, const ActorState& actors, ActorTemplates& templates);
  ReportContext(const ReportContext&) = delete;

  // Once a frame. A new stage renews what is kept for the reports of other threads.
  void ObserveStage();

  // Lines of "name: value". A stage that has changed since the last call also becomes an event of the reports.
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
