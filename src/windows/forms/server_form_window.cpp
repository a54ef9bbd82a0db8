/*
 * Keeps the server's current form together with what the player has typed, and turns his actions
 * into commands. Packets go from Apply to Accept, which replaces the form. Actions go through
 * TavrinAct, SendTavrin or a delayed slider to SendCommand, which fills in the inputs and, unless
 * the window closes, starts a six-second wait. Observe ends that wait with a notice if no form was
 * accepted in time.
 */
#include "windows/forms/server_form_window.h"

#include <cmath>

#include "protocol/localization.h"
#include "session/senders/message_senders.h"

namespace orvessa {

bool ServerFormWindow::Apply(const WorldPacket& packet) {
  auto message = TavrinUiProtocol::TryRead(packet.bytes);
  if (!message) return false;
  if (TavrinForm* next = std::get_if<TavrinForm>(&*message)) {
    Accept(std::move(*next));
  } else if (form && form->id == std::get<TavrinUiProtocol::Closed>(*message).formId) {
    slot.Close(GameWindowKind::ServerForm);
  }
  // A close that names another form is taken as well, so no later feature sees it.
  return true;
}

void ServerFormWindow::Accept(TavrinForm next) {
  const bool update = form && form->id == next.id;
  if (update && next.revision < form->revision) return;
  // Without `opens`, a form may only refresh the one that is already open. An equal revision
  // passes the check above.
  if (!next.opens && !(update && slot.IsOpen(GameWindowKind::ServerForm))) return;
  if (!update) {
    // Must run before the inputs are cleared, because the waiting sliders of the old form expand
    // their commands with them.
    Leaving();
    inputs.clear();
  }
  // Keeps what the player has typed when the form is updated.
  for (const TavrinNode& node : next.nodes) {
    if (node.kind == TavrinNodeKind::Input) inputs.try_emplace(node.variable, node.text);
  }
  resetScroll |= !update || next.resetScroll;
  form = std::make_shared<TavrinForm>(std::move(next));
  receivedAt = Now();
  deadline.reset();
  notice.clear();
  if (form->opens) slot.Show(GameWindowKind::ServerForm);
}

void ServerFormWindow::Observe() {
  if (deadline && Now() > *deadline) {
    deadline.reset();
    notice = L::T("Сервер не ответил. Попробуйте ещё раз.");
  }
  if (!IsShown()) return;
  if (form->owner != 0 && !Stores().world.Find(form->owner)) return slot.Close();
  SendSliders(Now());
}

void ServerFormWindow::Open() {
  if (!form) slot.Close();
}

void ServerFormWindow::Leaving() {
  SendSliders(INFINITY);
  confirm.reset();
}

void ServerFormWindow::Reset() {
  form.reset();
  inputs.clear();
  deadline.reset();
  notice.clear();
}

std::string ServerFormWindow::Notice() const {
  return notice.empty() && form && form->statusKind != TavrinStatus::None ? form->statusText : notice;
}

void ServerFormWindow::TavrinAct(const TavrinAction& action) {
  if (action.confirm.empty() || confirm == action) return SendTavrin(action.command, {}, action.close);
  SendSliders(INFINITY);  // a later one would take back the question
  confirm = action;
  // Key holds only whether a question is shown, so this causes the rebuild when one question
  // replaces another.
  ++revision;
}

// Sends the value only when the handle has come to rest or the player goes on, and only if it has changed.
void ServerFormWindow::MoveSlider(const NodeRef& node, std::int32_t number) {
  sliderSends.erase(node->key);
  // Each move restarts the delay: moves at 10.0 and 10.2 give one send, due at 10.65. A return to
  // the node's own number sends nothing.
  if (number != node->number) sliderSends[node->key] = {node, number, Now() + TavrinSliderDelaySeconds};
}

void ServerFormWindow::SendSliders(double due) {
  for (auto next = sliderSends.begin(); next != sliderSends.end();) {
    const auto slider = next++;
    if (slider->second.due > due) continue;
    // Extracting invalidates only this iterator; `next` already points past it.
    const SliderSend send = sliderSends.extract(slider).mapped();
    send.node->number = send.number;
    SendCommand(send.node->command, Concat(send.number));
  }
}

void ServerFormWindow::SendTavrin(std::string_view command, std::string_view value, bool close) {
  SendSliders(INFINITY);
  SendCommand(command, value, close);
}

void ServerFormWindow::SendCommand(std::string_view command, std::string_view value, bool close) {
  auto text = TavrinUiProtocol::Expand(command, value, inputs);
  if (!text || !Online() || !IsShown()) return;
  confirm.reset();
  notice.clear();
  if (close) {
    slot.Close();
  } else {
    deadline = Now() + TavrinReplySeconds;
    slot.toolkit.invalidate();
  }
  RunTavrin(std::move(*text)).Detach();
}

// Takes the command by value, since the coroutine runs detached and may outlive the caller's
// string.
Task<> ServerFormWindow::RunTavrin(std::string command) {
  if (auto failure = co_await FailureOf(senders::TavrinCommand, command)) {
    deadline.reset();
    notice = std::move(*failure);
  }
}

}  // namespace orvessa
