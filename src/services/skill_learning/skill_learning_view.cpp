#include <algorithm>

#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "services/skill_learning/skill_learning_window.h"
#include "state/inventory/inventory_skills_store.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {

using Parent = ToolkitUI::Parent;

WindowFrame SkillAcquisitionWindow::Frame() const {
  return {.title = L::T("Пассивный баффер"),
          .sheet = "MobileInterface/SkillLearning",
          .name = "npc-skill-acquisition-service"};
}

std::vector<SkillAcquisitionWindow::Terms> SkillAcquisitionWindow::Rows() const {
  std::vector<Terms> rows;
  const Snapshot<SkillDetails>& details = store.Details();
  if (details && details != staleDetails && !store.FindOffer(details->skillId, details->level))
    rows.push_back(TermsOf(*details));
  for (const SkillOffer& offer : store.Offers()) rows.push_back(TermsOf(offer));
  return rows;
}

void SkillAcquisitionWindow::ChooseFirst() {
  const std::vector<Terms> rows = Rows();
  choseFirst = !rows.empty();
  if (rows.empty() || std::ranges::any_of(rows, [this](const Terms& row) { return IsSelected(row); })) return;
  const auto payable = std::ranges::find_if(rows, [this](const Terms& row) { return Affordable(row); });
  const Terms& first = payable == rows.end() ? rows.front() : *payable;
  selected = {first.skillId, first.level};
}

void SkillAcquisitionWindow::Build(const ToolkitWindow& window) {
  const std::vector<Terms> rows = Rows();
  if (rows.empty()) {
    ToolkitUI::EmptyState(window.body, L::T("Нет доступных навыков"), "book");
    return;
  }
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns skill-learning-layout");
  const Ref<Element> side = ToolkitUI::Box(columns, "commerce-available skill-learning-side");
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll");
  list->SetName("npc-skill-scroll");
  for (const Terms& row : rows) SkillOfferRow(list, row, IsSelected(row));
  const Ref<Element> stage = ToolkitUI::Box(columns, "commerce-offers skill-learning-stage");
  const auto chosen = std::ranges::find_if(rows, [this](const Terms& row) { return IsSelected(row); });
  if (chosen == rows.end()) {
    ToolkitUI::EmptyState(stage, L::T("Выберите навык"), "book");
  } else {
    BuildChosen(stage, *chosen);
  }
}

void SkillAcquisitionWindow::SkillOfferRow(Parent list, const Terms& terms, bool chosen) {
  const Ref<ui::Button> row = slot.toolkit.Button(
      list, "", [this, id = terms.skillId, level = terms.level] { selected = {id, level}; },
      {.name = Concat("npc-skill-row-", terms.skillId, '-', terms.level), .classes = "row commerce-item-row"});
  row->RemoveClass("dialog-action");
  row->ToggleClass("commerce-chosen", chosen);
  slot.items.SkillIcon(row, terms.skillId, terms.level);
  const Ref<Element> text = ToolkitUI::Box(row, "commerce-item-text");
  ToolkitUI::Text(text, slot.items.labels.Skill(terms.skillId, terms.level), "commerce-item-name");
  ToolkitUI::Text(text, L::F("{0} уровень", terms.level), "commerce-item-count");
  const std::string price = terms.CostsSkillPoints() ? (terms.cost > 0 ? "SP " + CompactAmount(terms.cost) : "")
                            : terms.final            ? CompactAmount(terms.cost) + L::T(" репутации клана")
                                                     : L::T("Стоимость уточняется");
  ToolkitUI::Text(row, price, "commerce-price")->ToggleClass("commerce-short", !PointsSuffice(terms));
  slot.toolkit.Tip(row, [this, known = KnownSkill{.id = terms.skillId, .level = std::uint16_t(terms.level)}] {
    return slot.items.tooltips.Skill(known);
  });
}

void SkillAcquisitionWindow::BuildChosen(Parent stage, const Terms& terms) {
  stage->SetName("npc-skill-chosen");
  const Ref<Element> scroll = ToolkitUI::Scroll(stage, "commerce-scroll");
  const Ref<Element> head = ToolkitUI::Box(scroll, "row skill-learning-head");
  slot.items.SkillIcon(head, terms.skillId, terms.level);
  ToolkitUI::Text(head,
                  Concat(slot.items.labels.Skill(terms.skillId, terms.level), " - ", L::F("{0} уровень", terms.level)),
                  "commerce-heading skill-learning-name");
  std::string description = slot.items.tooltips.SkillDescription(terms.skillId, terms.level);
  std::ranges::replace(description, '\n', ' ');
  description = Replace(description, "  ", " ");
  if (!description.empty()) ToolkitUI::Text(scroll, description, "skill-learning-text");

  ToolkitUI::Text(scroll, L::T("Нужно"), "section");
  const auto items = [&](bool money) {
    if (!terms.requirements) return;
    for (const SkillRequirement& item : *terms.requirements) {
      if ((item.itemId == OstraItemId) == money)
        SkillPriceLine(scroll, slot.items.labels.Item(item.itemId), ServiceItemCount(Bag(), item.itemId), item.count,
                       item.itemId);
    }
  };
  items(/*money=*/true);
  if (!terms.CostsSkillPoints()) {
    ToolkitUI::Text(scroll,
                    terms.final ? CompactAmount(terms.cost) + L::T(" репутации клана") : L::T("Стоимость уточняется"),
                    "skill-learning-text");
  } else if (terms.cost > 0) {
    SkillPriceLine(scroll, "SP", SkillPoints().value_or(terms.cost), terms.cost);
  }
  items(/*money=*/false);

  const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions");
  SetSubject(
      slot.toolkit.Request(
          actions, L::T("Изучить навык"), [this, id = terms.skillId, level = terms.level] { return Learn(id, level); },
          {.name = "npc-skill-learn",
           .kind = ButtonKind::Confirm,
           .enabled = !wait.Pending() && AcquireType::IsKnown(terms.acquireType) && Affordable(terms)}),
      Concat(terms.skillId, '-', terms.level));
}

// Adds a line with the owned and the needed amount.
void SkillAcquisitionWindow::SkillPriceLine(Parent parent, std::string_view name, std::int64_t owned,
                                            std::int64_t needed, std::int32_t itemId) {
  const Ref<Element> line = ToolkitUI::Box(parent, "row skill-learning-price");
  if (itemId > 0) {
    slot.items.Picture(line, itemId, "skill-learning-price-icon");
    slot.toolkit.Tip(line, [this, itemId] { return slot.items.tooltips.CatalogItem(itemId); }, {.showOnTap = true});
  }
  ToolkitUI::Text(line, name, "grow skill-learning-price-name");
  ToolkitUI::Text(line, Concat(ServiceAmount(owned), " / ", ServiceAmount(needed)), "commerce-price")
      ->ToggleClass("commerce-short", owned < needed);
}

}  // namespace orvessa
