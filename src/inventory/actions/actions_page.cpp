/*
 * Shows the offered actions as a grid of icons under category tabs. Build settles the tab first,
 * then filters the ids from PanelActions by it and gives each remaining cell a card. The card's
 * footer is built through a callback and passes the player's choice back to PanelActions. Key adds
 * the chosen tab and the state behind the list.
 */
#include "inventory/actions/actions_page.h"

#include "data/tables/action_catalog.h"
#include "protocol/localization.h"

namespace orvessa {

WindowFrame ActionsPage::Frame() const {
  return {.title = L::T("Действия"), .name = "panel-actions", .classes = "skills-window"};
}

void ActionsPage::Key(ViewKey& key) const {
  key.Add(category);
  actions.Key(key);
}

bool ActionsPage::InCategory(int id) const {
  static constexpr std::string_view Names[] = {"basic", "party", "social"};
  const ActionEntry* entry = MobileActionCatalog::Find(id);
  // The servitor test must come first, since Names has no entry at index 3. An id that the catalog
  // lacks belongs to no tab and is not shown.
  return entry &&
         (category == Servitor ? PanelActions::ServitorCategory(entry->category) : entry->category == Names[category]);
}

void ActionsPage::Build(const ToolkitWindow& window) {
  std::vector titles{L::T("Основные"), L::T("Группа"), L::T("Эмоции")};
  if (actions.ServitorPresent()) titles.push_back(L::T("Питомцы"));
  // When the servitor leaves, three titles remain, so an open tab 3 becomes tab 2. This must
  // precede the filter below, which reads the category.
  category = std::min(category, Category(titles.size() - 1));
  toolkit.Tabs(window.body, std::move(titles), category, [this](int tab) { category = Category(tab); });

  std::vector<int> rows = actions.Offered();
  std::erase_if(rows, [this](int id) { return !InCategory(id); });
  if (rows.empty()) {
    const Ref<Element> empty = ToolkitUI::Box(window.body, "grow inventory-grid-empty");
    // Until the list has arrived, an empty grid means that it is still loading.
    slot.Bag().HasBasicActionList() ? ToolkitUI::EmptyState(empty, L::T("Действий нет"), "action")
                                    : ToolkitUI::Loading(empty);
    return;
  }
  const Ref<Element> grid = ToolkitUI::Box(ToolkitUI::Scroll(window.body, "action-scroll"), "action-icon-grid");
  for (const int id : rows) {
    const Ref<ui::Button> cell = grid->Add<ui::Button>();
    cell->SetName(Concat("action-", id));
    cell->AddClass("item-cell action-cell");
    PanelActions::ConfigureActionIcon(cell, id);
    PanelActions::AttachActionCard(
        toolkit, cell, id,
        {.showOnTap = true, .build = {.footer = [this, id](Ref<Element> footer) { BuildCardFooter(footer, id); }}});
  }
}

void ActionsPage::BuildCardFooter(ToolkitUI::Parent footer, int id) {
  const bool usable = actions.Usable(id);
  if (!usable) ToolkitUI::Text(footer, L::T("Пока недоступно в мобильном клиенте"), "dim");
  const Ref<Element> row = ToolkitUI::Box(footer, "row item-detail-buttons");
  const auto perform = [this, id] {
    actions.UsePanelAction(id).Detach();
    toolkit.HideTooltip();
  };
  // A pending command blocks performing, but not placing on the bar.
  toolkit.Button(row, L::T("Выполнить"), perform,
                 {.name = "action-perform", .kind = ButtonKind::Primary, .enabled = usable && !slot.commandPending});
  toolkit.Button(row, L::T("На панель"), [this, id] { actions.BeginActionShortcut(id); },
                 {.name = "action-assign", .enabled = usable});
}

}  // namespace orvessa
