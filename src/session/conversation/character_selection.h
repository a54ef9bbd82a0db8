#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "session/conversation/connection_monitor.h"
#include "session/conversation/lobby_operations.h"
#include "state/lobby/character_selection_prompt.h"

namespace orvessa {

// The transition between the lobby and the world, in both directions. Only this class moves the stage between
// Characters, Entering and InWorld, so it also decides who handles each game packet.
class CharacterSelection final : public WorkerTasks {
 public:
  static constexpr int SelectionPacketLimit = 3968;
  static constexpr std::size_t SelectionByteLimit = 8 << 20;

  CharacterSelection(std::shared_ptr<SessionCore> core, std::shared_ptr<LobbyOperations> lobby,
                     std::shared_ptr<ConnectionMonitor> monitor)
      : core(std::move(core)), lobby(std::move(lobby)), monitor(std::move(monitor)) {}

  Task<> SelectCharacter(int slot);
  Snapshot<CharacterSelectionPrompt> SelectionPrompt() const;
  Task<> AnswerCharacterSelection(Snapshot<CharacterSelectionPrompt> answered, const DialogueRow* row);
  void DismissCharacterSelection(const Snapshot<CharacterSelectionPrompt>& dismissed);
  Task<> EnterWorld();
  Task<bool> ReturnToCharacters();

  // Called by the receiver. Returns false for a packet that belongs in the queue.
  bool Receive(ByteSpan packet, double receivedAt);

 private:
  // The packets that arrive between the choice and world entry.
  struct Backlog {
    std::vector<SessionEvent> events;
    std::size_t bytes = 0;
  };

  Task<bool> BeginEntering(std::string message);
  Task<> AwaitVerdict(Bytes request, Task<bool> verdict, std::string timeoutText);
  bool IsCurrent(const Snapshot<CharacterSelectionPrompt>& candidate) const;
  void ReceiveWhileEntering(ByteSpan packet, double receivedAt);
  void ReceivePrompt(ByteSpan packet);
  void BufferSelection(ByteSpan packet, double receivedAt);
  bool ReceiveWhileReturning(ByteSpan packet);
  void ReturnToLobby(ByteSpan characterList);

  const std::shared_ptr<SessionCore> core;
  const std::shared_ptr<LobbyOperations> lobby;
  const std::shared_ptr<ConnectionMonitor> monitor;

  mutable std::mutex gate;
  int selectedCharacterId = 0;
  bool confirmed = false;
  Backlog backlog;
  Snapshot<CharacterSelectionPrompt> prompt;
  TaskSource<bool> selectionReply;
  std::optional<TaskSource<bool>> restartReply;
};

}  // namespace orvessa
