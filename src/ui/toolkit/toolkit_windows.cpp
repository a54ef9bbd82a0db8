// The factory's windows, and what a window shows while it waits, is empty or has failed.
#include <algorithm>

#include "engine/ui/panel.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_spinner.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr double FooterPollSeconds = 0.25;

// FooterStatus blanks a status that equals one of these. An entry must match the whole text, so it
// has to change together with the message it stands for.
constexpr const char* ServiceTextKeys[] = {
    L::N("Получен ответ сервера"),       L::N("Сервер обновил инвентарь"), L::N("Данные поиска получены от сервера"),
    L::N("Ожидаем ответ сервера"),       L::N("Ожидаем сервер"),           L::N("Ожидаем ответ"),
    L::N("Загружаем данные…"),           L::N("Получаем данные…"),         L::N("Получаем ответ сервера…"),
    L::N("Ждём подтверждение сервера…"), L::N("Запрос отправлен")};

// Keeps the backdrop over the whole panel, although its frame stands inside the safe area.
void CoverModalViewport(const Ref<Element>& frame, const Ref<Element>& backdrop) {
  // The insets are in the frame's own coordinates, so they turn negative where the panel reaches
  // beyond it. With a frame 1000 wide, 50 from the left edge of a panel of 1080, Left is -50 and
  // Right is 1000 - (-50 + 1080) = -30.
  const auto resize = [frame, backdrop] {
    if (!frame || !frame->GetPanel()) return;
    const Rect whole = frame->FromPanel(frame->GetPanel()->Root()->PanelRect()), own = frame->LayoutRect();
    // One NaN or infinite term spoils the whole sum, so this single test covers all six values.
    if (!std::isfinite(whole.x + whole.y + whole.width + whole.height + own.width + own.height)) return;
    backdrop->Set(style::Left, whole.x).Set(style::Right, own.width - (whole.x + whole.width));
    backdrop->Set(style::Top, whole.y).Set(style::Bottom, own.height - (whole.y + whole.height));
  };
  // Shared by both handlers below: attaching fills the list anew for the current ancestors,
  // detaching empties it.
  const auto watched = std::make_shared<std::vector<Subscription>>();
  const auto watch = [frame, watched, resize] {
    watched->clear();
    // An ancestor that moves or resizes can shift the frame against the panel while the frame's
    // own size stays the same, so the whole chain is watched.
    for (Ref<Element> above = frame; above; above = above->Parent())
      watched->push_back(above->Listen<GeometryChanged>(resize));
  };
  if (frame->GetPanel()) watch();
  frame->On<Attached>(watch);
  frame->On<Detached>([watched] { watched->clear(); });
}

// Schedules the callback at once if the element is already in a panel, and again each time it is
// attached later, so the callback must bear repetition.
void WhenAttached(const Ref<Element>& element, std::function<void()> afterLayout) {
  const auto schedule = [element, afterLayout = std::move(afterLayout)] { element->Next(afterLayout); };
  if (element->GetPanel()) schedule();
  element->On<Attached>(schedule);
}

// Finds the header through the footer's parent, and returns null for a footer that stands outside
// a window. The spinner takes the index of the cross, which moves one further and stays last.
Ref<Element> AddHeaderSpinner(const Ref<Element>& footer) {
  const Ref<Element> header = footer->Parent() ? footer->Parent()->Find(".modal-header") : nullptr;
  if (!header) return {};
  const Ref<Element> close = header->Find(".modal-close");
  const Ref<Element> spinner = header->Insert(close ? close->Index() : header->Count(), Make<ToolkitSpinner>());
  spinner->AddClass("header-spinner");
  return spinner;
}

}  // namespace

Ref<ui::Button> ToolkitUI::CloseButton(Parent parent, std::string_view hint, Press action, std::string_view classes) {
  return Button(parent, "", std::move(action),
                {.classes = std::string(classes), .glyph = "close", .hint = std::string(hint)});
}

ToolkitWindow ToolkitUI::Window(Parent parent, std::string_view title, Press close) {
  const Ref<Element> frame = Box(parent, "modal-frame");
  CoverModalViewport(frame, Box(frame, "modal-backdrop"));

  const Ref<Element> shell = Box(frame, "window modal-shell");
  ToolkitDecoration::Surface(shell, "ornate");
  TakeFocus(shell);

  const Ref<Element> header = Box(shell, "row header modal-header");
  Text(header, title, "title grow modal-title");
  // The cross and the Back key share one `once`. It is emptied before the action runs, so a second
  // press, or one that arrives while the window is closing, does nothing.
  const Press dismiss = [this, once = std::make_shared<Press>(close)] {
    if (const Press first = std::exchange(*once, nullptr)) {
      HideTooltip();
      first();
    }
  };
  Ref<ui::Button> cross;
  if (close) cross = CloseButton(header, L::T("Закрыть окно"), dismiss, "close modal-close");
  // Back does the same as a press of the cross.
  CloseOnBack(*this, frame, [cross, dismiss] {
    // While the cross or something around it has not been in sight long enough to count a press,
    // Back is ignored too. Asking this does not prolong the wait, as TakesPress would.
    if (cross && CountsPresses(cross)) dismiss();
  });

  const Ref<Element> body = Box(shell, "body modal-body"), footer = Box(shell, "row footer modal-footer");
  // The footer is still empty here; the caller fills it after this method has returned, so the
  // check has to wait.
  WhenAttached(footer, [footer] { SyncFooter(footer); });
  return {shell, header, body, footer, cross};
}

