#pragma once

#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "runtime/clock.h"
#include "runtime/crypto.h"
#include "runtime/event.h"
#include "runtime/task.h"
#include "session/character_operation.h"
#include "session/queue/background_character_status.h"
#include "session/session_event.h"
#include "state/lobby/character_lobby.h"

namespace orvessa {

class CharacterSelection;
class CharacterSelectionPrompt;
class CombatStore;
class ConnectionMonitor;
class INetworkChangeSource;
class IPacketStreamFactory;
class LobbyOperations;
class CombatPresentation;
class SessionCore;
class SignInConversation;
class WorldState;
struct DialogueRow;

// One sign-in, from the login server to the world. It cannot be reused after it has failed or was disposed, and its
// destructor disposes it. Its work runs on workers. Only one thread at a time may start operations; any thread may read
// and send.
//
// The task of an operation fails only when the operation is not possible now (InvalidOperationError) or an argument is
// refused; then nothing has happened. Whatever goes wrong later fails the session, and the task completes normally: the
// outcome is in Stage() and in the events.
class GameSession {
 public:
  // Without a factory, connects by plain TCP, to loopback addresses only. The clock must outlive the session's work.
  explicit GameSession(std::shared_ptr<IPacketStreamFactory> streamFactory = nullptr, Clock& clock = Clock::System());
  GameSession(const GameSession&) = delete;
  GameSession& operator=(const GameSession&) = delete;
  ~GameSession();

  SessionStage Stage() const;

  // Login leads from Disconnected to Servers, SelectServer on to Characters.
  Task<> Login(std::string host, int port, std::string user, Secret password);
  Task<> SelectServer(GameServerEntry server);

  // The lobby. A snapshot never changes; a lobby packet publishes a new one.
  Snapshot<CharacterLobby> Lobby() const;
  CharacterOperation LobbyOperation() const;
  bool LobbyBusy() const { return LobbyOperation() != CharacterOperation::None; }
  Task<> RequestCharacterTemplates();
  Task<> CreateCharacter(std::string name, CharacterTemplate kind, int sex, int hairStyle, int hairColor, int face);
  Task<> DeleteCharacter(int slot);
  Task<> RestoreCharacter(int slot);
  Task<> RefreshCharacters();

  // Leads to Entering, where an event brings the server's confirmation, or back to Characters, possibly with a prompt.
  Task<> SelectCharacter(int slot);
  Snapshot<CharacterSelectionPrompt> SelectionPrompt() const;
  Task<> AnswerCharacterSelection(Snapshot<CharacterSelectionPrompt> prompt, const DialogueRow* row);
  void DismissCharacterSelection(const Snapshot<CharacterSelectionPrompt>& prompt);
  // To be called after the confirmation, when the stores are ready for the packets that were held back.
  Task<> EnterWorld();
  // Returns false when the server refuses. Without an answer both the session and the task fail.
  Task<bool> ReturnToCharacters();

  // Sends a request. All requests of session/senders pass through here, and are sent in the order of the calls. Returns
  // false when nothing was sent: outside the world, or because the connection failed, which fails the session.
  Task<bool> SendWorld(Bytes request);
  // Runs `request`. What it sends, even after waits, is withdrawn when `intent` is cancelled before its turn.
  static Task<bool> WithMacroRequest(const std::function<Task<bool>()>& request, CancelToken intent);
  // Returns a token that is cancelled at the end of the session.
  CancelToken MacroCancellationToken() const;

  // Takes the oldest event. The memory of `event` is reused, so use the same object for all calls.
  bool TryEvent(SessionEvent& event);
  QueueMetrics ReadQueueMetrics() const;
  std::int64_t ForegroundMovementSuperseded() const;

  // While the app is paused nobody takes events, so the session keeps only those that will matter afterwards.
  void SetBackground(bool value);
  void SeedBackgroundStatus(int objectId, BackgroundCharacterStatus status);
  BackgroundCharacterStatus BackgroundStatus() const;
  Event<>& BackgroundStatusChanged();  // raised on a worker

  void SetNetworkChanges(std::shared_ptr<INetworkChangeSource> source);
  bool ConnectionUnstable() const;
  std::optional<std::string> ConnectionNotice() const;
  int RoundTripMilliseconds() const;  // -1 until it is measured
  std::string ConnectionDiagnostics() const;

  // Null, or empty, while the session has not failed.
  std::exception_ptr LastError() const;
  std::string LastFailure() const;  // for the player
  std::string LastFailureDetail() const;
  bool Recoverable() const;

  void Abort(std::exception_ptr error);
  // Cancels everything that is pending. One Disconnected event is left in the queue.
  void Dispose();

  // Main thread.
  CombatPresentation& Presentation() { return *combatPresentation; }
  bool ObserveCombatPresentation(WorldState& world, const CombatStore* combat, ByteSpan packet, double now,
                                 double ageSeconds);

  // Address for voice chat in the chosen game world.
  std::string VoiceHost() const;

 private:
  const std::shared_ptr<SessionCore> core;
  const std::shared_ptr<LobbyOperations> lobby;
  const std::shared_ptr<ConnectionMonitor> monitor;
  const std::shared_ptr<CharacterSelection> selection;
  const std::shared_ptr<SignInConversation> signIn;
  const std::unique_ptr<CombatPresentation> combatPresentation;
};

}  // namespace orvessa
