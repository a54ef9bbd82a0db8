#pragma once

#include "controls/control_context.h"
#include "state/world/door.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// Shows the server's question whether a door is to be opened or closed. Without an answer the question expires.
class DoorQuestion final : public MainTasks {
 public:
  explicit DoorQuestion(const ControlContext& context) : c(context) {}
  ~DoorQuestion() { StopTasks(); }

  // Call once in each pass of the interface.
  void UpdateDoorConfirmation();
  // Call after the store has applied the packet: if the question is repeated, its time starts again.
  void ObservePacket(ByteSpan packet);
  Task<> AnswerDoorConfirmation(bool accept);

 private:
  void Build();
  void Hide();

  const ControlContext c;
  Ref<Element> panel;
  std::optional<double> expires;
};

}  // namespace orvessa
