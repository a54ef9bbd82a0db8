#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "client/entry/entry_files.h"
#include "client/entry/world_region_recovery.h"
#include "runtime/semaphore.h"

namespace orvessa {

class ActorTemplates;
class ContentHost;
class LoadClocks;
struct ActorState;

// Takes the player from a row of the lobby into the world, in two halves: the first selects the character; the second
// begins with the server's confirmation, and tells the server when everything is ready. A failure of either half ends
// as a text in ClientState::message; a failure of the second also ends the session.
class WorldEntry final : public MainTasks {
 public:
  struct Helpers {
    ContentHost& host;
    WorldHost& world;
    ActorTemplates& templates;
    LoadReporter& load;
    LoadClocks& clocks;
    WorldRegionRecovery& recovery;
    Semaphore& worldMapGate;
  };

  WorldEntry(ClientState& client, UiState& ui, ActorState& actors, const Helpers& helpers);
  ~WorldEntry() { StopTasks(); }

  // Called right before the server is told of the entry: if the connection breaks, this character is brought back. May
  // be empty.
  std::function<void()> bindReconnect;
  // Called when the stores know the player's own character. May be empty.
  std::function<void()> characterSelected;
  // Shows the player's own character with this body, once its ground and its template are loaded. May be empty.
  std::function<void(const std::string& modelId)> spawnPlayer;
  // Called when the character stands in its world. An exception makes the entry fail.
  std::function<void()> takeControl;

  // Enters with the selected row.
  Task<> ChooseCharacter();
  // Does nothing while the client is busy, or if the lobby has changed since the player chose.
  Task<> EnterLobbyCharacter(std::shared_ptr<GameSession> expectedSession, std::int64_t expectedRevision,
                             int expectedObjectId, int expectedSlot);
  // `packet` is the server's confirmation for the current session, whose stage tells the outcome.
  Task<> PrepareWorld(Bytes packet);

 private:
  struct Choice;
  struct Preparation;

  std::optional<CharacterSlot> CurrentSlot(const Choice& choice) const;
  Task<> SelectLobbyCharacter(Choice choice);
  std::string BodyOrFail(const WorldEntity& character) const;

  Task<> PrepareWorldCore(Bytes packet);
  Task<> AwaitGameContent(Preparation* run);
  Task<> BuildWorld(Preparation* run, Bytes packet);
  Task<> ConfirmEntry(Preparation* run);
  bool IsCurrent(const Preparation& run) const;
  void RequireCurrent(const Preparation& run) const;
  void ReportPhase(Preparation& run, std::string phase);
  void ReportStage(const Preparation& run, LoadingStage stage, float local);
  void Fail(const Preparation& run, const std::exception& error);
  void CleanUp(Preparation& run);

  ClientState& client;
  UiState& ui;
  ActorState& actors;
  const Helpers with;
  EntryFiles files;
  std::shared_ptr<GameSession> lobbyEntryOwner;
};

}  // namespace orvessa
