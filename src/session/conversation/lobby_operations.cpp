/*
 * Carries out one lobby operation at a time. Begin marks it as pending and creates the reply,
 * LobbyRequest sends the request and waits, and the receiver calls Receive, which updates the
 * lobby and completes the reply. `gate` guards the pending operation, its refusal text and the
 * reply. The lobby itself is replaced as a whole, so a caller that holds a snapshot keeps a
 * consistent view.
 */
#include "session/conversation/lobby_operations.h"

#include <algorithm>

#include "protocol/localization.h"
#include "session/conversation/handshake_replies.h"
#include "state/lobby/character_lobby_requests.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr double AnswerSeconds = 25;
constexpr const char* ChooseCharacter = L::N("Выбери персонажа");
// The only reason for refusing a deletion that is not followed by a new list.
constexpr int DeletionFailed = 1;

}  // namespace

LobbyOperations::LobbyOperations(std::shared_ptr<SessionCore> session) : core(std::move(session)) {
  // Apply starts from a copy of the current lobby, so there has to be one before the first list
  // arrives.
  lobby.Set(CharacterLobby(core->clock));
}

CharacterOperation LobbyOperations::Operation() const {
  std::lock_guard lock(gate);
  // An operation that was pending when the session ended will get no answer, so it is no longer
  // reported.
  return core->HasEnded() ? CharacterOperation::None : operation;
}

Task<> LobbyOperations::RequestCharacterTemplates() {
  return LobbyRequest(CharacterOperation::Templates, CharacterLobbyRequests::Templates(),
                      L::T("Доступные расы и классы…"));
}

Task<> LobbyOperations::CreateCharacter(std::string name, CharacterTemplate kind, int sex, int hairStyle, int hairColor,
                                        int face) {
  const Snapshot<CharacterLobby> current = Lobby();
  // The choice is checked by class and race against the templates received so far. Before
  // RequestCharacterTemplates has brought any, creation is refused.
  const bool offered = std::ranges::any_of(*current->Templates(), [&kind](const CharacterTemplate& entry) {
    return entry.classId == kind.classId && entry.race == kind.race;
  });
  if (!offered || !current->HasRoom()) throw InvalidOperationError(L::T("Создание недоступно"));
  // Built before the operation begins, so an exception here leaves nothing pending.
  Bytes request = CharacterLobbyRequests::Create(name, kind, sex, hairStyle, hairColor, face);
  co_await LobbyRequest(CharacterOperation::Create, std::move(request), L::T("Создание персонажа…"));
}

Task<> LobbyOperations::DeleteCharacter(int slot) {
  const Snapshot<CharacterLobby> current = Lobby();
  const CharacterSlot* character = current->FindSlot(slot);
  // The same condition as for entering the world: a character that cannot enter cannot be deleted
  // either.
  if (!character || !character->CanEnter()) throw InvalidOperationError(L::T("Персонаж недоступен для удаления"));
  co_await LobbyRequest(CharacterOperation::Delete, CharacterLobbyRequests::Delete(slot),
                        L::T("Ожидаем ответ на удаление…"));
}

Task<> LobbyOperations::RestoreCharacter(int slot) {
  const Snapshot<CharacterLobby> current = Lobby();
  const CharacterSlot* character = current->FindSlot(slot);
  // A positive value means that a deletion is scheduled; otherwise there is nothing to cancel.
  if (!character || character->deleteSeconds <= 0) {
    throw InvalidOperationError(L::T("Удаление этого персонажа не запланировано"));
  }
  co_await LobbyRequest(CharacterOperation::Restore, CharacterLobbyRequests::Restore(slot), L::T("Отмена удаления…"));
}

Task<> LobbyOperations::RefreshCharacters() {
  return LobbyRequest(CharacterOperation::Refresh, CharacterLobbyRequests::Refresh(),
                      L::T("Обновление списка персонажей…"));
}

Task<> LobbyOperations::LobbyRequest(CharacterOperation requested, Bytes request, std::string message) {
  // Stays outside the try block: a call that comes while another operation is pending gets its
  // exception and leaves the session alone. From here on, a failure or timeout ends the session
  // and is not thrown to the caller.
  Task<bool> answer = Begin(requested, std::move(message));
  try {
    co_await core->Ask(std::move(request), answer, AnswerSeconds,
                       L::T("Сервер не завершил действие с персонажем за 25 секунд"));
  } catch (...) {
    core->Fail(std::current_exception());
  }
}

