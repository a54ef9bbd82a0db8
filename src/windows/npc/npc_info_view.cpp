/*
 * Draws the monster window from the state its other half keeps: the tab strip, the rows of the
 * chosen section, and the buttons for more pages or a refresh. Build picks between stored rows, a
 * loading sign and an empty state. Stored rows go one by one through BuildRow, which chooses a
 * layout by the row's kind. Presses are handed back to SelectNpcInfoSection and
 * RequestNpcInfoPage, so the drawing code itself changes no window state.
 */
#include "protocol/localization.h"
#include "runtime/format.h"
#include "windows/npc/html_values.h"
#include "windows/npc/npc_info_window.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;
using Kind = NpcInfoRowKind;

// The order must follow the values of NpcInfoSection, because Build casts the section to a tab
// index and the pressed index back to a section. The titles are stored untranslated and pass
// through L::T on each Build.
constexpr const char* NpcInfoTabs[] = {L::N("Обзор"),  L::N("Дроп"),     L::N("Спойл"),
                                       L::N("Умения"), L::N("Агрессия"), L::N("Эффекты")};
// Both limits are percentages and inclusive: 50 counts as high, 5 as medium, 4.9 as low.
constexpr double HighChance = 50, MediumChance = 5;

// A row without a chance adds no element at all. The invariant culture keeps the decimal point the
// same in every language, with at most three decimals: 12.5 gives "12.5%" and 70 gives "70%".
void ChanceText(Parent parent, const NpcInfoRow& row, std::string_view classes) {
  if (!row.chance) return;
  const std::string text = L::T("Шанс ") + Format(Culture::Invariant(), "{0:0.###}%", *row.chance);
  ToolkitUI::Text(parent, text, classes)
      ->AddClass(*row.chance >= HighChance     ? "chance-high"
                 : *row.chance >= MediumChance ? "chance-medium"
                                               : "chance-low");
}

// If html::ColorValue finds no colour in the row, no inline colour is set and the one from the
// style classes stays in force.
void ColoredText(Parent parent, const NpcInfoRow& row, std::string_view classes) {
  const Ref<Label> label = ToolkitUI::Text(parent, row.text, classes);
  if (const auto color = html::ColorValue(row.color)) label->Set(style::TextColor, *color);
}

// Consecutive figures share a grid.
void StatCell(Parent list, std::string_view grid, const std::string& name, const std::string& value) {
  // A StatPair may carry only one figure; its unnamed half must not leave an empty cell.
  if (name.empty()) return;
  // Only the last child is looked at, so the order of the rows decides the grouping. A title
  // between two figures ends the grid, and so does a switch from "npc-info-pairs" to
  // "npc-info-base", because the class differs.
  Ref<Element> last = list->Child(list->Count() - 1);
  if (!last || !last->HasClass(grid)) last = ToolkitUI::Box(list, Concat("npc-info-grid ", grid));
  const Ref<Element> cell = ToolkitUI::Box(last, "npc-info-stat");
  ToolkitUI::Text(cell, name, "npc-info-stat-name");
  ToolkitUI::Text(cell, value, "npc-info-stat-value");
}

void DropRow(ItemViews& items, Parent list, const NpcInfoRow& row) {
  const Ref<Element> line = ToolkitUI::Box(list, "row npc-info-item");
  if (row.id > 0) items.Icon(line, row.id);
  const Ref<Element> text = ToolkitUI::Box(line, "grow npc-info-item-text");
  // A name known to the client for this item wins over the text the server sent. Rows without a
  // positive id have neither an icon nor a lookup, and show their own text.
  ToolkitUI::Text(text, row.id > 0 ? items.KnownName(row.id).value_or(row.text) : row.text, "npc-info-item-name");
  ChanceText(text, row, "npc-info-item-chance");
  ToolkitUI::Text(line, "× " + row.value, "npc-info-item-amount");
}

void SkillRow(ItemViews& items, Parent list, const NpcInfoRow& row) {
  const Ref<Element> line = ToolkitUI::Box(list, "row npc-info-item");
  // The icon is requested for level 1 at least, while the detail text below shows row.level
  // unchanged.
  if (row.id > 0) items.SkillIcon(line, row.id, std::max(1, row.level));
  const Ref<Element> text = ToolkitUI::Box(line, "grow npc-info-item-text");
  ColoredText(text, row, "npc-info-item-name");
  // The separator appears only after a non-empty text2: with level 3 the line reads "text2 · Ур.
  // 3", or just "Ур. 3".
  ToolkitUI::Text(text, Concat(row.text2, row.text2.empty() ? "" : " · ", L::T("Ур. "), row.level),
                  "npc-info-item-detail");
  if (row.kind == Kind::Effect) ToolkitUI::Text(line, row.value, "npc-info-item-amount");
}

