#pragma once

#include <string>

#include "actors/actor_state.h"
#include "engine/engine.h"
#include "session/client_state.h"

namespace orvessa {

// What a problem report says about the state of the client. Main thread.
class ReportContext {
 public:
  ReportContext(const Engine& engine, const ClientState& client, const ActorState& actors)
      : engine(engine), client(client), actors(actors) {}

  // Lines of "name: value". A stage that has changed since the last call also becomes an event of the reports.
  std::string CrashReportContext();

 private:
  const Engine& engine;
  const ClientState& client;
  const ActorState& actors;
  std::string_view reportedStage;
};

}  // namespace orvessa
