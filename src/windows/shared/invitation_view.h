#pragma once

#include "windows/frame/game_window.h"

namespace orvessa {

struct InvitationView {
  std::string name;  // of the window; its buttons are "name-accept" and "name-reject"
  std::string glyph, player, detail;
  std::string note;     // may be empty
  double deadline = 0;  // on the client's clock
  double seconds = 15;  // the whole time to answer
};

// Whether a question may take the place of this window: over it the player expects to be spoken to, and loses nothing.
bool MayInterrupt(GameWindowKind open);

// The inviter, the time that is left and the two answers, in a window of the class "invitation-dialog". Who refuses
// when the time is over is the owner.
void BuildInvitation(WindowSlot& slot, const ToolkitWindow& window, const InvitationView& view,
                     std::function<Task<>(bool accepted)> answer);
// The heading alone, for a prompt without a time.
void InvitationHeading(ToolkitUI::Parent parent, const InvitationView& view);

}  // namespace orvessa
