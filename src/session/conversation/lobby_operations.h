#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "session/character_operation.h"
#include "session/conversation/session_core.h"
#include "state/lobby/character_lobby.h"

namespace orvessa {

// The lobby's store and its requests, of which one at a time waits for the server's answer.
class LobbyOperations final : public WorkerTasks {
 public:
  explicit LobbyOperations(std::shared_ptr<SessionCore> core);

  Snapshot<CharacterLobby> Lobby() const { return lobby.Get(); }
  CharacterOperation Operation() const;

  Task<> RequestCharacterTemplates();
  Task<> CreateCharacter(std::string name, CharacterTemplate kind, int sex, int hairStyle, int hairColor, int face);
  Task<> DeleteCharacter(int slot);
  Task<> RestoreCharacter(int slot);
  Task<> RefreshCharacters();
  // Makes an operation the pending one and shows its notice. The task completes with the server's answer.
  Task<bool> Begin(CharacterOperation requested, std::string message);

  // For whoever reads the game connection.
  void Apply(ByteSpan packet);    // only stores it
  void Open();                    // the stage becomes Characters, and the list is shown
  void Receive(ByteSpan packet);  // a packet that arrives in that stage

 private:
  Task<> LobbyRequest(CharacterOperation requested, Bytes request, std::string message);
  void PublishCharacters();
  void RequirePending(CharacterOperation required, const char* violation) const;
  void CompleteLobby(std::string message);

  const std::shared_ptr<SessionCore> core;
  Published<CharacterLobby> lobby;
  mutable std::mutex gate;
  CharacterOperation operation = CharacterOperation::None;
  TaskSource<bool> reply;
  std::optional<std::string> refusal;  // it stays on the screen when the list that follows it arrives
};

}  // namespace orvessa
