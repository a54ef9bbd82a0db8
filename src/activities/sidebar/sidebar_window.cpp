/*
 * Gives the sidebar windows their common behaviour: a fresh request on opening, the derived
 * window's content, and a question before a write. Data are requested through the shared Sidebar
 * with whatever Question returns. A write takes two steps: ConfirmSidebar stores the packet with
 * the revisions of the bag and of the data, and the card from BuildSidebarConfirmation sends it
 * only while both are unchanged. Turning a page, changing a tab, searching or refreshing drops the
 * stored question.
 */
#include "activities/sidebar/sidebar_window.h"

#include "runtime/text.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"
#include "windows/shared/amounts.h"
#include "windows/shared/message_texts.h"

namespace orvessa {

// ---- The window

void SidebarWindow::Open() {
  // The view must be reset before the request, because Question may build its packets from it.
  // ChangeView also comes first, so that late answers to older requests do not count for this
  // window.
  view = {};
  sidebar.ChangeView();
  RefreshSidebar().Detach();
}

void SidebarWindow::Close() {
  // When the slot already shows another kind of window, Left must not run: it would change the
  // view of the Sidebar that both share, and the answer the other window waits for would no longer
  // be used.
  if (slot.Window() == kind) Left();
}

WindowFrame SidebarWindow::FrameOf(std::string title) const {
  return {.title = std::move(title),
          .sheet = "MobileInterface/Sidebar",
          .name = Concat("sidebar-window-", NameOf(kind)),
          .classes = "sidebar-window",
          .maxWidth = 1080,
          .heightPercent = 94};
}

void SidebarWindow::Key(ViewKey& key) const {
  // The search text and the typed quantity are not part of the key, so typing alone does not alter
  // it. Code that needs a rebuild after typing calls invalidate itself, as SidebarSearch does when
  // a search is applied.
  key.Add(sidebar.Revision(), DataRevision(), Bag().ContentRevision(), PlayerLevel(), MessageTexts::MessageLabelKey());
  key.Add(view.tab, view.selected, view.filters, view.paging.page);
}

Task<> SidebarWindow::RefreshSidebar() {
  // An open question refers to data that are about to be replaced, so it goes before the answer
  // arrives.
  sidebar.confirmation.reset();
  return sidebar.Request(Question());
}

void SidebarWindow::Restart() {
  view.paging.page = 0;
  sidebar.confirmation.reset();
  ToolkitUI::ForgetScrollPositions();
}

bool SidebarWindow::PageTurned() {
  // The exchange stores the page being built and yields the one built before. With shownPage 0 and
  // page 2 the result is true and shownPage becomes 2, so the next build of that page gives false.
  // A second call within one build would miss the turn.
  const bool turned = std::exchange(shownPage, view.paging.page) != view.paging.page;
  if (turned) sidebar.confirmation.reset();
  return turned;
}

void SidebarWindow::Build(const ToolkitWindow& window) {
  // This has to run before the card is built below, otherwise a question about a row of the
  // previous page would be drawn once more.
  PageTurned();
  const Ref<ScrollView> list = ToolkitUI::Scroll(window.body, "sidebar-scroll");
  list->SetName("sidebar-content");
  BuildContent(list);
  BuildSidebarConfirmation(window.body);
  if (HasFilters()) {
    slot.toolkit.Button(window.footer, view.filters ? L::T("Скрыть фильтры") : L::T("Фильтры"),
                        [this] { view.filters = !view.filters; },
                        {.name = "sidebar-filters", .classes = view.filters ? "selected" : ""});
  }
  slot.toolkit.Request(window.footer, L::T("Обновить"), [this] { return RefreshSidebar(); },
                       {.name = "sidebar-refresh", .enabled = !sidebar.Pending() && Online()});
}

// ---- Writes

void SidebarWindow::ConfirmSidebar(std::string text, Bytes packet, std::set<int> answers, std::function<bool()> valid,
                                   std::function<void(bool)> settled) {
  // Nothing is stored while a write may not start, and a question already on display stays as it
  // is.
  if (!sidebar.CanAct()) return;
  // A new question replaces an earlier one, whose settled callback is then not called. The
  // revisions are taken now, so that they match the data from which the text was made.
  sidebar.confirmation = {.text = std::move(text),
                          .exchange = {.packets = {std::move(packet)},
                                       .answers = std::move(answers),
                                       .write = true,
                                       .settled = std::move(settled)},
                          .valid = std::move(valid),
                          .bagRevision = Bag().ContentRevision(),
                          .dataRevision = DataRevision()};
}

bool SidebarWindow::SidebarConfirmationValid() const {
  const auto& card = sidebar.confirmation;
  // The comparison covers whole revisions: a question stored at bag revision 7 is invalid at 8,
  // even if the change concerned another item. An empty valid callback counts as agreement.
  return card && card->bagRevision == Bag().ContentRevision() && card->dataRevision == DataRevision() &&
         (!card->valid || card->valid()) && !sidebar.Pending() && sidebar.Fresh();
}

void SidebarWindow::BuildSidebarConfirmation(Parent parent) {
  if (!sidebar.confirmation) return;
  const bool valid = SidebarConfirmationValid();
  const Ref<Element> card = ToolkitUI::Box(parent, "sidebar-confirm");
  card->SetName("sidebar-confirmation");
  ToolkitUI::Text(card, L::T("Подтверждение"), "sidebar-heading");
  ToolkitUI::Text(card, sidebar.confirmation->text, "sidebar-confirm-text");
  if (!valid) ToolkitUI::Text(card, L::T("Данные изменились. Выберите действие заново."), "commerce-short");
  const Ref<Element> answers = ToolkitUI::Box(card, "row wrap sidebar-confirm-answers");
  PressOnBack(slot.toolkit.Button(answers, L::T("Отмена"), [this] { sidebar.confirmation.reset(); },
                                  {.name = "sidebar-confirm-cancel"}));
  const auto submit = [this]() -> Task<> {
    // The check reads sidebar.confirmation, so it must come before the exchange empties it. It is
    // repeated here because the data can change between the build that enabled the button and the
    // press.
    const bool stillValid = SidebarConfirmationValid();
    // The question is taken out whether or not it is still valid. A second press then finds
    // nothing to send, because SidebarConfirmationValid is false without a stored question.
    const std::optional<SidebarConfirmation> confirmed = std::exchange(sidebar.confirmation, std::nullopt);
    if (stillValid) return sidebar.Request(confirmed->exchange);
    sidebar.SetNotice(L::T("Данные изменились. Проверьте условия ещё раз."));
    return Task<>::Done();
  };
  slot.toolkit.Request(answers, L::T("Подтвердить"), submit,
                       {.name = "sidebar-confirm-submit", .kind = ButtonKind::Confirm, .enabled = valid});
}

// ---- Parts of the views

Ref<TabBar> SidebarWindow::SidebarTabs(Parent parent, std::string_view name, std::vector<std::string> titles,
                                       int selected, std::function<void(int)> changed) {
  // The count is taken before titles is moved away; the loop below needs it to name the headers,
  // such as "sidebar-stores-tab-0".
  const int count = int(titles.size());
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      parent, std::move(titles), selected,
      [this, selected, changed = std::move(changed)](int index) {
        // Pressing the tab that was selected at build time keeps the page and the open question,
        // and for AskingTabs it sends no request.
        if (index == selected) return;
        Restart();
        changed(index);
      },
      "sidebar-tabs");
  for (int i = 0; i < count; ++i) tabs->Header(i)->SetName(Concat(name, '-', i));
  tabs->SetEnabled(!sidebar.Pending());
  return tabs;
}

