/*
 * Shows the character's skills as a grid of cells, with one tab for active and one for passive
 * skills. Build picks the skills of the open tab and gives the grid a copy of them; the grid has
 * BuildCell fill its cells, and BuildCell attaches a card to the cell. The card's icon, content
 * and footer come from callbacks that run later, so they hold the skill by value. The flag passive
 * carries the choice of tab from the tab callback to the next Build.
 */
#include "inventory/skills/skills_page.h"

#include <algorithm>

#include "data/tables/item_tables.h"
#include "measure/stall_stage_log.h"
#include "protocol/localization.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {

std::vector<KnownSkill> SkillsOfKind(const InventorySkillsStore& bag, bool passive) {
  std::vector<KnownSkill> matched;
  for (const auto& [id, skill] : *bag.Skills()) {
    if (skill.passive == passive) matched.push_back(skill);
  }
  std::ranges::sort(matched, {}, &KnownSkill::id);
  return matched;
}

static void BuildSkillRequirement(PanelSlot& slot, ToolkitUI::Parent content, const KnownSkill& skill) {
  constexpr double NameSeconds = 0.1;
  const auto cost = SkillItemCatalog::Find(skill.id, skill.level);
  // A skill that costs no item gets no line: the table has no entry for it, or the entry has an
  // item id or a count of 0 or less.
  if (!cost || cost->itemId <= 0 || cost->count <= 0) return;
  // Compared once, when the card's content is built. The timer below renews the name alone, so the
  // met or missing style stays as it was.
  const bool met = ServiceItemCount(slot.Bag(), cost->itemId) >= cost->count;
  const Ref<Label> line =
      ToolkitUI::Text(content, "", Concat("tooltip-requirement tooltip-requirement-", met ? "met" : "missing"));
  auto name = [&labels = slot.windows.items.labels, line, cost, isFinal = false]() mutable {
    if (isFinal) return;
    const GameLabel label = labels.TryItem(cost->itemId);
    isFinal = label.isFinal;
    line->SetText(Concat(L::T("Требуется: "), label.name, " x", cost->count));
  };
  // Must run before Every takes the callback: a name that is final at once is then marked so in
  // the timer's copy too, and the timer has nothing left to do.
  name();
  line->Every(NameSeconds, name);
}

void AttachSkillCard(PanelSlot& slot, const Ref<Element>& target, const KnownSkill& skill, TipOptions options) {
  ItemViews& items = slot.windows.items;
  options.build.icon = [&items, skill](Ref<Element> box) {
    items.Icon(box, IconKey::Skill(skill.id, skill.level, skill.subLevel));
  };
  options.build.content = [&slot, skill](Ref<Element> content) { BuildSkillRequirement(slot, content, skill); };
  slot.windows.toolkit.Tip(target, [&items, skill] { return items.tooltips.Skill(skill); }, std::move(options));
}

WindowFrame SkillsPage::Frame() const {
  return {.title = L::T("Навыки"), .name = "panel-skills", .classes = "skills-window"};
}

void SkillsPage::Build(const ToolkitWindow& window) {
  const auto stall = StallStageLog::Begin("ui.skills.build", "sync", Concat("skills=", slot.Bag().Skills()->size()));
  toolkit.Tabs(window.body, {L::T("Активные"), L::T("Пассивные")}, passive, [this](int tab) {
    passive = tab == 1;
    grid.ResetScroll();
  });
  auto filter = StallStageLog::Begin("ui.skills.filter", "sync",
                                     Concat("candidates=", slot.Bag().Skills()->size(), " search=False"));
  const std::vector<KnownSkill> matched = SkillsOfKind(slot.Bag(), passive);
  // Ended by hand, or the filter stage would last until Build returns and count the rows as well.
  filter.Dispose();
  const auto rows = StallStageLog::Begin("ui.skills.rows", "sync", Concat("matched=", matched.size()));
  if (matched.empty()) {
    // An empty tab has two meanings. With 12 active skills and no passive one, the passive tab
    // says that there are none; with an empty store it says that the server has not sent them yet.
    ToolkitUI::EmptyState(ToolkitUI::Box(window.body, "grow inventory-grid-empty"),
                          slot.Bag().Skills()->empty() ? L::T("Сервер ещё не передал навыки") : L::T("Навыков нет"),
                          "book");
    return;
  }
  grid.Build(window.body, "skills-virtual-list", int(matched.size()),
             [this, matched](ToolkitUI::Parent row, int index) { BuildCell(row, matched[index]); });
}

void SkillsPage::BuildCell(ToolkitUI::Parent row, const KnownSkill& skill) {
  const Ref<ui::Button> cell = row->Add<ui::Button>();
  cell->SetName(Concat("skill-", skill.id));
  cell->AddClass("item-cell inventory-grid-cell skill-cell");
  cell->ToggleClass("disabled", skill.disabled);
  items.Picture(cell, IconKey::Skill(skill.id, skill.level, skill.subLevel), "item-image");
  AttachSkillCard(slot, cell, skill, {.showOnTap = true, .build = {.footer = [this, skill](Ref<Element> footer) {
                                                           BuildSkillTipActions(footer, skill);
                                                         }}});
}

void SkillsPage::BuildSkillTipActions(ToolkitUI::Parent footer, const KnownSkill& skill) {
  const Ref<Element> row = ToolkitUI::Box(footer, "row item-detail-buttons");
  if (!skill.passive && slot.placeOnBar) {
    toolkit.Button(row, L::T("На панель"), [this, id = skill.id] { slot.placeOnBar(ShortcutKind::Skill, id); },
                   {.name = "skill-assign", .kind = ButtonKind::Bright, .enabled = slot.Online() && !skill.disabled});
  }
  if (skill.enchantable && openSkillEnchantment) {
    const auto enchant = [this, skill] {
      toolkit.HideTooltip();
      return openSkillEnchantment(skill);
    };
    toolkit.Request(row, L::T("Улучшить"), enchant, {.name = "skill-enchant", .enabled = slot.Online()});
  }
  // A passive skill that cannot be enchanted leaves the row empty, so the footer is hidden.
  footer->Show(row->Count() > 0);
}

}  // namespace orvessa
