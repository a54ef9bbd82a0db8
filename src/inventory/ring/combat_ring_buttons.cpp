/*
 * Turns the ring layout of the current character into buttons: which slots are visible, where they
 * lie, what their faces show and what a press does. Ring loads the layout on demand and returns
 * null without a player, so methods that read the layout call it first. Slots hold only a kind and
 * an id, which are looked up in the bag at each use, so a slot can name something the character no
 * longer has.
 */
#include "inventory/ring/combat_ring_buttons.h"

#include "inventory/actions/panel_actions.h"
#include "inventory/items/bag_rules.h"
#include "inventory/shortcuts/shortcuts.h"
#include "protocol/localization.h"
#include "ui/icons/action_icons.h"
#include "ui/icons/radial_icon.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

// The outer arc begins a little before the skin's first button.
constexpr float OuterLead = 15, OuterStep = 30, OuterStartWithoutSkin = 167;
constexpr double CountRefreshSeconds = 0.25;

}  // namespace

CombatRingLayout* CombatRingButtons::Ring() {
  const WorldEntity* player = slot.Player();
  if (!player) return nullptr;
  // Another character gets his own layout, and what was remembered for the last one is dropped:
  // the selected slot and the revisions behind the availability bits. A pointer returned earlier
  // then refers to the new layout.
  if (!ring || !ring->BelongsTo(player->objectId, player->name)) {
    ring = CombatRingLayout::Load(player->objectId, player->name);
    ringSelected = 0;
    availableAt = {-1, -1};
  }
  // Tried on each call while the starter is pending, since the bag's skill list may still be empty
  // at the first one.
  if (ring->StarterPending())
    ring->ApplyStarter(!slot.Bag().Skills()->empty(), slot.Bag().FindSkill(CombatRingLayout::StarterSkillId));
  return &*ring;
}

// The key contains only whether the ring's items are in the bag, so that loot causes no rebuild.
void CombatRingButtons::RingHudKey(ViewKey& key) {
  if (!Ring()) return;
  const std::pair now(slot.Bag().ContentRevision(), ring->Revision());
  // The slots are tested again only after the bag or the layout has changed. Each slot has one
  // bit: if just slots 0 and 2 are available, the value is 5.
  if (std::exchange(availableAt, now) != now) {
    availableSlots = 0;
    for (int index = 0; index < CombatRingLayout::Count; ++index)
      availableSlots |= unsigned(Available(ring->Item(index))) << index;
  }
  key.Add(slot.Player()->objectId, ring->Revision(), availableSlots, slot.Bag().SkillsRevision());
}

bool CombatRingButtons::RingSlotVisible(int index) {
  if (index == CombatRingLayout::Primary) return RingPrimaryAllowed();
  if (index < 0 || index >= CombatRingLayout::Count) return false;
  // Without a player each slot counts as one left to the skin.
  const CombatRingPresence presence = Ring() ? ring->Presence(index) : CombatRingPresence::Skin;
  // A slot left to the skin is visible if the skin has an angle for it: with five angles, slots 1
  // to 5. Beyond them a slot must have been added.
  return presence == CombatRingPresence::Skin ? index <= std::ssize(RingAngles())
                                              : presence == CombatRingPresence::Added;
}

CombatRingButtons::Arc CombatRingButtons::RingAngle(int index) const {
  const std::span<const float> angles = RingAngles();
  // Slot 1 takes the skin's first angle, so places are one less than slot numbers.
  const int place = index - 1, inSkin = int(angles.size());
  if (place >= 0 && place < inSkin) return {angles[place], 1};
  // Slots beyond the skin's angles continue on the outer arc. If the skin has five angles starting
  // at 170, slot 6 lies at 155 and slot 7 at 125. Without any angles, slot 1 lies at 167 and slot
  // 2 at 137.
  const float first = angles.empty() ? OuterStartWithoutSkin : angles.front() - OuterLead;
  return {first - OuterStep * float(std::max(0, place - inSkin)), OuterRingReach};
}

// The search starts at 1, so 0 clearly means that no slot is hidden.
int CombatRingButtons::FirstHiddenRingSlot() {
  for (int index = 1; index < CombatRingLayout::Count; ++index) {
    if (!RingSlotVisible(index)) return index;
  }
  return 0;
}

int CombatRingButtons::FirstVisibleRingSlot() {
  for (int index = 0; index < CombatRingLayout::Count; ++index) {
    if (RingSlotVisible(index)) return index;
  }
  // Here 0 is also the answer when no slot is visible.
  return 0;
}

// The ring names an item by its kind, and the bag may hold several of it. One that is not worn
// wins at once; a worn one is returned only if there is no other. Entries with a count of zero are
// skipped, and null means none is left.
const InventoryItem* CombatRingButtons::RingItem(std::int32_t itemId) const {
  const InventoryItem* worn = nullptr;
  for (const auto& [objectId, item] : *slot.Bag().Items()) {
    if (item->itemId != itemId || item->count <= 0) continue;
    if (!item->equipped) return item.get();
    if (!worn) worn = item.get();
  }
  return worn;
}

bool CombatRingButtons::Available(CombatRingSlot content) const {
  const InventorySkillsStore& bag = slot.Bag();
  switch (content.kind) {
    case CombatRingKind::Skill: return bag.FindSkill(content.id) && bag.FindSkill(content.id)->IsUsable();
    case CombatRingKind::Item: return RingItem(content.id);
    case CombatRingKind::Macro: return bag.Macros()->Find(content.id);
    // Actions and empty slots need nothing from the bag.
    default: return true;
  }
}

