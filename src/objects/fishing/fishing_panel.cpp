/*
 * Builds the HUD box for fishing: a status text, a button for the inventory and one that starts or
 * stops. A timer reads Fishing again and sets the box's visibility, the texts and whether the
 * toggle can be pressed. Both buttons share a tooltip, put together from the equipped items and
 * the learned skills in the inventory store.
 */
#include "objects/fishing/fishing_panel.h"

#include "engine/ui/controls.h"
#include "engine/ui/panels.h"
#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "ui/shell/interface_document.h"

namespace orvessa {
namespace {

constexpr std::array FishingSkills{1312, 1313, 1314, 1315};
constexpr int RightHand = 7, LeftHand = 8;
// Masks: an item matches if it has at least one of the bits, so 0x4000 alone is enough for a rod.
constexpr std::uint64_t RodParts = 0x0080 | 0x4000, BaitParts = 0x0100;
constexpr double RefreshSeconds = 0.25;

}  // namespace

// The callbacks made here keep a pointer to this panel, so it must outlive the elements.
void FishingPanel::BuildFishingContext(const Ref<Element>& parent) {
  ToolkitUI& toolkit = c.document.toolkit;
  const Ref<Element> box = ToolkitUI::Box(parent, "glass fishing-context");
  box->SetName("fishing-context");
  if (const auto sheet = c.engine.panels.LoadSheet("MobileInterface/CombatWorld")) box->AddSheet(sheet);
  const Ref<Label> status = ToolkitUI::Text(box, {}, "fishing-status");
  const Ref<Element> buttons = ToolkitUI::Box(box, "fishing-buttons");
  const Ref<ui::Button> equipment = ToolkitUI::HudButton(buttons, L::T("Удочка и наживка"),
                                                         [this] {
                                                           // Read at the press, so openInventory may be set
                                                           // after the box is built.
                                                           if (openInventory) openInventory();
                                                         },
                                                         {.name = "fishing-equipment"});
  // Whether the press starts or stops is decided at the press, not by the label, which can be up
  // to a refresh old.
  const Ref<ui::Button> toggle =
      toolkit.HudRequest(buttons, L::T("Рыбачить"), [this] { return fishing.RequestFishing(!fishing.Observed()); },
                         {.name = "fishing-toggle", .kind = ButtonKind::Primary});
  for (const Ref<ui::Button>& button : {equipment, toggle})
    toolkit.Tip(button, [this] { return TooltipText{L::T("Снаряжение для рыбалки"), FishingEquipmentText()}; });

  const auto refresh = [this, box, status, toggle] {
    const bool possible = fishing.Observed() || fishing.store.AtFishingWater();
    // While a request is pending the box stays, even away from the water, so that its status can
    // be read; the toggle is then disabled.
    const bool shown = fishing.MayAsk() && (possible || fishing.Asking());
    box->Show(shown);
    if (!shown) return;
    status->SetText(fishing.Status());
    toggle->SetText(fishing.Observed() ? L::T("Завершить") : L::T("Рыбачить"));
    SetSubject(toggle, fishing.Observed() ? "finish" : "begin");
    toggle->SetEnabled(possible && !fishing.Asking());
  };
  // Sets the first state at once instead of after the first interval.
  refresh();
  box->Every(RefreshSeconds, refresh);
}

// Looks in the slot first, but only if the equipment list belongs to the current player. If that
// gives no equipped item, it takes the first equipped one whose body part shares a bit with the
// mask; nullptr if there is none.
const InventoryItem* FishingPanel::Held(int slot, std::uint64_t bodyParts) const {
  const InventorySkillsStore& inventory = c.client.stores.inventorySkills;
  const EquippedSlot* worn =
      inventory.EquipmentOwner() == c.client.stores.world.PlayerId() ? inventory.Equipment()->Find(slot) : nullptr;
  if (const InventoryItem* item = worn ? inventory.FindItem(worn->objectId) : nullptr; item && item->equipped)
    return item;
  for (const auto& [id, item] : *inventory.Items()) {
    if (item->equipped && (item->bodyPart & bodyParts)) return item.get();
  }
  return nullptr;
}

std::string FishingPanel::FishingEquipmentText() {
  const InventoryItem *rod = Held(RightHand, RodParts), *bait = Held(LeftHand, BaitParts);
  // A skill known at level 0 does not count as learned.
  const auto learned = std::ranges::count_if(FishingSkills, [&](int id) {
    const KnownSkill* skill = c.client.stores.inventorySkills.FindSkill(id);
    return skill && skill->level > 0;
  });
  return L::F(
      "Нужны удочка, наживка и четыре рыболовных навыка (изучено {0}/4).\nПравая рука: {1}\nЛевая рука: {2}\nНаденьте "
      "удочку и наживку через инвентарь. Условия и расход наживки проверяет сервер.",
      learned, rod ? labels.Item(rod->itemId) : L::T("пусто"),
      bait ? Concat(labels.Item(bait->itemId), " · ", bait->count) : L::T("пусто"));
}

}  // namespace orvessa
