/*
 * Keeps a short history of the models shown in the lobby and prewarms them in a later run. The
 * preview calls RememberLobbyBody through a callback, which writes the history to the preferences.
 * ObserveLobbyWarm waits for the content and its metadata, then asks for the remembered models
 * once. The preview can also fetch the same list through a second callback.
 */
#include "client/entry/lobby_warm_up.h"

#include <algorithm>

#include "actors/templates/actor_templates.h"
#include "actors/templates/template_rules.h"
#include "client/lobby/character_lobby_panel.h"
#include "host/content_host.h"
#include "measure/perf_flags.h"
#include "runtime/log.h"
#include "runtime/preferences.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr ByMemory WarmModels{12, 18, 30};

// Keeps the first occurrence and the order; once the list is full, further entries are dropped.
void AddOnce(std::vector<std::string>& list, std::string_view entry, std::size_t most) {
  if (!entry.empty() && list.size() < most && std::ranges::find(list, entry) == list.end()) list.emplace_back(entry);
}

}  // namespace

LobbyWarmUp::LobbyWarmUp(const DeviceFacts& facts, const ClientState& client, const ContentHost& host,
                         CharacterPreview& preview, const CharacterLobbyPanel& lobby)
    : facts(facts), client(client), host(host), preview(preview), lobby(lobby) {
  // Both callbacks hold this object's address, which is why the destructor has to clear them; the
  // preview must outlive this object.
  preview.posed = std::bind_front(&LobbyWarmUp::RememberLobbyBody, this);
  preview.rememberedModels = std::bind_front(&LobbyWarmUp::LobbyWarmModels, this);
}

LobbyWarmUp::~LobbyWarmUp() {
  preview.posed = nullptr;
  preview.rememberedModels = nullptr;
}

void LobbyWarmUp::ObserveLobbyWarm() {
  // Local content counts as ready from the start, but its catalog is read a little later.
  if (lobbyWarmStarted || !PerfFlags::lobbyWarm || !host.GameContentReady() || !host.State().metadataReady) return;
  // Set before the next check, so a player who is already in the world ends the warm-up for this
  // run.
  lobbyWarmStarted = true;
  if (client.stores.world.Player() || client.Stage() == SessionStage::InWorld) return;

  int count = 0;
  for (const std::string& modelId : LobbyWarmModels()) {
    // A remembered model may no longer exist in the current content.
    if (!host.HasNetworkModel(modelId)) continue;
    preview.Prewarm(modelId);
    ++count;
  }
  // Without these parts the first ship seen in a harbour would be made of boxes.
  for (const char* part : {"vehicle-boat-base", "vehicle-boat-mast"}) {
    if (host.HasNetworkModel(part)) preview.Prewarm(part);
  }
  const bool creation = facts.memoryMb > ByMemory::SmallMegabytes;
  if (creation) preview.Prewarm(ActorTemplates::ResolveCharacterModel(0, 0, 0));  // the creation form's first body
  // The count covers remembered models only, not the boat parts or the creation body.
  LogInfo("OVLoadTiming lobby warm jobs=", count, " creation=", creation);
}

std::vector<std::string> LobbyWarmUp::LobbyWarmModels() const {
  std::string lines = Prefs().GetText(LobbyWarmAllKey);
  // Falls back to the single newest line when there is no full history.
  if (lines.empty()) lines = Prefs().GetText(LobbyWarmKey);
  std::vector<std::string> modelIds;
  // A line is one body followed by its gear, separated by '|'. Lines are stored newest first, so
  // the memory limit cuts off the oldest models.
  for (const std::string_view line : Split(lines, '\n'))
    for (const std::string_view modelId : Split(line, '|')) AddOnce(modelIds, modelId, WarmModels.For(facts.memoryMb));
  return modelIds;
}

void LobbyWarmUp::RememberLobbyBody(const std::string& body, const std::vector<std::string>& gear) const {
  // Bodies tried out in the creation form, or posed once the player is in the world, are not
  // remembered.
  if (lobby.OpenView() == CharacterLobbyPanel::View::Create || client.stores.world.Player()) return;
  std::vector<std::string> modelIds{body};
  for (const std::string& modelId : gear)
    if (!modelId.empty() && modelIds.size() < ModelsInLine) modelIds.push_back(modelId);

  std::vector<std::string> lines{Join(modelIds, "|")};
  const std::string earlier = Prefs().GetText(LobbyWarmAllKey);
  // The new line is already in front, so an equal earlier line is skipped and in effect moves to
  // the top. With 7 lines stored, a new one pushes out the oldest.
  for (const std::string_view line : Split(earlier, '\n')) AddOnce(lines, line, LobbyWarmEntries);
  Prefs().Set(LobbyWarmKey, lines.front());
  Prefs().Set(LobbyWarmAllKey, Join(lines, "\n"));
}

}  // namespace orvessa