void ToolkitWindow::KeepStatusLine() const {
  // A second child means that the footer holds more than a status, and its controls must stay
  // pressable.
  if (footer->Count() > 1) return;
  shell->AddClass("speaking");
  footer->RemoveClass("modal-footer");
  footer->AddClass("status-line");
  for (const Ref<Element>& silent : footer->FindAll()) silent->SetPickable(false);
  footer->On<GeometryChanged>([footer = footer.Get()](GeometryChanged& event) {
    // The extra 1 absorbs rounding: with a minimum height of 24, a height of 25 is still one line,
    // and 26 is long.
    footer->ToggleClass("long", event.now.height > footer->Resolved(style::MinHeight).value + 1);
  });
}

Ref<Element> ToolkitUI::Notice(Parent parent, std::string_view title, std::string_view detail, ToolkitNoticeKind kind,
                               AsyncAction retry) {
  // Without a retry, waiting and emptiness have simpler views: Loading drops both texts,
  // EmptyState takes the detail as its hint. With a retry, each kind gets the full notice below.
  if (!retry && kind == ToolkitNoticeKind::Loading) return Loading(parent);
  if (!retry && kind == ToolkitNoticeKind::Empty) return EmptyState(parent, title, "search", detail);
  // Indexed by ToolkitNoticeKind, so the order must follow the enum.
  static constexpr const char* kinds[] = {"notice-info", "notice-loading", "notice-empty", "notice-error"};
  const Ref<Element> notice = Box(parent, "modal-notice");
  notice->AddClass(kinds[int(kind)]);
  Text(notice, title, "modal-notice-title");
  if (!detail.empty()) Text(notice, detail, "modal-notice-detail");
  if (retry)
    Request(Box(notice, "row modal-notice-actions"), L::T("Повторить"), std::move(retry),
            {.kind = ButtonKind::Primary});
  return notice;
}

Ref<Element> ToolkitUI::Loading(Parent parent) {
  const Ref<Element> state = Ignored(Box(parent, "loading-state"));
  state->Add<ToolkitSpinner>();
  return state;
}

Ref<Element> ToolkitUI::EmptyState(Parent parent, std::string_view text, std::string_view glyph,
                                   std::string_view hint) {
  const Ref<Element> state = Ignored(Box(parent, "empty-state"));
  state->Add<ToolkitGlyph>(glyph.empty() ? "search" : glyph)->AddClass("empty-state-icon");
  Ignored(Text(state, text, "empty-state-text"));
  if (!hint.empty()) Ignored(Text(state, hint, "empty-state-hint"));
  return state;
}

Ref<Label> ToolkitUI::FooterStatus(Parent footer, std::function<std::string()> text, std::function<bool()> busy,
                                   std::function<bool()> changed) {
  const Ref<Label> label = Text(footer, "", "dim grow footer-status");
  const auto update = [=, spinner = AddHeaderSpinner(footer), footer = footer] {
    const std::string status = text ? text() : "";
    // "Загружаем данные…" ends in an ellipsis, so it becomes the spinner. "Запрос отправлен" is
    // only a service text: it shows neither label nor spinner.
    const bool waiting = (busy && busy()) || IsProgressText(status);
    label->SetText(waiting || IsServiceText(status) ? "" : std::string_view(status));
    label->Show(!label->Text().empty());
    if (spinner) spinner->Show(waiting);
    // Has to come after the label is shown or hidden, since that decides whether the footer has
    // content.
    SyncFooter(footer);
  };
  // The first update does not ask `changed`, so the status is right before the first poll.
  update();
  const auto poll = [update, changed] {
    if (!changed || changed()) update();
  };
  label->Every(FooterPollSeconds, poll, FooterPollSeconds);
  return label;
}

// Looks at direct children only. An empty label or a child hidden by its inline style does not
// count; one hidden by a style sheet does, and so does an empty box.
void ToolkitUI::SyncFooter(Parent footer) {
  bool hasContent = false;
  for (int i = 0; i < footer->Count() && !hasContent; ++i) {
    const Ref<Element> child = footer->Child(i);
    const Ref<Label> label = RefAs<Label>(child);
    hasContent = child->Inline(style::Display) != ui::Display::None && !(label && label->Text().empty());
  }
  footer->Show(hasContent);
}

bool ToolkitUI::IsServiceText(std::string_view text) {
  static std::vector<std::string> known;
  static int knownLanguage = -1;
  // Rebuilds the list when the language revision differs from that of the last call. The
  // untranslated keys stay in it beside their translations, so both forms are recognised.
  if (std::exchange(knownLanguage, L::Revision()) != L::Revision()) {
    known.assign(std::begin(ServiceTextKeys), std::end(ServiceTextKeys));
    for (const char* source : ServiceTextKeys) known.push_back(L::T(source));
  }
  return std::ranges::find(known, Trim(text)) != known.end();
}

// Judges by the ending alone, after trailing space is cut. A status that the player must read may
// not end in dots, or FooterStatus hides it.
bool ToolkitUI::IsProgressText(std::string_view text) {
  text = TrimEnd(text);
  return text.ends_with("…") || text.ends_with("...");
}

}  // namespace orvessa
