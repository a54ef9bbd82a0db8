/*
 * Supplies crash reports with a text about the current session, one fact per line. The constructor
 * installs a callback that builds the text from live state when asked. ObserveStage compares the
 * stage with the last one reported and requests a refresh when they differ. Building the text also
 * records the stage change as an event, so both steps depend on reportedStage.
 */
#include "client/entry/report_context.h"

#include <algorithm>
#include <utility>

#include "actors/templates/actor_templates.h"
#include "diagnostics/reports/system_snapshot.h"
#include "measure/crash_reports.h"
#include "runtime/numbers.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int LongestStatus = 200;

}  // namespace

ReportContext::ReportContext(const Engine& engine, const ClientState& client, const ActorState& actors,
                             ActorTemplates& templates)
    : engine(engine),
      client(client),
      actors(actors),
      templates(templates),
      installed(CrashReports::Install([this] { return CrashReportContext(); })) {}

// Gives a fixed text when there is no session, so that losing the session also counts as a change
// of stage.
std::string_view ReportContext::StageText() const { return client.session ? StageName(client.Stage()) : "none"; }

void ReportContext::ObserveStage() {
  // Doesn't update reportedStage itself; CrashReportContext does that, as it still needs the old
  // value for its event.
  if (StageText() != reportedStage) CrashReports::RefreshContext();
}

// Counts the NPCs that are shown only by name, for lack of a model.
int ReportContext::MissingNpcs() {
  return int(std::ranges::count_if(client.stores.world.Entities(), [this](const auto& entry) {
    const WorldEntity& actor = *entry.second;
    // Doors are left out although they may be flagged as NPCs.
    return actor.isNpc && !actor.IsDoor() && !templates.AvatarModel(actor).published;
  }));
}

std::string ReportContext::CrashReportContext() {
  const GameSession* session = client.session.get();
  const std::string_view stage = StageText();
  // The exchange stores the new stage and returns the old one, so one change is logged once,
  // however often the text is built.
  if (stage != reportedStage) CrashReports::Event(Concat("stage ", std::exchange(reportedStage, stage), " → ", stage));

  std::string text;
  const auto line = [&text](const auto&... pieces) { text += Concat(pieces..., '\n'); };
  line("stage: ", stage);
  // -1 stands for no session.
  line("ping_ms: ", session ? session->RoundTripMilliseconds() : -1,
       session && session->ConnectionUnstable() ? " (unstable)" : "");
  // Rounded before truncating, so that 59.9 is reported as 60 and not 59. A delta of 0.04 s gives
  // 25; without a positive delta the result is -1, which avoids a division by zero.
  line("fps: ", engine.frame.delta > 0 ? TruncateTo<int>(RoundEven(1 / engine.frame.delta)) : -1);
  const WorldState& world = client.stores.world;
  // Until the player's entity exists, both lines are left out.
  if (const WorldEntity* player = world.Player()) {
    line("character: ", player->name);
    line("position: ", player->position.x, ' ', player->position.y, ' ', player->position.z);
  }
  // MissingNpcs goes through all entities each time the text is built.
  line("entities: ", world.Entities().size(), ", visible: ", actors.visible.size(), ", npc_missing: ", MissingNpcs(),
       ", models_hidden: ", templates.UnavailableCount());
  line("preparing_world: ", client.preparingWorld);
  if (!client.worldLoadError.empty()) line("world_error: ", client.worldLoadError);
  // Cut so that a long message can't swell the report.
  if (!client.message.empty()) line("status: ", Cut16(client.message, LongestStatus));
  return text + BatteryLine(engine.device);
}

}  // namespace orvessa
