/*
 * Asks the player whether he joins a clan and whether his clan joins an alliance, and sends his
 * answers. Join registers one modal, which Build fills from the two stores: a clan invitation or
 * its status comes first, an alliance invitation only when there is neither. Observe refuses an
 * alliance invitation whose time has run out. An answer carries the snapshot for which its button
 * was built, and is checked against the store before it is sent.
 */
#include "community/clan/clan_invitations.h"

#include "community/clan/clan_senders.h"
#include "engine/ui/subject.h"
#include "runtime/log.h"
#include "session/senders/social_senders.h"
#include "ui/presses/presses.h"
#include "ui/shell/ui_pass.h"
#include "windows/shared/invitation_view.h"

namespace orvessa {

void ClanInvitations::Join(UiPass& uiPass) {
  uiPass.AddKey("clanInvitationKey", [this] {
    return Invitations().Revision() + relations.store.InvitationRevision();  // the sum is unique, as both only grow
  });
  uiPass.modals.insert(uiPass.modals.begin(), {"clan invitation", [this] { return slot.client.InWorld() && Visible(); },
                                               [this](const Ref<Element>& layer) { Build(layer); }});
}

void ClanInvitations::Observe() {
  Invitations().Observe(Now());
  // The answer holds its own copy of the snapshot and clears the store before its first wait, so
  // the next round does not refuse the same invitation again.
  if (AllyPrompt() && Now() >= relations.InvitationDeadline()) AnswerAllyInvitation(AllyPrompt(), false).Detach();
  // As bools, this holds only when the window has just appeared (true > false), so the flag must
  // be updated afterwards.
  if (Visible() > ui.open.clanInvitation) slot.toolkit.HideTooltip();  // it would lie over the question
  ui.open.clanInvitation = Visible();
}

void ClanInvitations::Reset() { ui.open.clanInvitation = false; }

Task<> ClanInvitations::AnswerClanInvitation(Snapshot<ClanInvitation> expected, bool accepted) {
  if (!Online() || !Invitations().CanAnswer(expected)) co_return;
  const auto ticket = Invitations().Begin(expected, accepted, Now());
  if (const auto failure = co_await FailureOf(senders::AnswerClan, accepted)) {
    // The connection may have ended during the wait; the player then reads that instead of the
    // request's own error.
    Invitations().Failed(ticket, Online() ? *failure : L::T("Соединение с сервером прервано"));
  } else {
    Invitations().Complete(ticket, Now());
  }
}

Task<> ClanInvitations::AnswerAllyInvitation(Snapshot<AllyInvitation> expected, bool accepted) {
  if (!expected || expected != AllyPrompt()) co_return;
  // An acceptance at or after the deadline is sent as a refusal. With a deadline of 100, a press
  // at 99.9 accepts and one at 100 refuses, matching the >= in Observe.
  accepted &= Now() < relations.InvitationDeadline();
  // Cleared before the request and even when offline, so a failed answer is logged but cannot be
  // repeated from the window.
  relations.store.ClearInvitation();
  if (!Online()) co_return;
  if (const auto failure = co_await FailureOf([this, accepted] { return SendAllyAnswer(accepted); }))
    LogWarning("[AllyInvitation] Response failed: ", *failure);
}

Task<> ClanInvitations::SendAllyAnswer(bool accepted) {
  co_await AsyncAction([this, accepted] { return senders::AnswerAlly(Session(), accepted); })();
  if (!accepted || !Online()) co_return;
  // Joining changes the alliance, so the stored one is forgotten and the clan is requested again.
  // The alliance itself is requested only while it is shown.
  relations.store.ForgetAlliance();
  co_await AsyncAction([this] { return senders::RequestClan(Session()); })();
  if (relations.shown.alliance) co_await relations.RequestAlliance();
}

void ClanInvitations::Build(ToolkitUI::Parent layer) {
  // The modal is built only while Visible() holds, so without a clan invitation there is an
  // alliance prompt to dereference.
  if (!Invitations().Visible()) return BuildAllyPrompt(layer, AllyPrompt());
  const Snapshot<ClanInvitation> prompt = Invitations().Prompt();
  // Closing declines a question, but only dismisses the text when just a status is left.
  const ToolkitUI::Press close = [this, prompt] {
    prompt ? AnswerClanInvitation(prompt, false).Detach() : Invitations().DismissStatus();
  };
  const ToolkitWindow window =
      slot.toolkit.Window(layer, L::T("Приглашение в клан"), Invitations().Sending() ? nullptr : close);
  window.shell->SetName("clan-invitation");
  window.shell->AddClass("invitation-dialog");
  if (prompt) {
    BuildClanPrompt(window, prompt);
  } else {
    slot.toolkit.Button(window.footer, L::T("Закрыть"), close, {.name = "clan-invitation-close"});
  }
  if (Invitations().Sending() || Invitations().AwaitingMembership()) {
    ToolkitUI::Loading(window.body);
  } else if (!Invitations().Status().empty()) {
    ToolkitUI::Text(window.body, Invitations().Status(), "invitation-status");
  }
}

void ClanInvitations::BuildClanPrompt(const ToolkitWindow& window, const Snapshot<ClanInvitation>& prompt) {
  InvitationHeading(window.body, {.glyph = "crest",
                                  .player = prompt->inviterName,
                                  .detail = L::F("Приглашает тебя в клан «{0}».", prompt->clanName)});
  SetSubject(window.shell, Concat(prompt->inviterName, ' ', prompt->clanName));
  const bool enabled = !Invitations().Sending();
  if (enabled) SetWeight(window.cross, Weight::Weighty);  // closing the window declines the invitation
  slot.toolkit.Request(window.footer, L::T("Принять"), [this, prompt] { return AnswerClanInvitation(prompt, true); },
                       {.name = "clan-invitation-accept", .kind = ButtonKind::Accept, .enabled = enabled});
  slot.toolkit.Request(window.footer, L::T("Отклонить"), [this, prompt] { return AnswerClanInvitation(prompt, false); },
                       {.name = "clan-invitation-reject", .kind = ButtonKind::Decline, .enabled = enabled});
}

void ClanInvitations::BuildAllyPrompt(ToolkitUI::Parent layer, const Snapshot<AllyInvitation>& prompt) {
  // `prompt` refers to the store's snapshot, which an answer clears. The lambdas capture a copy
  // and so keep the invitation they were built for.
  const ToolkitWindow window = slot.toolkit.Window(layer, L::T("Приглашение в альянс"),
                                                   [this, prompt] { AnswerAllyInvitation(prompt, false).Detach(); });
  BuildInvitation(slot, window,
                  {.name = "ally-invitation",
                   .glyph = "crest",
                   .player = prompt->requestorName,
                   .detail = prompt->allyName.empty() ? L::T("Приглашает твой клан в альянс")
                                                      : L::F("Приглашает твой клан в альянс «{0}»", prompt->allyName),
                   .deadline = relations.InvitationDeadline(),
                   .seconds = ClanRelations::InvitationSeconds},
                  [this, prompt](bool accepted) { return AnswerAllyInvitation(prompt, accepted); });
}

}  // namespace orvessa