void SidebarWindow::AskingTabs(Parent parent, std::string_view name, std::vector<std::string> titles, int selected,
                               std::function<void(int)> changed) {
  SidebarTabs(parent, name, std::move(titles), selected, [this, changed = std::move(changed)](int index) {
    // The state must change before the request is composed, because Question reads the tab or
    // filter that changed has just set.
    changed(index);
    RefreshSidebar().Detach();
  });
}

void SidebarWindow::SidebarSearch(Parent parent, Press search, std::string placeholder) {
  // Without a search callback the list is filtered locally, by SidebarMatches in the rebuild that
  // follows. A window that searches on the server passes a callback that sends the request.
  const Press apply = [this, search = std::move(search)] {
    Restart();
    if (search) search();
    slot.toolkit.invalidate();
  };
  const auto allowed = [this] { return !sidebar.Pending(); };
  const Ref<Element> row = ToolkitUI::Box(parent, "row sidebar-search");
  const Ref<TextField> field =
      ToolkitUI::Field(row, "", view.search, [this](const std::string& typed) { view.search = typed; },
                       {.name = "sidebar-search",
                        .classes = "grow",
                        .maxLength = SidebarRequests::MaximumSearchLength,
                        .placeholder = placeholder.empty() ? L::T("Поиск") : std::move(placeholder)});
  ToolkitKeyboardSubmit::Bind(field, apply, allowed);
  const auto addButton = [&](const char* name, const char* glyph, std::string hint, Press press) {
    slot.toolkit.Button(row, "", std::move(press),
                        {.name = name,
                         .classes = "sidebar-icon-button",
                         .enabled = allowed(),
                         .glyph = glyph,
                         .hint = std::move(hint)});
  };
  addButton("sidebar-search-go", "search", L::T("Найти"), apply);
  // Typing does not change the key, so the clear button appears with the next build, for example
  // after the search has been applied.
  if (view.search.empty()) return;
  addButton("sidebar-search-clear", "close", L::T("Сбросить поиск"), [this, apply] {
    // The text must be empty before apply runs, since the callback may put it into a request.
    view.search.clear();
    apply();
  });
}

bool SidebarWindow::SidebarMatches(std::string_view name, std::int32_t id) const {
  // Blanks around the text are ignored, and blank text matches every row. The id is compared as
  // decimal text, so "12" finds 12, 120 and 312. With the default id of 0 only the name counts.
  const std::string_view wanted = Trim(view.search);
  return wanted.empty() || FindNoCase(name, wanted) != std::string::npos ||
         (id > 0 && Concat(id).find(wanted) != std::string::npos);
}

