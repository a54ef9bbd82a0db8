/*
 * Takes a session from the character list into the world and back. A public call checks the state,
 * sends its request and waits for a verdict, while the receiver feeds packets to Receive, which
 * settles that verdict. `gate` guards what both sides share: the prompt, the backlog, the replies
 * and the confirmation. World packets that arrive early are held in the backlog until EnterWorld
 * hands them to the queue, so EnterWorld must follow a confirmed selection.
 */
#include "session/conversation/character_selection.h"

#include "protocol/localization.h"
#include "session/conversation/handshake_replies.h"
#include "session/conversation/session_requests.h"
#include "state/lobby/character_lobby_requests.h"
#include "state/lobby/lobby_opcodes.h"
#include "state/messages/message_opcodes.h"
#include "state/packet_checks.h"
#include "state/world/status_update_packet.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

constexpr double SelectionSeconds = 25;
constexpr double ReturnSeconds = 20;

constexpr int RestartResponse = 0x71;

}  // namespace

Task<> CharacterSelection::SelectCharacter(int slot) {
  std::unique_lock lock(gate);
  const Snapshot<CharacterLobby> current = lobby->Lobby();
  // Null for an unknown slot. `current` must outlive this pointer, which is used until the request
  // is sent.
  const CharacterSlot* character = current->FindSlot(slot);
  if (core->Stage() != SessionStage::Characters || lobby->Operation() != CharacterOperation::None || prompt ||
      !character || !character->CanEnter()) {
    throw InvalidOperationError("Character unavailable");
  }
  // Kept for ReceivePrompt, which decodes a later prompt against this id.
  selectedCharacterId = character->objectId;
  // Must precede the request, so that even an immediate answer finds the stage Entering and a
  // fresh reply to settle.
  Task<bool> verdict = BeginEntering(L::T("Вход в игровой мир…"));
  // Receive needs the gate to deliver the answer. Holding it across the wait would block the
  // verdict until the timeout.
  lock.unlock();
  co_await AwaitVerdict(CharacterLobbyRequests::Select(slot), verdict,
                        L::T("Сервер не подтвердил выбор персонажа за 25 секунд"));
}

// The caller holds `gate`. Packets and the confirmation of an earlier attempt are dropped here, so
// they cannot leak into the new one.
Task<bool> CharacterSelection::BeginEntering(std::string message) {
  backlog = {};
  confirmed = false;
  selectionReply = TaskSource<bool>();
  try {
    core->Set(SessionStage::Entering, std::move(message));
  } catch (...) {
    // Thrown again by the wait for the verdict, which ends the session.
    selectionReply.SetError(std::current_exception());
  }
  return selectionReply.Task();
}

// Ends the session on a timeout or error without throwing again, and ignores whether the verdict
// was true. The caller therefore returns normally in every case and has to look at the stage;
// EnterWorld reports the stored failure if there is one.
Task<> CharacterSelection::AwaitVerdict(Bytes request, Task<bool> verdict, std::string timeoutText) {
  try {
    co_await core->Ask(std::move(request), verdict, SelectionSeconds, std::move(timeoutText));
  } catch (...) {
    core->Fail(std::current_exception());
  }
}

Snapshot<CharacterSelectionPrompt> CharacterSelection::SelectionPrompt() const {
  std::lock_guard lock(gate);
  // The end of a session does not clear `prompt`, so it is hidden here instead.
  return core->HasEnded() ? nullptr : prompt;
}

bool CharacterSelection::IsCurrent(const Snapshot<CharacterSelectionPrompt>& candidate) const {
  // Comparing with the stored prompt refuses an answer to one that has since been replaced,
  // answered or dismissed. The caller holds `gate`.
  return candidate && candidate == prompt && core->Stage() == SessionStage::Characters;
}

