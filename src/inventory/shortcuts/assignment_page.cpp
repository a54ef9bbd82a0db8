#include "inventory/shortcuts/assignment_page.h"

#include "inventory/items/bag_rules.h"
#include "inventory/skills/skills_page.h"
#include "protocol/localization.h"
#include "session/senders/inventory_senders.h"
#include "settings/sound/game_audio_settings.h"
#include "windows/shared/item_views.h"

namespace orvessa {

void AssignmentPage::Place(ShortcutKind kind, std::int32_t id) {
  slot.Show(PanelTab::Shortcuts);
  toolkit.HideTooltip();
  waiting = {kind, id};
  source = kind == ShortcutKind::Item ? Items : Skills;
}

void AssignmentPage::ChooseFor(int index) {
  slot.Show(PanelTab::Shortcuts);
  shortcuts.page = index / Shortcuts::PageSize;
  assignSlot = index;
}

WindowFrame AssignmentPage::Frame() const {
  return {.title = L::T("Быстрые кнопки"), .name = "panel-shortcuts", .classes = "shortcut-assign-window"};
}

void AssignmentPage::Key(ViewKey& key) const {
  shortcuts.Key(key);
  key.Add(source, assignSlot, waiting.has_value(), slot.Bag().ItemSetRevision());
}

void AssignmentPage::KeepSlotOnPage() {
  const int first = shortcuts.page * Shortcuts::PageSize, end = first + Shortcuts::PageSize;
  if (assignSlot >= first && assignSlot < end) return;
  assignSlot = first;
  while (assignSlot < end && slot.Bag().FindShortcut(assignSlot)) ++assignSlot;
  if (assignSlot == end) assignSlot = first;
}

void AssignmentPage::Build(const ToolkitWindow& window) {
  KeepSlotOnPage();
  if (waiting) window.PutBeforeCross(ToolkitUI::Text(window.header, L::T("Выберите ячейку"), "inventory-counter"));
  const Ref<Element> bar = ToolkitUI::Box(window.body, "shortcut shortcut-assign-bar");
  const Shortcuts::Refresher refresh = shortcuts.BuildCells(bar, shortcuts.page, "shortcut-assign-cell-", [this](int index) {
    assignSlot = index;
    if (const std::optional<Choice> choice = std::exchange(waiting, std::nullopt)) AssignShortcut(*choice);
  });
  bar->Every(Shortcuts::RefreshSeconds, refresh);
  bar->Child(assignSlot % Shortcuts::PageSize)->AddClass("selected");
  BuildPages(ToolkitUI::Box(window.body, "row shortcut-assign-tools"));
  const auto choose = [this](int tab) {
    source = Source(tab);
    grid.ResetScroll();
  };
  toolkit.Tabs(window.body, {L::T("Навыки"), L::T("Инвентарь")}, source, choose, "shortcut-assign-tabs");
  source == Skills ? BuildSkills(window.body) : BuildItems(window.body);
}

void AssignmentPage::BuildPages(ToolkitUI::Parent parent) {
  for (int page = 0; page < Shortcuts::PageCount; ++page) {
    toolkit.Button(parent, Concat(page + 1), [this, page] { shortcuts.page = page; },
                   {.name = Concat("shortcut-assign-page-", page), .classes = "shortcut-assign-page"})
        ->ToggleClass("selected", page == shortcuts.page);
  }
  toolkit.Button(parent, Concat(L::T("Убрать"), " · ", assignSlot % Shortcuts::PageSize + 1), [this] { shortcuts.Remove(assignSlot); },
                 {.name = "shortcut-assign-remove", .classes = "shortcut-assign-remove",
                  .enabled = slot.Online() && slot.Bag().FindShortcut(assignSlot), .hint = L::T("Убрать из выбранной ячейки")});
}

void AssignmentPage::BuildSkills(ToolkitUI::Parent parent) {
  const std::vector<KnownSkill> skills = SkillsOfKind(slot.Bag(), /*passive=*/false);
  if (skills.empty()) return void(ToolkitUI::EmptyState(parent, L::T("Активных навыков нет"), "book"));
  grid.Build(parent, "shortcut-assign-grid", int(skills.size()), [this, skills](ToolkitUI::Parent row, int index) {
    const KnownSkill& skill = skills[index];
    const Ref<Element> entry = row->Add<ui::Button>();
    Offer(entry, Concat("assign-skill-", skill.id), !skill.disabled, {ShortcutKind::Skill, skill.id});
    items.Picture(entry, IconKey::Skill(skill.id, skill.level, skill.subLevel), "item-image");
    toolkit.Tip(entry, [this, skill] { return items.tooltips.Skill(skill); },
                {.build = {.content = [this, skill](Ref<Element> content) { BuildSkillRequirement(slot, content, skill); }}});
  });
}

void AssignmentPage::BuildItems(ToolkitUI::Parent parent) {
  const std::vector<Snapshot<InventoryItem>> owned = SortedItems(slot.Bag());
  if (owned.empty()) return void(ToolkitUI::EmptyState(parent, L::T("Инвентарь пуст"), "bag"));
  grid.Build(parent, "shortcut-assign-grid", int(owned.size()), [this, owned](ToolkitUI::Parent row, int index) {
    const InventoryItem& item = *owned[index];
    const Ref<ui::Button> entry = items.Cell(row, item, item.count > 1 ? ShortCount(item.count) : "");
    Offer(entry, Concat("assign-item-", item.objectId), item.count > 0 && ItemUsable(item), {ShortcutKind::Item, item.objectId});
    entry->AddClass(Concat("item-of-", item.itemId));
    entry->ToggleClass("equipped", item.equipped);
  });
}

void AssignmentPage::Offer(const Ref<Element>& entry, std::string_view name, bool usable, Choice choice) {
  entry->SetName(name);
  entry->AddClass("item-cell inventory-grid-cell shortcut-assign-entry");
  entry->SetEnabled(usable && slot.Online());
  entry->On<Click>([this, choice] {
    GameAudioSettings::Click();
    toolkit.HideTooltip();
    waiting.reset();
    AssignShortcut(choice);
  });
}

// The cell shows it when the server has answered.
void AssignmentPage::AssignShortcut(Choice choice) {
  KnownSkill skill;  // an item has no levels
  if (choice.kind == ShortcutKind::Item) {
    const InventoryItem* item = slot.Bag().FindItem(choice.id);
    if (!item || !ItemUsable(*item)) return;
  } else {
    const KnownSkill* known = slot.Bag().FindSkill(choice.id);
    if (!known || !known->IsUsable()) return;
    skill = *known;
  }
  slot.Run([choice, skill, index = assignSlot](GameSession& session) {
    return senders::RegisterShortcut(session, choice.kind, index, choice.id, skill.level, skill.subLevel);
  }).Detach();
}

}  // namespace orvessa
