#pragma once

#include "controls/control_context.h"
#include "state/world/door.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// The server's question whether a door shall be opened or closed. Unanswered, it lapses.
class DoorQuestion final : public MainTasks {
 public:
  explicit DoorQuestion(const ControlContext& context) : c(context) {}
  ~DoorQuestion() { StopTasks(); }

  // Once in each pass of the interface.
  void UpdateDoorConfirmation();
  // Once the store has had it: the same question again starts its time anew.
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
