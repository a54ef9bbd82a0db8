/*
 * Asks the player about a clan as a modal of the UI pass, outside the window slot. The dialog is
 * drawn from the store's state alone, so this class keeps nothing about the question itself. Join
 * registers the modal, and Observe advances the store before copying its visibility into the UI
 * state. Both buttons, and closing the dialog, lead to AnswerClanInvitation, which brackets the
 * send between Begin and either Failed or Complete.
 */
#include "windows/invitations/clan_invitation.h"

#include "session/senders/social_senders.h"
#include "ui/shell/ui_pass.h"
#include "windows/shared/invitation_view.h"

namespace orvessa {

void ClanInvitation::Join(UiPass& uiPass) {
  uiPass.AddKey("clanInvitationKey", [this] { return State().Revision(); });
  // Goes to the front of the list, ahead of the modals that are registered by then.
  uiPass.modals.insert(uiPass.modals.begin(),
                       {"clan invitation", [this] { return slot.client.InWorld() && State().Visible(); },
                        [this](const Ref<Element>& layer) { Build(layer); }});
}

void ClanInvitation::Observe() {
  State().Observe(Now());
  ui.open.clanInvitation = State().Visible();
}

void ClanInvitation::Reset() { ui.open.clanInvitation = false; }

Task<> ClanInvitation::AnswerClanInvitation(Snapshot<MainClanInvitation> expected, bool accepted) {
  // Checks the snapshot that the pressed control was built with, not whatever prompt the store
  // holds by now.
  if (!Online() || !State().CanAnswer(expected)) co_return;
  // Begin comes before the await, and its ticket ties the outcome to this very attempt.
  const auto ticket = State().Begin(expected, accepted, Now());
  if (const auto failure = co_await Send(senders::AnswerClan, accepted)) {
    // The connection may have dropped during the await, so Online() is asked again; if it is gone,
    // the player reads that instead of the send's own failure.
    State().Failed(ticket, Online() ? *failure : L::T("Соединение с сервером прервано"));
  } else {
    State().Complete(ticket, Now());
  }
}

void ClanInvitation::Build(ToolkitUI::Parent layer) {
  const Snapshot<MainClanInvitation> prompt = State().Prompt();
  // Closing declines while there is a prompt; without one, only a status text is left to dismiss.
  const ToolkitUI::Press close = [this, prompt] {
    prompt ? AnswerClanInvitation(prompt, false).Detach() : State().DismissStatus();
  };
  const ToolkitWindow window =
      slot.toolkit.Window(layer, L::T("Приглашение в клан"), State().Sending() ? nullptr : close);
  window.shell->SetName("clan-invitation");
  window.shell->AddClass("invitation-dialog");
  if (prompt) {
    BuildPrompt(window, prompt);
  } else {
    slot.toolkit.Button(window.footer, L::T("Закрыть"), close, {.name = "clan-invitation-close"});
  }
  if (State().Sending() || State().AwaitingMembership()) {
    ToolkitUI::Loading(window.body);
  } else if (!State().Status().empty()) {
    ToolkitUI::Text(window.body, State().Status(), "invitation-status");
  }
}

void ClanInvitation::BuildPrompt(const ToolkitWindow& window, const Snapshot<MainClanInvitation>& prompt) {
  InvitationHeading(window.body, {.glyph = "crest",
                                  .player = prompt->inviterName,
                                  .detail = L::F("Приглашает тебя в клан «{0}».", prompt->clanName)});
  const bool enabled = !State().Sending();
  slot.toolkit.Request(window.footer, L::T("Отклонить"), [this, prompt] { return AnswerClanInvitation(prompt, false); },
                       {.name = "clan-invitation-reject", .enabled = enabled, .answer = ButtonAnswer::Decline});
  slot.toolkit.Request(window.footer, L::T("Принять"), [this, prompt] { return AnswerClanInvitation(prompt, true); },
                       {.name = "clan-invitation-accept", .enabled = enabled, .answer = ButtonAnswer::Accept});
}

}  // namespace orvessa
