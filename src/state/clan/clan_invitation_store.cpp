/*
 * Carries one clan invitation from prompt to answer to confirmed membership. Begin hands out a
 * ticket, and the sender passes it back to Complete or Failed, which ignore it if the generation
 * or the prompt has moved on. Every final change goes through EndWith, which raises the generation
 * and so voids earlier tickets.
 */
#include "state/clan/clan_invitation_store.h"

#include "protocol/localization.h"
#include "state/packet_checks.h"

namespace orvessa {

void ClanInvitationStore::Offer(Snapshot<ClanInvitation> invitation) {
  if (!invitation) throw NullArgumentError("invitation");
  Reset();
  prompt = std::move(invitation);
}

ClanInvitationStore::Answer ClanInvitationStore::Begin(const Snapshot<ClanInvitation>& expected, bool accepted,
                                                       double now) {
  if (!CanAnswer(expected))
    throw InvalidOperationError(L::T("Приглашение уже изменилось. Проверь текущее приглашение."));
  RequireArgument(std::isfinite(now), "now");
  started = now;
  sending = true;
  status = L::T("Отправляем ответ…");
  ++revision;
  return {++generation, prompt, accepted};
}

bool ClanInvitationStore::Complete(const Answer& answer, double now) {
  if (!Owns(answer)) return false;
  RequireArgument(std::isfinite(now), "now");
  // EndWith clears awaitingMembership, so the flag has to be set after this call.
  EndWith(answer.accepted ? L::T("Ответ отправлен. Ожидаем подтверждение вступления от сервера…") : "");
  // Restarts the clock, giving the server's confirmation its own full wait.
  started = now;
  awaitingMembership = answer.accepted;
  return true;
}

bool ClanInvitationStore::Failed(const Answer& answer, std::string_view message) {
  if (!Owns(answer)) return false;
  sending = false;
  status = IsBlank(message) ? L::T("Не удалось отправить ответ") : std::string(Cut16(message, LongestStatus));
  ++revision;
  return true;
}

void ClanInvitationStore::Observe(double now) {
  // With started at 10, the wait still holds at 15 and ends just after it.
  if (!(sending || awaitingMembership) || now - started <= ConfirmationSeconds) return;
  EndWith(sending ? L::T("Отправка ответа не завершилась. Не повторяй ответ: сервер ещё может его обработать.")
                  : L::T("Сервер пока не подтвердил вступление. Членство в клане не изменено."));
}

void ClanInvitationStore::Joined() {
  if (Visible()) Reset();
}

void ClanInvitationStore::DismissStatus() {
  // While a prompt is up the status stays; without one, this also ends a wait for membership.
  if (!prompt) Reset();
}

void ClanInvitationStore::EndWith(std::string lastStatus) {
  prompt.reset();
  sending = awaitingMembership = false;
  status = std::move(lastStatus);
  ++generation;
  ++revision;
}

}  // namespace orvessa
