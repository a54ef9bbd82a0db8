/*
 * Builds an info notice and polls the caller's secondsLeft five times a second from a timer on its
 * detail label, composing the text anew only when the number has changed.
 */
#include "windows/shared/countdown_notice.h"

namespace orvessa {

Ref<Element> CountdownNotice(ToolkitUI& toolkit, ToolkitUI::Parent parent, std::string_view title,
                             std::function<int()> secondsLeft, std::function<std::string(int seconds)> text) {
  constexpr double RefreshSeconds = 0.2;
  // Read once, so that the first text and `shown` start from the same number and no change between
  // the two is missed.
  const int first = secondsLeft();
  const Ref<Element> notice = toolkit.Notice(parent, title, text(first), ToolkitNoticeKind::Info);
  const Ref<Label> detail = notice->Find<Label>(".modal-notice-detail");
  detail->Every(RefreshSeconds,
                [detail, secondsLeft = std::move(secondsLeft), text = std::move(text), shown = first]() mutable {
                  const int left = secondsLeft();
                  if (std::exchange(shown, left) != left) detail->SetText(text(left));
                });
  return notice;
}

}  // namespace orvessa
