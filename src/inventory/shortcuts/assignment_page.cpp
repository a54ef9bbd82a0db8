/*
 * Builds the page that fills the cells of the shortcut bar, starting either from an object or from
 * a cell. The chosen cell is kept in assignSlot, and an object that still needs a cell is kept in
 * waiting. A tap on a cell selects it and uses up the waiting object, while a click on an entry of
 * the grid assigns that entry to the selected cell. Both ways end in AssignShortcut, which checks
 * the object again and sends the request. The page number belongs to Shortcuts, so turning pages
 * here also turns the bar in the HUD.
 */
#include "inventory/shortcuts/assignment_page.h"

#include "inventory/actions/panel_actions.h"
#include "inventory/items/bag_rules.h"
#include "inventory/macros/macro_draft.h"
#include "inventory/ring/combat_ring_buttons.h"
#include "inventory/skills/skills_page.h"
#include "protocol/localization.h"
#include "session/senders/inventory_senders.h"
#include "settings/sound/game_audio_settings.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/item_views.h"

namespace orvessa {

void AssignmentPage::Place(ShortcutKind kind, std::int32_t id) {
  slot.Show(PanelTab::Shortcuts);
  toolkit.HideTooltip();
  // Stored after Show, because Open clears the waiting choice and would discard it if Show runs
  // it.
  waiting = {kind, id};
}

void AssignmentPage::ChooseFor(int index) {
  slot.Show(PanelTab::Shortcuts);
  // With pages of 12 cells, index 27 lies on page 2, counted from zero. Setting the page as well
  // keeps KeepSlotOnPage from replacing the cell.
  shortcuts.page = index / Shortcuts::PageSize;
  assignSlot = index;
}

WindowFrame AssignmentPage::Frame() const {
  return {.title = L::T("Быстрые кнопки"), .name = "panel-shortcuts", .classes = "shortcut-assign-window"};
}

void AssignmentPage::Key(ViewKey& key) const {
  shortcuts.Key(key);
  actions.Key(key);
  // Source and selected cell are part of the key because Build reads both: they decide which grid
  // is shown and which cell is marked.
  key.Add(source, assignSlot, slot.Bag().ItemSetRevision());
}

// Makes sure that the selected cell is on the shown page. A cell already there stays selected,
// even if it is occupied. Otherwise the first free cell is taken, or the first cell of a full
// page. With pages of 12, turning to page 1 when cells 12 and 13 are occupied selects 14. The
// initial value of -1 is on no page, so it is replaced at the first Build.
void AssignmentPage::KeepSlotOnPage() {
  const int first = shortcuts.page * Shortcuts::PageSize, end = first + Shortcuts::PageSize;
  if (assignSlot >= first && assignSlot < end) return;
  assignSlot = first;
  while (assignSlot < end && slot.Bag().FindShortcut(assignSlot)) ++assignSlot;
  if (assignSlot == end) assignSlot = first;
}

void AssignmentPage::Build(const ToolkitWindow& window) {
  // Must come first, since the marked cell, the remove button and later assignments rely on a cell
  // of this page.
  KeepSlotOnPage();
  const Ref<Element> bar = ToolkitUI::Box(window.body, "shortcut shortcut-assign-bar");
  const Shortcuts::Refresher refresh =
      shortcuts.BuildCells(bar, shortcuts.page, "shortcut-assign-cell-", [this](int index) {
        assignSlot = index;
        // The exchange empties waiting before the assignment, so one object is placed by one tap
        // and the next tap only selects.
        if (const std::optional<Choice> choice = std::exchange(waiting, std::nullopt)) AssignShortcut(*choice);
      });
  bar->Every(Shortcuts::RefreshSeconds, refresh);
  // BuildCells adds the cells in index order and nothing else to the bar, so the position of a
  // child is its index within the page.
  bar->Child(assignSlot % Shortcuts::PageSize)->AddClass("selected");
  BuildPages(ToolkitUI::Box(window.body, "row shortcut-assign-tools"));
  const auto choose = [this](int tab) {
    // The tab number is converted directly, so the order of the labels below must match the order
    // of Source.
    source = Source(tab);
    // The four sources share one grid, and a scroll position from one list means nothing in
    // another.
    grid.ResetScroll();
  };
  const Ref<Element> line = ToolkitUI::Box(window.body, "row shortcut-assign-sources");
  toolkit.Tabs(line, {L::T("Навыки"), L::T("Действия"), L::T("Инвентарь"), L::T("Макросы")}, source, choose,
               "grow shortcut-assign-tabs");
  toolkit.Button(line, L::T("Боевые кнопки"), [this] { ring.OpenCombatRing(1); },
                 {.name = "shortcut-assign-ring",
                  .classes = "shortcut-assign-ring",
                  .glyph = "attack",
                  .hint = L::T("Кнопки вокруг кнопки атаки")});
  switch (source) {
    case Skills: return BuildSkills(window.body);
    case Actions: return BuildActions(window.body);
    case Items: return BuildItems(window.body);
    case Macros: return BuildMacros(window.body);
  }
}

void AssignmentPage::BuildPages(ToolkitUI::Parent parent) {
  toolkit.Button(parent, "", [this] { shortcuts.ChangePage(-1); },
                 {.name = "shortcut-assign-prev",
                  .classes = "shortcut-assign-arrow",
                  .glyph = "page-back",
                  .hint = L::T("Предыдущая страница")});
  // Page numbers count from zero inside and from one on the buttons.
  for (int page = 0; page < Shortcuts::PageCount; ++page) {
    toolkit
        .Button(parent, Concat(page + 1), [this, page] { shortcuts.page = page; },
                {.name = Concat("shortcut-assign-page-", page), .classes = "shortcut-assign-page"})
        ->ToggleClass("selected", page == shortcuts.page);
  }
  toolkit.Button(parent, "", [this] { shortcuts.ChangePage(1); },
                 {.name = "shortcut-assign-next",
                  .classes = "shortcut-assign-arrow",
                  .glyph = "page-next",
                  .hint = L::T("Следующая страница")});
  // The label names the cell as the bar numbers it: with pages of 12, index 14 is shown as 3.
  toolkit.Button(parent, Concat(L::T("Убрать"), " · ", assignSlot % Shortcuts::PageSize + 1),
                 [this] { shortcuts.Remove(assignSlot); },
                 {.name = "shortcut-assign-remove",
                  .classes = "shortcut-assign-remove",
                  .enabled = slot.Online() && slot.Bag().FindShortcut(assignSlot),
                  .hint = L::T("Убрать из выбранной ячейки")});
}

void AssignmentPage::BuildSkills(ToolkitUI::Parent parent) {
  const std::vector<KnownSkill> skills = SkillsOfKind(slot.Bag(), /*passive=*/false);
  if (skills.empty()) return void(ToolkitUI::EmptyState(parent, L::T("Активных навыков нет"), "book"));
  // The callback holds its own copy of the list, so its indexes stay valid whenever a row is
  // built. The other three grids do the same.
  grid.Build(parent, "shortcut-assign-grid", int(skills.size()), [this, skills](ToolkitUI::Parent row, int index) {
    const KnownSkill& skill = skills[index];
    const Ref<Element> entry = row->Add<ui::Button>();
    Offer(entry, Concat("assign-skill-", skill.id), !skill.disabled, {ShortcutKind::Skill, skill.id});
    items.Picture(entry, IconKey::Skill(skill.id, skill.level, skill.subLevel), "item-image");
    AttachSkillCard(slot, entry, skill);
  });
}

void AssignmentPage::BuildActions(ToolkitUI::Parent parent) {
  const std::vector<int> ids = actions.Offered();
  // A list that has not arrived is told apart from an empty one, so the player sees loading
  // instead of a message that there are no actions.
  if (!slot.Bag().HasBasicActionList()) return void(ToolkitUI::Loading(parent));
  if (ids.empty()) return void(ToolkitUI::EmptyState(parent, L::T("Действий нет"), "action"));
  grid.Build(parent, "shortcut-assign-grid", int(ids.size()), [this, ids](ToolkitUI::Parent row, int index) {
    const Ref<Element> entry = row->Add<ui::Button>();
    Offer(entry, Concat("assign-action-", ids[index]), actions.Usable(ids[index]), {ShortcutKind::Action, ids[index]});
    PanelActions::ConfigureActionIcon(entry, ids[index]);
    PanelActions::AttachActionCard(toolkit, entry, ids[index]);
  });
}

void AssignmentPage::BuildMacros(ToolkitUI::Parent parent) {
  const std::vector<Snapshot<GameMacro>> macros = SortedMacros(slot.Bag());
  if (macros.empty())
    return void(
        ToolkitUI::EmptyState(parent, L::T("Макросов нет"), "macro", L::T("Создайте макрос в окне «Макросы».")));
  grid.Build(parent, "shortcut-assign-grid", int(macros.size()), [this, macros](ToolkitUI::Parent row, int index) {
    const Snapshot<GameMacro>& macro = macros[index];
    const Ref<Element> entry = row->Add<ui::Button>();
    // Macros have no usable state of their own here, so only being offline disables them.
    Offer(entry, Concat("assign-macro-", macro->id), /*usable=*/true, {ShortcutKind::Macro, macro->id});
    ToolkitUI::Ignored(entry->Add<ToolkitGlyph>("macro"))->AddClass("shortcut-action");
    ToolkitUI::Ignored(
        ToolkitUI::Text(entry, macro->acronym.empty() ? macro->name : macro->acronym, "badge shortcut-assign-macro"));
    // The card keeps the snapshot of the macro and reads its text only when it is asked for.
    toolkit.Tip(entry, [macro] {
      return TooltipText{macro->name, Concat(macro->description, '\n', macro->commands.size(), L::T(" строк"))};
    });
  });
}

void AssignmentPage::BuildItems(ToolkitUI::Parent parent) {
  const std::vector<Snapshot<InventoryItem>> owned = SortedItems(slot.Bag());
  if (owned.empty()) return void(ToolkitUI::EmptyState(parent, L::T("Инвентарь пуст"), "bag"));
  grid.Build(parent, "shortcut-assign-grid", int(owned.size()), [this, owned](ToolkitUI::Parent row, int index) {
    const InventoryItem& item = *owned[index];
    // A single item shows no number; the count appears from two upwards.
    const Ref<ui::Button> entry = items.Cell(row, item, item.count > 1 ? ShortcutCount(item.count) : "");
    // The shortcut refers to the object id of this one item, not to its kind. The kind is added
    // below only as a class name.
    Offer(entry, Concat("assign-item-", item.objectId), item.count > 0 && ItemUsable(item),
          {ShortcutKind::Item, item.objectId});
    entry->AddClass(Concat("item-of-", item.itemId));
    entry->ToggleClass("equipped", item.equipped);
  });
}

// Gives an entry of any source its common behaviour. Entries are disabled while offline, because
// an assignment needs the server.
void AssignmentPage::Offer(const Ref<Element>& entry, std::string_view name, bool usable, Choice choice) {
  entry->SetName(name);
  entry->AddClass("item-cell inventory-grid-cell shortcut-assign-entry");
  entry->SetEnabled(usable && slot.Online());
  entry->On<Click>([this, choice] {
    GameAudioSettings::Click();
    toolkit.HideTooltip();
    // A direct choice replaces the waiting one, which would otherwise be placed by the next tap on
    // a cell.
    waiting.reset();
    AssignShortcut(choice);
  });
}

// The cell changes only when the server has answered.
void AssignmentPage::AssignShortcut(Choice choice) {
  // For the other kinds the default levels of this empty skill are sent.
  KnownSkill skill;  // only skills have levels
  if (choice.kind == ShortcutKind::Item) {
    // Looked up again, because the item may have left the bag since the entry was built or the
    // choice began to wait.
    const InventoryItem* item = slot.Bag().FindItem(choice.id);
    if (!item || !ItemUsable(*item)) return;
  } else if (choice.kind == ShortcutKind::Action) {
    // Actions have their own request in PanelActions, so this branch leaves before the common one
    // below.
    return actions.PlaceActionShortcut(assignSlot, choice.id).Detach();
  } else if (choice.kind == ShortcutKind::Macro) {
    if (!slot.Bag().Macros()->Find(choice.id))
      return void(slot.notice = L::T("Выберите подтверждённый сервером макрос"));
  } else {
    const KnownSkill* known = slot.Bag().FindSkill(choice.id);
    if (!known || !known->IsUsable()) return;
    skill = *known;
  }
  // The cell index is copied now, so selecting another cell does not redirect a request that is
  // still to be sent.
  slot.Run([choice, skill, index = assignSlot](GameSession& session) {
        return senders::RegisterShortcut(session, choice.kind, index, choice.id, skill.level, skill.subLevel);
      })
      .Detach();
}

}  // namespace orvessa