Ref<ui::Image> CombatRingButtons::RingIcon(ToolkitUI::Parent host) const {
  const Ref<RadialIcon> icon = ToolkitUI::Ignored(host->Add<RadialIcon>());
  icon->AddClass("hud-ring-icon");
  if (skin) icon->SetAlpha(skin->iconCenterAlpha, skin->iconRimAlpha);
  return icon->Source();
}

void CombatRingButtons::RingGlyph(ToolkitUI::Parent host, std::string_view kind) {
  ToolkitUI::Ignored(host->Add<ToolkitGlyph>(kind))->AddClass("hud-ring-glyph");
}

void CombatRingButtons::BuildCount(ToolkitUI::Parent host, std::int32_t itemId) const {
  const Ref<Label> label = ToolkitUI::Ignored(ToolkitUI::Text(host, "", "hud-ring-count"));
  const auto refresh = [this, label, itemId] {
    const InventoryItem* item = RingItem(itemId);
    // A single item, or none, shows no number.
    label->SetText(item && item->count > 1 ? ShortcutCount(item->count) : "");
  };
  refresh();
  // Counts are not part of the HUD's key, so the label looks the item up again on its own timer
  // and needs no rebuild.
  label->Every(CountRefreshSeconds, refresh);
}

bool CombatRingButtons::ConfigureRingFace(ToolkitUI::Parent host, CombatRingSlot content) {
  ItemViews& items = slot.windows.items;
  // False means that nothing was added to the host, so the caller can treat the slot as empty.
  if (content.Empty()) return false;
  host->ToggleClass("unavailable", !Available(content));
  if (content.kind == CombatRingKind::Skill) {
    items.Bind(RingIcon(host), slot.SkillIcon(content.id));
  } else if (content.kind == CombatRingKind::Item) {
    items.Bind(RingIcon(host), IconKey::Item(content.id));
    BuildCount(host, content.id);
  } else if (content.kind == CombatRingKind::Macro) {
    RingGlyph(host, "macro");
  } else if (const Ref<ui::Image> source = RingIcon(host); !ActionIcons::Configure(source, content.id)) {
    // RingIcon has already added the icon by the time Configure refuses the action. The source is
    // the image inside it, so its parent is removed before the glyph takes its place.
    source->Parent()->Remove();
    RingGlyph(host, "action");
  }
  return true;
}

std::string CombatRingButtons::RingSlotTitle(CombatRingSlot content) const {
  MobileGameLabels& labels = slot.windows.items.labels;
  switch (content.kind) {
    case CombatRingKind::Skill: {
      const KnownSkill* skill = slot.Bag().FindSkill(content.id);
      // A skill or macro missing from the bag is titled by its id, such as "Навык #5", so the slot
      // can still be told apart.
      return skill ? labels.Skill(skill->id, skill->level, skill->subLevel) : Concat(L::T("Навык #"), content.id);
    }
    case CombatRingKind::Item: return labels.Item(content.id);
    case CombatRingKind::Action: return PanelActions::ActionTitle(content.id);
    case CombatRingKind::Macro: {
      const Snapshot<GameMacro>* macro = slot.Bag().Macros()->Find(content.id);
      return macro ? (*macro)->name : Concat(L::T("Макрос #"), content.id);
    }
    default: return L::T("Пусто");
  }
}

void CombatRingButtons::UseRingSlot(int index) {
  if (!Ring() || !slot.Online()) return;
  const CombatRingSlot content = ring->Item(index);
  switch (content.kind) {
    case CombatRingKind::Skill: return shortcuts.UseSkill(content.id);
    case CombatRingKind::Action:
      // Actions and macros are wrapped in a temporary shortcut, so a press takes the same path as
      // one on the shortcut bar.
      return shortcuts.UseShortcut({.kind = ShortcutKind::Action, .id = content.id, .enabled = true});
    case CombatRingKind::Macro:
      return shortcuts.UseShortcut({.kind = ShortcutKind::Macro, .id = content.id, .enabled = true});
    case CombatRingKind::Item:
      // The remaining time is rounded up to whole seconds, so an item with 0.2 seconds left counts
      // as 1 and is not sent.
      if (const InventoryItem* item = RingItem(content.id); item && slot.ItemRemaining(*item) == 0)
        slot.SendUse(item->objectId);
      return;
    case CombatRingKind::None: return;
  }
}

Reuse CombatRingButtons::RingReuse(int index) {
  const CombatRingSlot content = Ring() ? ring->Item(index) : CombatRingSlot();
  const InventoryItem* item = content.kind == CombatRingKind::Item ? RingItem(content.id) : nullptr;
  const KnownSkill* skill = content.kind == CombatRingKind::Skill ? slot.Bag().FindSkill(content.id) : nullptr;
  // Actions, macros, empty slots and things missing from the bag report no reuse time.
  return item ? slot.reuse.ItemReuseLeft(*item) : skill ? slot.reuse.SkillReuseLeft(*skill) : Reuse();
}

void CombatRingButtons::OpenCombatRing(int index) {
  // A hidden slot is never selected. The choice is stored before the page is shown, and Show keeps
  // the page open if it already is, where Open would close it.
  ringSelected = RingSlotVisible(index) ? index : FirstVisibleRingSlot();
  slot.Show(PanelTab::CombatRing);
}

}  // namespace orvessa
