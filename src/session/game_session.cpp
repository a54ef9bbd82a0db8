/*
 * Presents one session as a single object and hands its calls to the parts that do the work. Those
 * parts share one core, which holds the event queue, the connection health and the last failure.
 * Sign-in, lobby and character selection go to their own parts, while sending, events and failures
 * go straight to the core. Combat presentation stands apart: it is built without the core. This
 * layer takes no lock, so a rule about threads or about when an operation is possible belongs in
 * the part that carries it out.
 */
#include "session/game_session.h"

#include "session/conversation/sign_in_conversation.h"
#include "state/combat/combat_presentation.h"

namespace orvessa {

// Members are constructed in the order of their declaration in the header, and each part receives
// only parts that exist by then: selection needs lobby and monitor, and signIn needs a receiver
// made from selection. Reordering the declarations would hand on a member that is not yet
// constructed.
GameSession::GameSession(std::shared_ptr<IPacketStreamFactory> streamFactory, Clock& clock)
    : core(std::make_shared<SessionCore>(std::move(streamFactory), clock)),
      lobby(std::make_shared<LobbyOperations>(core)),
      monitor(std::make_shared<ConnectionMonitor>(core)),
      selection(std::make_shared<CharacterSelection>(core, lobby, monitor)),
      signIn(std::make_shared<SignInConversation>(core, lobby, std::make_shared<GameReceiver>(core, selection))),
      combatPresentation(std::make_unique<CombatPresentation>()) {}

// The members still exist while this body runs, so the core is disposed before this object gives
// up its share of the parts.
GameSession::~GameSession() { Dispose(); }

SessionStage GameSession::Stage() const { return core->Stage(); }
// The arguments are moved on, the password included, so this object keeps none of them.
Task<> GameSession::Login(std::string host, int port, std::string user, Secret password) {
  return signIn->Login(std::move(host), port, std::move(user), std::move(password));
}
Task<> GameSession::SelectServer(GameServerEntry server) { return signIn->SelectServer(std::move(server)); }
std::string GameSession::VoiceHost() const { return signIn->VoiceHost(); }

Snapshot<CharacterLobby> GameSession::Lobby() const { return lobby->Lobby(); }
CharacterOperation GameSession::LobbyOperation() const { return lobby->Operation(); }
Task<> GameSession::RequestCharacterTemplates() { return lobby->RequestCharacterTemplates(); }
Task<> GameSession::CreateCharacter(std::string name, CharacterTemplate kind, int sex, int hairStyle, int hairColor,
                                    int face) {
  return lobby->CreateCharacter(std::move(name), kind, sex, hairStyle, hairColor, face);
}
Task<> GameSession::DeleteCharacter(int slot) { return lobby->DeleteCharacter(slot); }
Task<> GameSession::RestoreCharacter(int slot) { return lobby->RestoreCharacter(slot); }
Task<> GameSession::RefreshCharacters() { return lobby->RefreshCharacters(); }

Task<> GameSession::SelectCharacter(int slot) { return selection->SelectCharacter(slot); }
Snapshot<CharacterSelectionPrompt> GameSession::SelectionPrompt() const { return selection->SelectionPrompt(); }
Task<> GameSession::AnswerCharacterSelection(Snapshot<CharacterSelectionPrompt> prompt, const DialogueRow* row) {
  return selection->AnswerCharacterSelection(std::move(prompt), row);
}
void GameSession::DismissCharacterSelection(const Snapshot<CharacterSelectionPrompt>& prompt) {
  selection->DismissCharacterSelection(prompt);
}
Task<> GameSession::EnterWorld() { return selection->EnterWorld(); }
Task<bool> GameSession::ReturnToCharacters() { return selection->ReturnToCharacters(); }

Task<bool> GameSession::SendWorld(Bytes request) { return core->SendWorld(std::move(request)); }
CancelToken GameSession::MacroCancellationToken() const { return core->Lifetime(); }

// Turns an exception thrown here, or by `request` before it returns its task, into a failed task,
// so the caller has one path for errors.
Task<bool> GameSession::WithMacroRequest(const std::function<Task<bool>()>& request, CancelToken intent) {
  try {
    // Must precede the move of `intent` below. With an intent that is already cancelled, `request`
    // is not called at all.
    intent.ThrowIfCancelled();
    // Has to stay a named variable: it lives until `request` has returned its task, whereas a
    // temporary would end with this statement.
    const auto scope = SessionCore::MacroRequestIntent().Set(std::move(intent));
    return request();
  } catch (...) {
    return Task<bool>::Failed(std::current_exception());
  }
}

bool GameSession::TryEvent(SessionEvent& event) { return core->queue.TryEvent(event); }
QueueMetrics GameSession::ReadQueueMetrics() const { return core->queue.Metrics(); }
std::int64_t GameSession::ForegroundMovementSuperseded() const { return core->queue.Counts().foregroundSuperseded; }

// The grace is reset on the way into the background and on the way back, before the queue changes
// its mode.
void GameSession::SetBackground(bool value) {
  core->health.ResetConnectionGrace(core->clock.Now());
  core->queue.SetBackground(value);
}

void GameSession::SeedBackgroundStatus(int objectId, BackgroundCharacterStatus status) {
  core->queue.SeedBackgroundStatus(objectId, std::move(status));
}
BackgroundCharacterStatus GameSession::BackgroundStatus() const { return core->queue.BackgroundStatus(); }
Event<>& GameSession::BackgroundStatusChanged() { return core->queue.BackgroundStatusChanged(); }

void GameSession::SetNetworkChanges(std::shared_ptr<INetworkChangeSource> source) {
  monitor->SetNetworkChanges(std::move(source));
}
bool GameSession::ConnectionUnstable() const { return core->health.Unstable(); }
// A session that has ended gives no notice, whatever the health last recorded.
std::optional<std::string> GameSession::ConnectionNotice() const {
  return core->HasEnded() ? std::nullopt : core->health.Notice();
}
int GameSession::RoundTripMilliseconds() const { return core->health.RoundTripMilliseconds(); }
std::string GameSession::ConnectionDiagnostics() const { return core->ConnectionDiagnostics(); }

// This getter and the three below each ask the core anew, so a failure between two calls can leave
// their results mismatched.
std::exception_ptr GameSession::LastError() const { return core->LastFailure().error; }
std::string GameSession::LastFailure() const { return core->LastFailure().text; }
std::string GameSession::LastFailureDetail() const { return core->LastFailure().detail; }
bool GameSession::Recoverable() const { return core->LastFailure().recoverable; }

// A null error is ignored, so the session cannot fail without a cause.
void GameSession::Abort(std::exception_ptr error) {
  if (error) core->Fail(std::move(error));
}

// Runs a second time from the destructor after an explicit call, so the core has to accept
// repeated disposal.
void GameSession::Dispose() { core->Dispose(); }

bool GameSession::ObserveCombatPresentation(WorldState& world, const CombatStore* combat, ByteSpan packet, double now,
                                            double ageSeconds) {
  return combatPresentation->Observe(world, combat, packet, now, ageSeconds);
}

}  // namespace orvessa
