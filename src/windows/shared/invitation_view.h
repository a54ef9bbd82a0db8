#pragma once

#include "windows/frame/game_window.h"

namespace orvessa {

struct InvitationView {
  std::string name;  // name of the window; its buttons are "name-accept" and "name-reject"
  std::string glyph, player, detail;
  std::string note;     // may be empty
  double deadline = 0;  // on the client's clock
  double seconds = 15;  // the whole time to answer
};

// Shows the inviter, the remaining time and the two answers, in a window of the class "invitation-dialog". The owner
// has to refuse when the time is over.
void BuildInvitation(WindowSlot& slot, const ToolkitWindow& window, const InvitationView& view,
                     std::function<Task<>(bool accepted)> answer);
// Shows only the heading, for a prompt without a time limit.
void InvitationHeading(ToolkitUI::Parent parent, const InvitationView& view);

}  // namespace orvessa
