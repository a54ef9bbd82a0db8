/*
 * Runs a dialog with two uses: a question from the server, which goes first, and the choice of a
 * place to return after death. Observe compares the world with what was last shown and marks the
 * interface for a rebuild, and the build methods then show the current state. Restart sets
 * `awaitingSince`, and the wait lasts until Packet sees a reaction, sending fails or Observe finds
 * it too old. An answer is locked by `answering` until it has been sent.
 */
#include "hud/world_actions/world_actions_panel.h"

#include "engine/ui/subject.h"
#include "hud/combat/combat_context.h"
#include "protocol/localization.h"
#include "session/senders/world_senders.h"
#include "state/combat/combat_opcodes.h"
#include "state/messages/message_opcodes.h"
#include "state/world/world_opcodes.h"

namespace orvessa {

void WorldActionsPanel::Observe() {
  // A new question starts its own countdown and is scrolled to the top.
  if (const Snapshot<ServerConfirmation> question = Lifecycle().Confirmation(); question != shown) {
    shown = question;
    confirmationAt = c.Now();
    scroll = {};
    c.ui.toolkitDirty = true;
  }
  if (shown && shown->milliseconds > 0 && c.Now() - confirmationAt >= shown->milliseconds / 1000.0) {
    Lifecycle().DismissConfirmation(shown);
  }
  // The options are copied and compared by value, so a change in the allowed places also causes a
  // rebuild, not just the death itself.
  const std::optional death = OwnDeath() ? std::optional(*OwnDeath()) : std::nullopt;
  if (std::exchange(shownDeath, death) != death) c.ui.toolkitDirty = true;
  if (awaitingSince && c.Now() - *awaitingSince >= RestartSeconds) {
    EndWait(L::T("Подтверждение ещё не пришло. Можно повторить запрос."));
  }
  // The tooltip may belong to a window that is hidden now.
  if (IsOpen() && !c.ui.open.worldActions) c.Toolkit().HideTooltip();
  // Set last, because the check above needs the previous value to notice that the dialog has just
  // opened.
  c.ui.open.worldActions = IsOpen();
}

void WorldActionsPanel::Packet(ByteSpan packet) {
  if (packet.empty()) return;
  // Another player's revival does not count. The id is read from Lifecycle, so that must have
  // taken in the packet before this call.
  if (packet[0] == WorldOpcode::Revive && Lifecycle().LastObjectId() == World().PlayerId()) return EndWait({});
  // The messages below end a wait and mean nothing to the dialog without one.
  if (!awaitingSince) return;
  if (packet[0] == CombatOpcode::ActionFailed) EndWait(L::T("Сервер остановил действие. Предмет мог быть недоступен."));
  if (packet[0] == MessageOpcode::SystemMessage) EndWait(messages.System(SystemMessage::Decode(packet), &World()).text);
}

// An empty reason removes the notice.
void WorldActionsPanel::EndWait(std::string why) {
  awaitingSince.reset();
  notice = std::move(why);
  c.ui.toolkitDirty = true;
}

void WorldActionsPanel::Reset() {
  // Tasks stop first, so none of them goes on to change the state reset below. A stopped Answer no
  // longer clears `answering` itself, which is why that is done here.
  StopTasks();
  EndWait({});
  shown = nullptr;
  answering = fallsBack = false;
  c.ui.open.worldActions = false;
}

std::vector<WorldActionsPanel::RestartPoint> WorldActionsPanel::AllowedPoints() const {
  constexpr std::array Titles{L::N("В ближайший город"), L::N("В клан-холл"), L::N("В замок"), L::N("К осадному флагу"),
                              L::N("На этом месте")};
  std::vector<RestartPoint> points;
  // The index of a title is also the type that Restart sends, so the order of the titles must not
  // change. Without death options the result is empty.
  for (int type = 0; OwnDeath() && type < std::ssize(Titles); ++type) {
    if (OwnDeath()->Allows(type)) points.push_back({type, L::T(Titles[type])});
  }
  return points;
}

void WorldActionsPanel::BuildToolkit(ToolkitUI::Parent modal) {
  fallsBack = true;  // until the build has succeeded
  RequireCombatSheet(c);
  const Snapshot<ServerConfirmation> question = Lifecycle().Confirmation();
  const ToolkitWindow window = c.Toolkit().Window(modal, question ? L::T("Подтверждение") : L::T("Персонаж погиб"), {});
  window.shell->AddClass("small-dialog world-actions");
  // A dead player may still look around.
  if (Dead()) ToolkitUI::Ignored(window.shell->Parent())->Find(".modal-backdrop")->Show(false);
  question ? BuildQuestion(window, question) : BuildRestartPoints(window);
  if (!notice.empty()) ToolkitUI::Text(window.body, notice, "dim world-actions-text");
  fallsBack = false;
}

void WorldActionsPanel::BuildQuestion(const ToolkitWindow& window, const Snapshot<ServerConfirmation>& question) {
  SetSubject(window.shell, Concat(question->revision));
  ToolkitUI::Text(window.body, TextOf(*question), "world-actions-text");
  // The handler keeps the question that was on display. If a newer one has replaced it, Answer
  // sees the difference and sends nothing.
  c.Toolkit().Request(window.footer, L::T("Принять"), [this, question] { return Answer(question, true); },
                      {.name = "world-question-accept", .kind = ButtonKind::Accept, .enabled = !answering});
  c.Toolkit().Request(window.footer, L::T("Отклонить"), [this, question] { return Answer(question, false); },
                      {.name = "world-question-decline", .kind = ButtonKind::Decline, .enabled = !answering});
}

void WorldActionsPanel::BuildRestartPoints(const ToolkitWindow& window) {
  if (!OwnDeath()) ToolkitUI::Loading(window.body);
  // The first allowed place gets the primary style, whichever type it is.
  for (bool first = true; const RestartPoint& point : AllowedPoints()) {
    c.Toolkit().Request(window.body, point.title, [this, type = point.type] { return Restart(type); },
                        {.name = Concat("world-restart-", point.type),
                         .kind = std::exchange(first, false) ? ButtonKind::Primary : ButtonKind::Weighty,
                         .classes = "world-restart",
                         .enabled = !awaitingSince});
  }
}

Task<bool> WorldActionsPanel::Send(AsyncAction request) {
  try {
    // The request is called inside the `try`, so an error thrown before anything is sent also
    // becomes a notice and `false`.
    co_await request();
    co_return true;
  } catch (const Error& error) {
    EndWait(error.Message());
  }
  co_return false;
}

Task<> WorldActionsPanel::Restart(int type) {
  const DeathOptions* death = OwnDeath();
  // Checked again at the press, because the options may have changed since the buttons were built.
  if (awaitingSince || !c.Entered() || !death || !death->Allows(type)) co_return;
  // Set before sending, so a second press is refused. Successful sending does not end the wait;
  // that takes a reaction from the server or the timeout.
  awaitingSince = c.Now();
  notice = L::T("Ожидаем воскрешение и место появления от сервера…");
  co_await Send([&] { return senders::RestartAt(*c.Session(), *death, type); });
}

// Only the question that the player has read is answered, and only once.
Task<> WorldActionsPanel::Answer(Snapshot<ServerConfirmation> question, bool accept) {
  // The lock is taken last, so a call refused for another reason does not leave it set.
  if (!c.Entered() || question != Lifecycle().Confirmation() || std::exchange(answering, true)) co_return;
  const bool sent = co_await Send([&] { return senders::AnswerConfirmation(*c.Session(), *question, accept); });
  answering = false;
  // After a failed send the question stays open and can be answered again.
  if (sent) Lifecycle().DismissConfirmation(question);
}

}  // namespace orvessa
