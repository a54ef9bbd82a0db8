/*
 * Shows the door question held in the world store as a panel with two answers, and sends the
 * player's choice. The store owns the question, while this code keeps just the panel and its
 * deadline, and each update brings them into line with the store. An answer takes the question out
 * of the store before it is sent.
 */
#include "objects/doors/door_question.h"

#include "protocol/localization.h"
#include "runtime/log.h"
#include "session/senders/world_senders.h"
#include "state/messages/message_ids.h"
#include "ui/presses/presses.h"
#include "ui/shell/combat_world_bar.h"
#include "ui/toolkit/back_key.h"

namespace orvessa {
namespace {

constexpr double DefaultSeconds = 30;

}  // namespace

void DoorQuestion::UpdateDoorConfirmation() {
  std::optional<DoorConfirmation>& question = c.client.stores.world.doorConfirmation;
  if (expires && c.Now() >= *expires) question.reset();
  if (!question || !c.Entered()) return Hide();
  // A time of 15000 gives 15 s; one below 1 ms gives the default of 30 s.
  if (!expires)
    expires = c.Now() + (question->timeMilliseconds >= 1 ? question->timeMilliseconds / 1000.0 : DefaultSeconds);
  if (!panel) Build();
}

void DoorQuestion::ObservePacket(ByteSpan packet) {
  // Hiding clears the deadline, so the next update builds a new panel with the repeated question's
  // own text and time.
  if (expires && DoorConfirmation::TryRead(packet)) Hide();
}

void DoorQuestion::Build() {
  panel = CombatWorldElement(c.engine, c.document, "door-confirmation");
  const bool opens = c.client.stores.world.doorConfirmation->messageId == MessageId::OpenDoorQuestion;
  ToolkitUI::Text(panel, opens ? L::T("Открыть дверь?") : L::T("Закрыть дверь?"));
  const Ref<Element> answers = ToolkitUI::Box(panel, "door-answers");
  ToolkitUI::HudButton(answers, L::T("Да"), [this] { AnswerDoorConfirmation(true).Detach(); },
                       {.name = "door-accept", .kind = ButtonKind::Accept});
  const auto decline = [this] { AnswerDoorConfirmation(false).Detach(); };
  const Ref<ui::Button> no =
      ToolkitUI::HudButton(answers, L::T("Нет"), decline, {.name = "door-decline", .kind = ButtonKind::Decline});
  CloseOnBack(c.document.toolkit, panel, [no, decline] {
    if (CountsPresses(no)) decline();
  });
}

void DoorQuestion::Hide() {
  expires.reset();
  if (panel) panel->Remove();
}

Task<> DoorQuestion::AnswerDoorConfirmation(bool accept) {
  std::optional<DoorConfirmation>& pending = c.client.stores.world.doorConfirmation;
  if (!pending || !c.client.session) co_return;
  // Taken out before the first wait, so a second press finds no question and returns.
  const DoorConfirmation question = *std::exchange(pending, std::nullopt);
  Hide();
  try {
    // An answer that was not sent is logged like any other failure; the question does not come
    // back.
    if (!co_await senders::AnswerDoor(*c.client.session, question, accept)) throw IoError("It was not sent");
  } catch (const std::exception& error) {
    LogWarning("Door answer failed: ", error.what());
  }
}

}  // namespace orvessa
