/*
 * Fills a window with an invitation: the inviter's heading, a countdown, and one button each for
 * refusing and accepting. BuildInvitation puts them together from one InvitationView, and a timer
 * on the seconds label keeps the number, the bar and the urgent look up to date. Both buttons call
 * the same answer function, with false or true. When the time runs out, the display merely stays
 * at zero; the countdown does not answer.
 */
#include "windows/shared/invitation_view.h"

#include <algorithm>

#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.05, UrgentSeconds = 5;

void Countdown(const ToolkitWindow& window, const Clock& clock, const InvitationView& view) {
  const Ref<Element> row = ToolkitUI::Box(window.body, "row invitation-timer-row");
  ToolkitUI::Text(row, L::T("Автоотказ через"), "grow invitation-timer-hint");
  const Ref<Label> label = ToolkitUI::Text(row, "", "invitation-seconds");
  label->SetName("invitation-seconds");
  const Ref<Element> fill =
      ToolkitUI::Ignored(ToolkitUI::Box(ToolkitUI::Box(window.body, "invitation-track"), "invitation-fill"));
  fill->SetName("invitation-progress");

  // Copies the deadline and the whole time, because the timer goes on after the reference to the
  // view may have ended. The clock is held by reference and must outlive the label.
  auto refresh = [&clock, shell = window.shell, label, fill, deadline = view.deadline, whole = view.seconds,
                  shown = -1]() mutable {
    const double left = std::max(0.0, deadline - clock.Now());
    // Rounds up, so that 0 appears only once the deadline is reached: 0.2 seconds left still read
    // as 1.
    const int seconds = TruncateTo<int>(std::ceil(left));
    if (std::exchange(shown, seconds) != seconds) label->SetText(Concat(seconds, L::T(" с")));
    fill->Set(style::Width, Percent(float(left / whole * 100)));
    shell->ToggleClass("invitation-urgent", left <= UrgentSeconds);
  };
  // Fills the label and the bar before the first tick; the timer then gets a copy that already
  // knows the number shown.
  refresh();
  label->Every(RefreshSeconds, refresh);
}

}  // namespace

void InvitationHeading(ToolkitUI::Parent parent, const InvitationView& view) {
  const Ref<Element> heading = ToolkitUI::Box(parent, "row invitation-heading");
  heading->Add<ToolkitGlyph>(view.glyph)->AddClass("invitation-icon");
  const Ref<Element> copy = ToolkitUI::Box(heading, "invitation-copy");
  ToolkitUI::Text(copy, view.player, "invitation-player");
  ToolkitUI::Text(copy, view.detail, "invitation-detail");
  if (!view.note.empty()) ToolkitUI::Text(copy, view.note, "invitation-loot");
}

void BuildInvitation(WindowSlot& slot, const ToolkitWindow& window, const InvitationView& view,
                     std::function<Task<>(bool accepted)> answer) {
  window.shell->SetName(view.name);
  window.shell->AddClass("invitation-dialog");
  SetSubject(window.shell, Concat(view.player, ' ', view.deadline));
  SetWeight(window.cross, Weight::Weighty);  // closing the window refuses as well
  InvitationHeading(window.body, view);
  Countdown(window, slot.client.clock, view);
  slot.toolkit.Request(window.footer, L::T("Отклонить"), [answer] { return answer(false); },
                       {.name = view.name + "-reject", .kind = ButtonKind::Decline});
  slot.toolkit.Request(window.footer, L::T("Принять"), [answer] { return answer(true); },
                       {.name = view.name + "-accept", .kind = ButtonKind::Accept});
}

}  // namespace orvessa