// The confirm row moves the stage to Entering, where this class handles the reply. Any other row
// stays in Characters as a Refresh operation, which the lobby completes when the next character
// list arrives.
Task<> CharacterSelection::AnswerCharacterSelection(Snapshot<CharacterSelectionPrompt> answered,
                                                    const DialogueRow* row) {
  std::unique_lock lock(gate);
  if (!IsCurrent(answered) || lobby->Operation() != CharacterOperation::None) {
    throw InvalidOperationError("Current character selection prompt required");
  }
  // Built while the prompt is still set: an exception here would leave it open for another answer.
  Bytes request = answered->Request(row);
  prompt = nullptr;
  // The server answers a cancel with the character list.
  Task<bool> verdict = row == answered->Confirm() ? BeginEntering(L::T("Подтверждение входа на персонажа…"))
                                                  : lobby->Begin(CharacterOperation::Refresh, L::T("Отмена входа…"));
  lock.unlock();
  co_await AwaitVerdict(std::move(request), verdict, L::T("Сервер не завершил выбор персонажа за 25 секунд"));
}

void CharacterSelection::DismissCharacterSelection(const Snapshot<CharacterSelectionPrompt>& dismissed) {
  std::lock_guard lock(gate);
  // A prompt that offers a cancel has to be answered with a request. Only one without it can be
  // dropped locally.
  if (!IsCurrent(dismissed) || dismissed->Cancel()) {
    throw InvalidOperationError("Current informational character selection prompt required");
  }
  prompt = nullptr;
  core->PublishLobbyNotice(L::T("Выбери другого персонажа или повтори позже"));
}

Task<> CharacterSelection::EnterWorld() {
  std::unique_lock lock(gate);
  if (core->Stage() != SessionStage::Entering || !confirmed) {
    // If the session has failed since the selection, the caller gets that reason instead of the
    // general text.
    const SessionCore::Failure failure = core->LastFailure();
    throw InvalidOperationError(failure.error ? failure.text : "Confirmed character selection required");
  }
  try {
    confirmed = false;
    // The gate stays locked until Enter has changed the stage. The receiver waits in Receive
    // meanwhile, so no newer packet can reach the queue ahead of the buffered ones.
    core->queue.PublishBacklog(std::exchange(backlog, {}).events);
    const Task<> announced = core->Enter(L::T("В игровом мире"));
    lock.unlock();
    co_await announced;
    monitor->StartConnectionMonitor();
  } catch (...) {
    // The exception may come from before or after the unlock above, and unlocking a lock that is
    // not held would throw.
    if (lock) lock.unlock();
    core->Fail(std::current_exception());
  }
}

// Returns true once the character list has arrived, and false if the server refuses and the
// character stays in the world. A timeout or error ends the session and also reaches the caller.
Task<bool> CharacterSelection::ReturnToCharacters() {
  std::unique_lock lock(gate);
  if (core->Stage() != SessionStage::InWorld) throw InvalidOperationError(L::T("Персонаж не в игре"));
  if (restartReply) throw InvalidOperationError(L::T("Запрос уже отправлен"));
  // A reply that is present marks a pending return: it blocks a second request and makes Receive
  // inspect world packets.
  Task<bool> answer = restartReply.emplace().Task();
  core->SetLeaving(true);
  lock.unlock();
  try {
    co_return co_await core->Ask(SessionRequests::ReturnToCharacters(), answer, ReturnSeconds,
                                 L::T("Сервер не подтвердил выход. Подключитесь заново."));
  } catch (...) {
    core->Fail(std::current_exception());
    throw;
  }
}

bool CharacterSelection::Receive(ByteSpan packet, double receivedAt) {
  std::lock_guard lock(gate);
  switch (core->Stage()) {
    case SessionStage::InWorld: return restartReply && ReceiveWhileReturning(packet);
    case SessionStage::Entering: ReceiveWhileEntering(packet, receivedAt); return true;
    case SessionStage::Characters:
      // A new list makes an open question about an earlier choice obsolete.
      if (packet[0] == CharacterLobby::CharacterList) prompt = nullptr;
      lobby->Receive(packet);
      return true;
    default: throw DataError("Unexpected game receive state");
  }
}