void AggroRow(Parent list, const NpcInfoRow& row) {
  const Ref<Element> line = ToolkitUI::Box(list, "row npc-info-aggro");
  line->ToggleClass("npc-info-aggro-head", row.kind == Kind::AggroHeader);
  ToolkitUI::Text(line, row.text, "grow npc-info-aggro-name");
  // Both values get a cell even when empty, so the header and the rows below it have the same
  // number of columns.
  for (const std::string& value : {row.value, row.value2}) ToolkitUI::Text(line, value, "npc-info-aggro-value");
}

void BuildRow(ItemViews& items, Parent list, const NpcInfoRow& row) {
  switch (row.kind) {
    case Kind::Title: ToolkitUI::Text(list, row.text, "section npc-info-group"); break;
    case Kind::StatPair:
      StatCell(list, "npc-info-pairs", row.text, row.value);
      StatCell(list, "npc-info-pairs", row.text2, row.value2);
      break;
    case Kind::BaseStat: StatCell(list, "npc-info-base", row.text, row.value); break;
    case Kind::DropGroup: {
      const Ref<Element> line = ToolkitUI::Box(list, "row npc-info-drop-group");
      ColoredText(line, row, "grow npc-info-drop-group-name");
      ChanceText(line, row, "npc-info-chip");
      break;
    }
    case Kind::Drop: DropRow(items, list, row); break;
    case Kind::Skill:
    case Kind::Effect: SkillRow(items, list, row); break;
    case Kind::AggroHeader:
    case Kind::Aggro: AggroRow(list, row); break;
    case Kind::Empty: ToolkitUI::EmptyState(list, row.text); break;
  }
}

}  // namespace

WindowFrame NpcInfoWindow::Frame() const {
  return {.title = name.empty() ? L::T("Информация о монстре") : name,
          .sheet = "MobileInterface/NpcInfo",
          .name = "npc-info-window",
          .classes = "npc-info-window",
          .maxWidth = 620,
          .heightPercent = 100};
}

void NpcInfoWindow::Build(const ToolkitWindow& window) {
  if (!summary.empty()) ToolkitUI::Text(window.header, summary, "npc-info-summary")->MoveTo(1);
  std::vector<std::string> titles;
  for (const char* title : NpcInfoTabs) titles.push_back(L::T(title));
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      window.body, std::move(titles), int(section), [this](int index) { SelectNpcInfoSection(NpcInfoSection(index)); },
      "npc-info-tabs");
  for (int i = 0; i < NpcInfoPage::SectionCount; ++i)
    tabs->Header(i)->SetName(Concat("npc-info-tab-", NpcInfoPage::SectionKeys[i]));
  // The tabs are locked only while the first answer about a monster is awaited. Once any section
  // is stored, the player may switch during a request, and ApplyNpcInfo copes with the late page.
  tabs->SetEnabled(!request.Pending() || !views.empty());

  const Ref<Element> list = ToolkitUI::Scroll(window.body, "npc-info-scroll");
  list->SetName("npc-info-content");
  // Stored rows come before the loading sign, so a section that is being requested again keeps
  // showing its old rows until the answer arrives.
  if (const auto view = views.find(section); view != views.end()) {
    for (const NpcInfoRow& row : view->second.rows) BuildRow(slot.items, list, row);
    BuildActions(list, view->second);
  } else if (request.Pending() || sectionWanted) {
    ToolkitUI::Loading(list);
  } else {
    ToolkitUI::EmptyState(list, L::T("Данные не получены"), "search", L::T("Выберите монстра и откройте окно снова."));
  }
}

void NpcInfoWindow::BuildActions(Parent list, const View& view) {
  // Without this return, a fully loaded section that cannot be refreshed would end in an empty
  // box.
  if (view.page >= view.pages && !view.refreshable) return;
  const Ref<Element> row = ToolkitUI::Box(list, "row npc-info-actions");
  if (view.page < view.pages) {
    // With page 1 of 3 stored, the button reads "1 / 3" and asks for page 2, which ApplyNpcInfo
    // appends to the rows.
    slot.toolkit.Request(row, Concat(L::T("Показать ещё"), " · ", view.page, " / ", view.pages),
                         [this, next = view.page + 1] { return RequestNpcInfoPage(next); },
                         {.name = "npc-info-more", .classes = "npc-info-more", .enabled = !request.Pending()});
  }
  if (view.refreshable) {
    // Page 1 replaces the stored rows, so further pages have to be loaded again after a refresh.
    slot.toolkit.Request(row, L::T("Обновить"), [this] { return RequestNpcInfoPage(1); },
                         {.name = "npc-info-refresh", .classes = "npc-info-refresh", .enabled = !request.Pending()});
  }
}

}  // namespace orvessa