// The test and the marking happen under one lock, so two callers cannot both start. The request
// must be sent only after this returns, because Receive rejects most answers that have no matching
// operation.
Task<bool> LobbyOperations::Begin(CharacterOperation requested, std::string message) {
  std::lock_guard lock(gate);
  if (core->Stage() != SessionStage::Characters || operation != CharacterOperation::None) {
    throw InvalidOperationError(L::T("Дождись завершения предыдущего действия"));
  }
  operation = requested;
  // Otherwise the text of an earlier refused deletion could appear when this operation completes.
  refusal.reset();
  reply = TaskSource<bool>();
  try {
    core->PublishLobbyNotice(std::move(message));
  } catch (...) {
    reply.SetError(std::current_exception());  // thrown again by the wait for the reply, which ends the session
  }
  return reply.Task();
}

void LobbyOperations::Apply(ByteSpan packet) {
  // Works on a copy, so a packet that is rejected leaves the published lobby as it was.
  CharacterLobby next = *Lobby();
  if (!next.Apply(packet)) throw DataError("Unexpected character lobby packet 0x" + OpcodeText(packet[0]));
  lobby.Set(std::move(next));
}

void LobbyOperations::Open() {
  // The stage changes before the characters are published. The caller must have applied the new
  // list already.
  core->Set(SessionStage::Characters, L::T(ChooseCharacter));
  PublishCharacters();
}

void LobbyOperations::PublishCharacters() {
  core->queue.Publish({.stage = SessionStage::Characters, .characters = Lobby()->Slots()});
}

void LobbyOperations::Receive(ByteSpan packet) {
  Apply(packet);
  // Read after Apply, from the lobby that this packet has just updated.
  const int reason = Lobby()->Error();
  std::lock_guard lock(gate);
  switch (packet[0]) {
    case CharacterLobby::CharacterList:
      PublishCharacters();
      // A list completes whichever operation is pending. After a refused deletion it shows the
      // stored reason instead of the usual prompt.
      CompleteLobby(std::exchange(refusal, {}).value_or(L::T(ChooseCharacter)));
      break;
    case CharacterLobby::TemplateList:
      RequirePending(CharacterOperation::Templates, "Unrequested character templates");
      CompleteLobby(L::T("Выбери расу и класс"));
      break;
    case CharacterLobby::CreationAccepted:
      // Acceptance does not finish the creation. The operation stays pending until the list
      // requested here arrives with the new character.
      RequirePending(CharacterOperation::Create, "Unrequested character creation acknowledgement");
      // A failed write closes the connection, which the receiver reports.
      core->GameConnection()->Send(CharacterLobbyRequests::Refresh(), core->Lifetime()).Ignore();
      break;
    case CharacterLobby::CreationRefused:
      RequirePending(CharacterOperation::Create, "Unrequested character creation failure");
      CompleteLobby(CharacterLobby::Failure(packet[0], reason));
      break;
    case CharacterLobby::DeletionAccepted:
      // Nothing is completed yet: the operation ends with the character list.
      RequirePending(CharacterOperation::Delete, "Unrequested character deletion acknowledgement");
      break;
    case CharacterLobby::DeletionRefused:
      RequirePending(CharacterOperation::Delete, "Unrequested character deletion failure");
      // Stored because the list that usually follows would replace the notice. With reason 1 no
      // list comes, so the operation is completed below; with reason 2, for example, it waits for
      // the list.
      refusal = CharacterLobby::Failure(packet[0], reason);
      core->PublishLobbyNotice(*refusal);
      if (reason == DeletionFailed) CompleteLobby(*refusal);
      break;
  }
}

void LobbyOperations::RequirePending(CharacterOperation required, const char* violation) const {
  // An answer that nobody asked for is a protocol error, and it must not complete some other
  // operation.
  Demand(operation == required, violation);
}

void LobbyOperations::CompleteLobby(std::string message) {
  // Cleared before the reply is set, so that the resumed caller can begin the next operation. The
  // caller of this method holds `gate`.
  operation = CharacterOperation::None;
  core->PublishLobbyNotice(std::move(message));
  reply.SetResult(true);
}

}  // namespace orvessa