void CharacterSelection::ReceiveWhileEntering(ByteSpan packet, double receivedAt) {
  if (confirmed) {
    Demand(packet[0] != LobbyOpcode::CharacterSelected, "Repeated character selection confirmation");
    return BufferSelection(packet, receivedAt);
  }
  switch (packet[0]) {
    case CharacterLobby::CharacterList:
      ReturnToLobby(packet);
      // A list instead of a confirmation means that the choice was not accepted.
      selectionReply.SetResult(false);
      break;
    case MessageOpcode::NpcPage: ReceivePrompt(packet); break;
    case Refusal::LoginRefused:
    case Refusal::PlayRefused:
    case Refusal::GameRefused:
    case LobbyOpcode::CharacterSelected:
      // The refusals share this case because Expect throws LoginRejectedError for them. Only the
      // confirmation gets past this line.
      Expect(packet, LobbyOpcode::CharacterSelected, Peer::GameServer);
      confirmed = true;
      // Published at once rather than buffered, so it is in the queue before the backlog.
      core->queue.Publish({.stage = SessionStage::Entering, .packet = Bytes(packet.begin(), packet.end())});
      selectionReply.SetResult(true);
      break;
    case WorldOpcode::StatusUpdate: {
      WireReader reader = BodyOf(packet);
      // The values are discarded. The packet itself is buffered like the others and applied after
      // entry.
      StatusUpdatePacket::Read(reader);
      [[fallthrough]];
    }
    default: BufferSelection(packet, receivedAt);
  }
}

// The server has answered the choice with a question or a notice. The stage goes back to
// Characters before the verdict is set, so that the prompt counts as current when the waiting call
// resumes.
void CharacterSelection::ReceivePrompt(ByteSpan packet) {
  prompt = CharacterSelectionPrompt::Decode(packet, selectedCharacterId, core->clock);
  backlog = {};
  core->Set(SessionStage::Characters, prompt->Confirm() ? L::T("Персонаж уже в игре. Подтверди вход или отмени.")
                                                        : L::T("Сервер сообщил об ограничении входа"));
  selectionReply.SetResult(false);
}

void CharacterSelection::BufferSelection(ByteSpan packet, double receivedAt) {
  // Checked before adding: with 3967 packets stored one more fits, and the 3969th fails. The total
  // may reach exactly 8 MiB.
  Demand(backlog.events.size() < SelectionPacketLimit && backlog.bytes + packet.size() <= SelectionByteLimit,
         "Character selection update limit");
  backlog.bytes += packet.size();
  // Already marked InWorld, since these events leave the backlog only at world entry, and stamped
  // with their real arrival time.
  backlog.events.push_back(
      {.stage = SessionStage::InWorld, .packet = Bytes(packet.begin(), packet.end()), .receivedAt = receivedAt});
}

bool CharacterSelection::ReceiveWhileReturning(ByteSpan packet) {
  const bool returned = packet[0] == CharacterLobby::CharacterList;
  if (returned) {
    ReturnToLobby(packet);
  } else if (packet[0] == RestartResponse) {
    WireReader reader = BodyOf(packet);
    const int granted = reader.D();
    reader.End();
    Demand(granted == 0 || granted == 1, "Invalid restart response");
    // Consumed, but the reply stays open until the list completes it.
    if (granted == 1) return true;  // the character list follows
  } else {
    return false;
  }
  core->SetLeaving(false);
  // Emptied before the result is set, so that after a refusal the player can ask again.
  std::exchange(restartReply, {})->SetResult(returned);
  return true;
}

void CharacterSelection::ReturnToLobby(ByteSpan characterList) {
  // Must come first: Open publishes the slots of the lobby that this call updates.
  lobby->Apply(characterList);
  selectedCharacterId = 0;
  prompt = nullptr;
  backlog = {};
  lobby->Open();
}

}  // namespace orvessa
