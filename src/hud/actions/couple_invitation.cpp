/*
 * Holds one invitation at a time, offers it in a window and sends the player's answer. A valid
 * packet fills the state, and an answer, the deadline or a reset clears it. Both steps advance
 * `revision`. A window keeps the revision it was built for, so buttons of an outdated window do
 * nothing.
 */
#include "hud/actions/couple_invitation.h"

#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "runtime/action.h"
#include "session/senders/action_senders.h"
#include "state/opcodes.h"
#include "state/world/world_opcodes.h"
#include "ui/presses/presses.h"

namespace orvessa {
namespace {

constexpr int Bow = 16, HighFive = 17, Dance = 18, ExtendedOpcodeSize = 3;

// Every value besides the first two counts as the dance, so this relies on the range check in
// ApplyCoupleActionPacket.
std::string GestureName(int action) {
  return action == Bow ? L::T("Парный поклон") : action == HighFive ? L::T("Дай пять") : L::T("Парный танец");
}

}  // namespace

bool CoupleInvitation::ApplyCoupleActionPacket(ByteSpan packet) {
  if (PacketKey(packet) != WorldOpcode::CoupleInvitation) return false;
  WireReader reader(packet);
  reader.Skip(ExtendedOpcodeSize);
  // Declarators are evaluated in order, so the gesture is read before the inviter.
  const int gesture = reader.D(), inviter = reader.D();
  reader.End();
  // Checked before any field changes, so a malformed packet leaves an open invitation as it was.
  // An inviter of 0 would mean that there is none.
  if (gesture < Bow || gesture > Dance || inviter < 1) throw DataError("Couple action invitation");
  actor = inviter;
  action = gesture;
  ++revision;
  deadline = c.Now() + Seconds;
  c.ui.toolkitDirty = true;
  return true;
}

void CoupleInvitation::Observe() {
  if (actor > 0 && (c.Now() >= deadline || !c.Entered())) Drop();
}

void CoupleInvitation::Reset() {
  StopTasks();
  sending = false;
  Drop();
}

void CoupleInvitation::Drop() {
  if (std::exchange(actor, 0) > 0) c.ui.toolkitDirty = true;
  ++revision;
}

void CoupleInvitation::BuildCoupleActionInvitation(ToolkitUI::Parent modal) {
  ToolkitUI& toolkit = c.Toolkit();
  const int shown = revision;
  const ToolkitWindow window =
      toolkit.Window(modal, L::T("Парное действие"), [this, shown] { Decline(shown).Detach(); });
  window.shell->SetName("couple-invitation");
  window.shell->AddClass("couple-invitation");
  SetSubject(window.shell, Concat(shown));
  SetWeight(window.cross, Weight::Weighty);  // closing the window refuses as well
  const WorldEntity* inviter = c.Stores().world.Find(actor);
  ToolkitUI::Text(window.body,
                  L::F("{0} предлагает: {1}", inviter ? inviter->name : L::T("Игрок"), GestureName(action)));
  toolkit.Request(window.footer, L::T("Отказаться"), [this, shown] { return Answer(shown, false); },
                  {.name = "couple-decline", .kind = ButtonKind::Decline, .enabled = !sending});
  toolkit.Request(window.footer, L::T("Принять"), [this, shown] { return Answer(shown, true); },
                  {.name = "couple-accept", .kind = ButtonKind::Accept, .enabled = !sending});
}

// If sending fails, the invitation stays open.
Task<> CoupleInvitation::Answer(int shownRevision, bool accepted) {
  if (sending || !CoupleActionPending() || revision != shownRevision) co_return;
  sending = true;
  // Also runs when sending throws, so the rebuilt window has its buttons enabled again.
  const AtExit done([this] {
    sending = false;
    c.ui.toolkitDirty = true;
  });
  const AsyncAction send = [this, accepted] {
    return senders::AnswerCoupleAction(*c.Session(), action, actor, accepted);
  };
  co_await send();
  // Another invitation may arrive during the wait. If revision 5 was answered and is now 6, the
  // new one stays open.
  if (revision == shownRevision) Drop();
}

// Closing the window detaches this task, so no caller could receive the error. It is shown as a
// tooltip instead.
Task<> CoupleInvitation::Decline(int shownRevision) {
  try {
    co_await Answer(shownRevision, false);
  } catch (const std::exception& error) {
    c.Toolkit().ShowTooltip(L::T("Парное действие"), error.what(), c.document.root);
  }
}

}  // namespace orvessa
