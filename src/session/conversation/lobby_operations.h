#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "session/character_operation.h"
#include "session/conversation/session_core.h"
#include "state/lobby/character_lobby.h"

namespace orvessa {

// The lobby's store and its requests, only one of which can wait for the server's answer at a time.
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
  // Makes `requested` the pending operation and shows `message`. The task completes with the server's answer.
  Task<bool> Begin(CharacterOperation requested, std::string message);

  // Called by the readers of the game connection.
  void Apply(ByteSpan packet);    // updates the lobby without any notice
  void Open();                    // changes the stage to Characters and shows the list
  void Receive(ByteSpan packet);  // handles a packet that arrives in the stage Characters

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
  std::optional<std::string> refusal;  // refusal of a deletion, which stays on the screen when the new list arrives
};

}  // namespace orvessa
