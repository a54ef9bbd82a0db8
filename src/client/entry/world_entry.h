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
class AssetGallery;
class LoadClocks;
struct ActorState;

// Takes the player from a row of the lobby into the world, in two halves: the first chooses the character, the second
// begins with the server's confirmation and tells the server when all is ready. A failure of either ends as a text in
// ClientState::message; that of the second also ends the session.
class WorldEntry final : public MainTasks {
 public:
  struct Helpers {
    AssetGallery& host;
    WorldHost& world;
    ActorTemplates& templates;
    LoadReporter& load;
    LoadClocks& clocks;
    WorldRegionRecovery& recovery;
    Semaphore& worldMapGate;
  };

  WorldEntry(ClientState& client, UiState& ui, ActorState& actors, const Helpers& helpers);
  ~WorldEntry() { StopTasks(); }

  // Told right before the server hears of an entry: a connection that breaks over it is to bring this character back.
  // May be empty.
  std::function<void()> bindReconnect;
  // Told when the stores know the own character. May be empty.
  std::function<void()> characterSelected;
  // Shows the own character with this body, when its ground and its template are there. May be empty.
  std::function<void(const std::string& job)> spawnPlayer;
  // The character stands in its world. What this throws fails the entry.
  std::function<void()> takeControl;

  // With the row that is selected.
  Task<> ChooseCharacter();
  // Does nothing while the client is busy, or when the lobby is no longer the one in which the player chose.
  Task<> EnterLobbyCharacter(std::shared_ptr<GameSession> expectedSession, std::int64_t expectedRevision,
                             int expectedObjectId, int expectedSlot);
  // With the confirmation that the current session has got. Its outcome is the session's stage.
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
