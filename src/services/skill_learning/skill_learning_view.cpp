/*
 * Draws the learnable skills as rows, each with a description, a learn button and a price. Build
 * turns offers and details into the same Terms, SkillOfferRow lays out one row, and BuildPrice
 * splits the cost into lines. Nothing here sends a request: the button calls Learn, which chooses
 * between asking for the details and learning.
 */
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

void SkillAcquisitionWindow::Build(const ToolkitWindow& window) {
  const Ref<Element> list = ToolkitUI::Scroll(window.body, "commerce-scroll");
  list->SetName("npc-skill-scroll");
  const Snapshot<SkillDetails>& details = store.Details();
  // Details get a row of their own only if no offer matches them. For a listed skill
  // TermsOf(offer) already takes over the details, so a second row would show it twice.
  if (details && details != staleDetails && !store.FindOffer(details->skillId, details->level))
    SkillOfferRow(list, TermsOf(*details));
  for (const SkillOffer& offer : store.Offers()) SkillOfferRow(list, TermsOf(offer));
  if (list->Count() == 0) ToolkitUI::EmptyState(list, L::T("Нет доступных навыков"), "book");
}

void SkillAcquisitionWindow::SkillOfferRow(Parent list, const Terms& terms) {
  const std::string id = Concat(terms.skillId, '-', terms.level);
  const Ref<Element> row = ToolkitUI::Box(list, "row commerce-deal-row npc-skill-row");
  row->SetName("npc-skill-row-" + id);
  // `requested` keeps its value after a wait has ended, so the match alone would leave the row
  // marked as pending.
  row->ToggleClass("npc-skill-row-pending", wait.Pending() && requested == SkillLevel{terms.skillId, terms.level});
  slot.items.SkillIcon(row, terms.skillId, terms.level);
  const Ref<Element> text = ToolkitUI::Box(row, "commerce-item-text");
  ToolkitUI::Text(text,
                  Concat(slot.items.labels.Skill(terms.skillId, terms.level), " - ", L::F("{0} уровень", terms.level)));
  std::string description = slot.items.tooltips.SkillDescription(terms.skillId, terms.level);
  // Line breaks become spaces first, so that "a\n\nb" turns into "a  b" and the next step can
  // shorten the gap.
  std::ranges::replace(description, '\n', ' ');
  description = Replace(description, "  ", " ");
  if (!description.empty()) ToolkitUI::Text(text, description, "commerce-item-count");

  const Ref<Element> side = ToolkitUI::Box(row, "npc-skill-side");
  // The action copies id and level, because `terms` refers to a temporary of Build that is gone
  // when the button is pressed.
  const Ref<ui::Button> learn = slot.toolkit.Request(
      side, L::T("Изучить навык"), [this, id = terms.skillId, level = terms.level] { return Learn(id, level); },
      {.name = "npc-skill-learn-" + id,
       .kind = ButtonKind::Primary,
       // Off until the price has arrived. If it does not arrive, Learn requests it again.
       .enabled = !wait.Pending() && AcquireType::IsKnown(terms.acquireType) && Affordable(terms) &&
                  (terms.requirements || !prefetch)});
  if (!terms.CostsSkillPoints()) SetSubject(learn, Concat(terms.final));  // the price has to be read first
  BuildPrice(ToolkitUI::Box(side, "row wrap npc-skill-price"), terms);
}

// The order is ostra first, then reputation or SP, then the other items, so the requirements are
// walked twice with opposite filters. An SP cost of 0 gets no line. Reputation is never marked as
// missing, since only SP and items are compared with what the player has.
void SkillAcquisitionWindow::BuildPrice(Parent price, const Terms& terms) {
  const auto items = [&](bool money) {
    if (!terms.requirements) return;
    for (const SkillRequirement& item : *terms.requirements) {
      if ((item.itemId == OstraItemId) == money) SkillRequirementLine(price, item);
    }
  };
  items(/*money=*/true);
  if (!terms.CostsSkillPoints()) {
    SkillPriceLine(price,
                   terms.final ? CompactAmount(terms.cost) + L::T(" репутации клана") : L::T("Стоимость уточняется"),
                   /*missing=*/false);
  } else if (terms.cost > 0) {
    SkillPriceLine(price, "SP " + CompactAmount(terms.cost), !PointsSuffice(terms));
  }
  items(/*money=*/false);
}

Ref<Element> SkillAcquisitionWindow::SkillPriceLine(Parent price, std::string_view text, bool missing,
                                                    std::int32_t itemId) {
  const Ref<Element> line = ToolkitUI::Box(price, "row npc-skill-price-part");
  if (itemId > 0) slot.items.Picture(line, itemId, "npc-skill-price-icon");
  ToolkitUI::Text(line, text)->ToggleClass("commerce-short", missing);
  return line;
}

// The line shows a shortened count and the tip the full one. `owned` is read once per build; Key
// holds the bag's revision, so a changed bag leads to a new build.
void SkillAcquisitionWindow::SkillRequirementLine(Parent price, const SkillRequirement& item) {
  const std::int64_t owned = ServiceItemCount(Bag(), item.itemId);
  const auto tip = [this, item, owned] {
    return TooltipText{.title = Concat(slot.items.labels.Item(item.itemId), " × ", ServiceAmount(item.count),
                                       L::T(" · в сумке: "), ServiceAmount(owned))};
  };
  slot.toolkit.Tip(SkillPriceLine(price, CompactAmount(item.count), owned < item.count, item.itemId), tip,
                   {.showOnTap = true});
}

}  // namespace orvessa