void SidebarWindow::SidebarRefreshIcon(Parent parent) {
  slot.toolkit.Request(parent, "", [this] { return RefreshSidebar(); },
                       {.name = "sidebar-refresh",
                        .classes = "sidebar-icon-button",
                        .enabled = !sidebar.Pending() && Online(),
                        .glyph = "refresh",
                        .hint = L::T("Обновить")});
}

void SidebarWindow::SidebarEmpty(Parent parent, bool received, std::string_view empty) const {
  // A running request comes first, even if older data were received. After that, received
  // separates an empty answer from no answer at all.
  if (sidebar.Pending()) {
    ToolkitUI::Loading(parent);
  } else if (received) {
    ToolkitUI::EmptyState(parent, empty, "search", L::T("Попробуйте другой фильтр или обновите список."));
  } else {
    ToolkitUI::EmptyState(parent, L::T("Данные ещё не получены"), "search",
                          L::T("Нажмите «Обновить», чтобы повторить запрос."));
  }
}

void SidebarWindow::SidebarPager(Parent parent, int count) {
  Pager(slot.toolkit, parent, view.paging, count, {L::N("‹ Назад"), L::N("Далее ›"), /*count=*/true});
}

Ref<Element> SidebarWindow::SidebarItemLine(Parent parent, const SidebarLine& line) const {
  const Ref<Element> row = ToolkitUI::Box(parent, "row commerce-item-row sidebar-item"),
                     icon = ToolkitUI::Box(row, "commerce-icon");
  row->SetName(line.name);
  slot.items.Picture(icon, line.itemId, "commerce-icon-image");
  // The tooltip is made after this call has ended, so the values are copied from the line, which
  // may be a temporary. A count of 0 shows no amount in the row, but the tooltip still gets 1.
  const auto tip = [&items = slot.items, id = line.itemId, count = std::max<std::int64_t>(1, line.count),
                    enchant = line.enchant] { return items.tooltips.CatalogItem(id, count, enchant); };
  slot.toolkit.Tip(icon, tip, {.showOnTap = true});
  const Ref<Element> text = ToolkitUI::Box(row, "commerce-item-text");
  ToolkitUI::Text(
      text,
      Concat(ItemName(line.itemId, line.enchant), line.count == 0 ? "" : Concat(" × ", ServiceAmount(line.count))),
      "commerce-item-name");
  if (!line.detail.empty()) ToolkitUI::Text(text, line.detail, "commerce-item-count");
  if (!line.figure.empty()) ToolkitUI::Text(row, line.figure, "commerce-price");
  return row;
}

Ref<Element> SidebarWindow::SidebarItemCell(Parent parent, std::int32_t itemId, std::int64_t count, int enchant,
                                            std::string_view classes) const {
  const Ref<Element> cell = ToolkitUI::Box(parent, "item-cell sidebar-cell");
  cell->AddClass(classes);
  slot.items.Picture(cell, itemId, "item-image");
  // Counts of 0 and 1 get no badge, whereas SidebarItemLine leaves out only 0.
  if (count > 1) ToolkitUI::Ignored(ToolkitUI::Text(cell, SidebarCountBadge(count), "badge count"));
  if (enchant > 0) ToolkitUI::Ignored(ToolkitUI::Text(cell, Concat('+', enchant), "badge"));
  const auto tip = [&items = slot.items, itemId, count = std::max<std::int64_t>(1, count), enchant] {
    return items.tooltips.CatalogItem(itemId, count, enchant);
  };
  slot.toolkit.Tip(cell, tip, {.showOnTap = true});
  return cell;
}

std::string SidebarWindow::ItemName(std::int32_t itemId, int enchant) const {
  return Concat(ItemName(itemId), enchant > 0 ? Concat(" +", enchant) : "");
}

std::int32_t SidebarWindow::PlayerLevel() const {
  const WorldEntity* player = Stores().world.Player();
  // Level 0 means that the player's entity is not in the world store.
  return player ? player->level : 0;
}

std::string SidebarWindow::SidebarCountBadge(std::int64_t count) {
  static constexpr const char* Suffixes[] = {"K", "M"};
  return ShortAmount(count, 10'000, Suffixes);
}

std::string SidebarWindow::SidebarTime(std::int64_t seconds) {
  constexpr std::int64_t Minute = 60, Hour = 60 * Minute, Day = 24 * Hour;
  if (seconds < 1) return "—";
  // Two units are shown and the rest is cut off: 90000 seconds are one day and 3600 seconds, so "1
  // д. 1 ч.". Likewise 5399 seconds are one hour and 1799 seconds, so "1 ч. 29 мин.".
  if (seconds >= Day) return L::F("{0} д. {1} ч.", seconds / Day, seconds % Day / Hour);
  if (seconds >= Hour) return L::F("{0} ч. {1} мин.", seconds / Hour, seconds % Hour / Minute);
  return L::F("{0} мин.", seconds / Minute);
}

}  // namespace orvessa
