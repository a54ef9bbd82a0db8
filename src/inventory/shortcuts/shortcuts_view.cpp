/*
 * Builds the rows of the shortcut bar, their cells and the cards that open from them. Key decides
 * when the structure must be built anew, while a common timer updates what changes in between:
 * cooldowns, counts and the mark for automatic use. BuildCells is shared by the HUD rows and the
 * assignment page, which pass different tap handlers. Cells keep a copy of their shortcut for
 * drawing, but cards look the cell up again before they offer anything to do.
 */
#include <algorithm>

#include "inventory/actions/panel_actions.h"
#include "inventory/items/bag_rules.h"
#include "inventory/items/item_card.h"
#include "inventory/shortcuts/auto_use_switch.h"
#include "inventory/shortcuts/shortcuts.h"
#include "inventory/skills/skills_page.h"
#include "inventory/supplies/auto_supplies.h"
#include "protocol/localization.h"
#include "settings/stored.h"
#include "state/combat/player_effects.h"
#include "ui/toolkit/overlays/toolkit_auto_use_effect.h"
#include "ui/toolkit/overlays/toolkit_cooldown_clock.h"
#include "ui/toolkit/overlays/toolkit_toggle_sheen.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/ui_state.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr std::string_view RowsKey = "mobile.shortcut.rows";

std::string_view ShortcutGlyph(ShortcutKind kind) {
  using enum ShortcutKind;
  return kind == Item       ? "bag"  // one that has left it
         : kind == Macro    ? "macro"
         : kind == Recipe   ? "recipe"
         : kind == Bookmark ? "bookmark"
                            : "action";
}

// An effect with a negative duration counts as a toggle that is switched on; timed effects of the
// same skill do not.
bool ToggleActive(const PlayerEffectsStore& effects, std::int32_t skillId) {
  return std::ranges::any_of(*effects.Effects(), [skillId](const PlayerEffect& effect) {
    return effect.skillId == skillId && effect.durationSeconds < 0;
  });
}

// Keeps the face the largest square in the middle of its cell.
void KeepSquare(const Ref<Element>& cell, const Ref<Element>& face) {
  cell->On<GeometryChanged>([cell, face] {
    // A cell of 80 by 60 gets a face of 60 by 60. The side is at least 1, even before the cell has
    // a size.
    const Rect room = cell->ContentRect();
    const float side = std::max(1.f, std::min(room.width, room.height));
    face->Set(style::Width, side).Set(style::Height, side);
  });
}

}  // namespace

// What the timer needs to update one occupied cell. The last shown numbers start at -1, which no
// idle cooldown or missing item gives, so the first Refresh writes both labels.
struct Shortcuts::Face {
  KnownShortcut shortcut;
  Ref<Element> cell;
  Ref<ToolkitCooldownClock> clock;
  Ref<Label> countdown, count;
  std::int64_t shownSeconds = -1, shownCount = -1;
};

// The stored number of rows is limited as well: 0 becomes 1, and 9 becomes 4.
Shortcuts::Shortcuts(PanelSlot& slot, PanelActions& actions, MacroRunner& macros, AutoSupplies& supplies)
    : slot(slot),
      actions(actions),
      macros(macros),
      supplies(supplies),
      rows(std::clamp(Prefs().GetInt(RowsKey, 1), 1, MaximumRows)) {}

// Saves at once, so the number of rows is there at the next start. At either limit the value stays
// as it is.
void Shortcuts::ChangeRows(int delta) {
  rows = std::clamp(rows + delta, 1, MaximumRows);
  Prefs().Set(RowsKey, rows);
  Prefs().Save();
}

// The key contains only those items of the bag that are on the bar, so that loot causes no rebuild.
void Shortcuts::Key(ViewKey& key) const {
  const InventorySkillsStore& bag = slot.Bag();
  // The HUD editor is included because empty cells show sample skills while it is open.
  key.Add(page, rows, bag.ShortcutsRevision(), bag.SkillsRevision(), bag.MacroRevision(), slot.ui.open.hudEditor);
  for (const auto& [index, shortcut] : *bag.Shortcuts()) {
    // Only the presence of the item counts. Its number is left to Refresh, so using up one of many
    // does not rebuild the bar.
    if (shortcut.kind == ShortcutKind::Item) key.Add(bag.FindItem(shortcut.id) != nullptr);
  }
}

void Shortcuts::Build(ToolkitUI::Parent parent) {
  const Ref<Element> stack = ToolkitUI::Box(parent, "shortcut-stack");
  stack->SetName("shortcut-stack");
  AddInventorySheet(stack);
  std::vector<Refresher> refreshers;
  // Rows are added from top to bottom, so the lowest one, which shows the current page, comes
  // last. Page numbers wrap around: with page 8 and three rows, the order is 0, 9, 8.
  for (int row = rows - 1; row >= 0; --row) refreshers.push_back(BuildRow(stack, (page + row) % PageCount, row == 0));
  // One timer serves all rows, so their cells are updated in the same step.
  stack->Every(RefreshSeconds, [refreshers] {
    for (const Refresher& refresh : refreshers) refresh();
  });
}

// Builds one row: its cells, the page buttons and a box for the row controls. The page buttons of
// an upper row also change the common page, so the whole stack moves together.
Shortcuts::Refresher Shortcuts::BuildRow(ToolkitUI::Parent stack, int rowPage, bool lowest) {
  const Ref<Element> row = ToolkitUI::Box(stack, lowest ? "shortcut glass" : "shortcut shortcut-upper glass");
  ToolkitDecoration::Surface(row, "shortcut");
  row->SetName(Concat("shortcut-row-", rowPage));
  const Refresher refresh = BuildCells(row, rowPage, "shortcut-cell-", [this](int index) {
    // A tap on an empty cell asks for an object instead, if a callback is set. The cell is looked
    // up at the time of the tap.
    if (slot.Bag().FindShortcut(index)) return UseHudShortcut(index);
    if (chooseFor) chooseFor(index);
  });
  // The lowest row lies where windows have their buttons. If a press on such a button has closed the window, its
  // repetition must not turn the page with the player's skills.
  const auto pager = [lowest](ToolkitUI::Parent parent, std::string_view text, ToolkitUI::Press press,
                              ButtonOptions options) {
    if (lowest) options.kind = ButtonKind::Weighty;
    options.classes += " pager";
    ToolkitUI::HudButton(parent, text, std::move(press), options)->RemoveClass("dialog-action");
  };
  pager(row, "", [this] { ChangePage(-1); },
        {.name = "shortcut-previous", .glyph = "back", .hint = L::T("Предыдущая страница")});
  const auto arrange = [this, rowPage] {
    // Set before opening, so that the assignment page starts with the page of this row. The bar
    // then shows that page in its lowest row too.
    page = rowPage;
    slot.Open(PanelTab::Shortcuts);
  };
  pager(row, Concat(rowPage + 1, '/', PageCount), arrange, {.name = "shortcut-arrange", .classes = "shortcut-page"});
  pager(row, "", [this] { ChangePage(1); },
        {.name = "shortcut-next", .glyph = "next", .hint = L::T("Следующая страница")});
  const Ref<Element> controls = ToolkitUI::Box(row, "shortcut-row-controls");
  // Upper rows keep an empty controls box, and only the lowest one gets the buttons for adding and
  // removing rows.
  if (!lowest) return refresh;
  pager(controls, "−", [this] { ChangeRows(-1); }, {.name = "shortcut-remove-row", .enabled = rows > 1});
  pager(controls, "+", [this] { ChangeRows(1); }, {.name = "shortcut-add-row", .enabled = rows < MaximumRows});
  return refresh;
}

// Adds one button for each index of the page; page 2 with 12 cells covers 24 to 35. Occupied cells
// get a picture, a card, a clock and labels, and are entered in the list that the returned
// function updates. Empty cells are left out of that list.
Shortcuts::Refresher Shortcuts::BuildCells(ToolkitUI::Parent row, int rowPage, std::string_view name,
                                           const std::function<void(int)>& tap) {
  std::vector<Face> faces;
  for (int index = rowPage * PageSize; index < (rowPage + 1) * PageSize; ++index) {
    // Shared by the tap handler, the press handler and the card, which all outlive this loop step.
    const auto held = std::make_shared<bool>();  // releasing a press that has opened the card uses nothing
    const Ref<ui::Button> cell = ToolkitUI::HudButton(row, "",
                                                      [=] {
                                                        if (!*held) tap(index);
                                                      },
                                                      {.name = Concat(name, index), .classes = "item-cell"});
    // Cleared on the way down, at the start of a press, so that a card opened by an earlier press
    // does not block this one.
    cell->On<PointerDown>([held] { *held = false; }, Phase::TrickleDown);
    const Ref<Element> face = ToolkitUI::Ignored(ToolkitUI::Box(cell, "shortcut-face"));
    KeepSquare(cell, face);
    if (const KnownShortcut* shortcut = slot.Bag().FindShortcut(index)) {
      cell->SetEnabled(shortcut->enabled);
      BuildPicture(face, *shortcut);
      AttachCard(cell, *shortcut, [held] { *held = true; });
      if (shortcut->kind == ShortcutKind::Skill)
        face->Add<ToolkitToggleSheen>(
            [&effects = slot.Client().stores.playerEffects, id = shortcut->id] { return ToggleActive(effects, id); });
      // Refreshed immediately, so the cell does not show empty labels until the first tick of the
      // timer. The list may move its faces when it grows, but the reference is used only within
      // this statement.
      Refresh(faces.emplace_back(Face{*shortcut, cell, face->Add<ToolkitCooldownClock>(),
                                      ToolkitUI::Ignored(ToolkitUI::Text(face, "", "cooldown-shade")),
                                      ToolkitUI::Ignored(ToolkitUI::Text(face, "", "badge count"))}));
      // Reads the class that Refresh sets, so the supplies are not asked a second time.
      face->Add<ToolkitAutoUseEffect>([cell] { return cell->HasClass("auto-use"); });
    } else {
      BuildEmptyFace(face, index % PageSize);
    }
    ToolkitUI::Ignored(ToolkitUI::Text(face, Concat(index % PageSize + 1), "badge shortcut-index"));
  }
  // The function owns the faces and is mutable because Refresh records in them what was shown
  // last.
  return [this, faces = std::move(faces)]() mutable {
    for (Face& face : faces) Refresh(face);
  };
}

// While the HUD is being arranged, sample skills show what the bar will look like.
void Shortcuts::BuildEmptyFace(ToolkitUI::Parent face, int position) {
  const std::vector<KnownSkill> samples =
      slot.ui.open.hudEditor ? SkillsOfKind(slot.Bag(), /*passive=*/false) : std::vector<KnownSkill>();
  // With three samples, positions 0 to 2 show them and the rest show a plus. Outside the editor
  // the list is empty, so this applies to every empty cell.
  if (position >= std::ssize(samples))
    return ToolkitUI::Ignored(face->Add<ToolkitGlyph>("plus"))->AddClass("shortcut-empty");
  slot.windows.items.Icon(face, slot.SkillIcon(samples[position].id));
  // The class goes to the cell around the face, not to the face itself.
  face->Parent()->AddClass("hud-demo");
}

bool Shortcuts::ConfigureHudShortcut(ToolkitUI::Parent face, int index) {
  const KnownShortcut* shortcut = slot.Bag().FindShortcut(index);
  if (shortcut) BuildPicture(face, *shortcut);
  return shortcut;
}

// Skills use the level stored in the shortcut, so their picture does not depend on the skill being
// in the bag. An item needs its entry there, because the icon belongs to the item id and the
// shortcut holds only the object id.
void Shortcuts::BuildPicture(ToolkitUI::Parent face, const KnownShortcut& shortcut) {
  ItemViews& items = slot.windows.items;
  if (shortcut.kind == ShortcutKind::Skill) {
    items.Icon(face, IconKey::Skill(shortcut.id, shortcut.level, shortcut.subLevel));
  } else if (shortcut.kind == ShortcutKind::Action) {
    PanelActions::ConfigureActionIcon(face, shortcut.id);
  } else if (const InventoryItem* item = slot.Bag().FindItem(shortcut.id);
             item && shortcut.kind == ShortcutKind::Item) {
    items.Icon(face, IconKey::Item(item->itemId));
  } else {
    ToolkitUI::Ignored(face->Add<ToolkitGlyph>(ShortcutGlyph(shortcut.kind)))->AddClass("shortcut-action");
  }
}

// Objects that the client does not know have no card.
void Shortcuts::AttachCard(const Ref<Element>& cell, const KnownShortcut& shortcut, std::function<void()> opened) {
  const InventorySkillsStore& bag = slot.Bag();
  ToolkitUI& toolkit = slot.windows.toolkit;
  // The callback marks the press as held, which keeps the release from using the cell.
  TipOptions options{.selected = std::move(opened)};
  // The footer is made when the card asks for it, so it can follow changes since the cell was
  // built.
  options.build.footer = [this, shortcut](Ref<Element> footer) { BuildCardFooter(footer, shortcut); };
  if (shortcut.kind == ShortcutKind::Skill && bag.FindSkill(shortcut.id)) {
    AttachSkillCard(slot, cell, *bag.FindSkill(shortcut.id), std::move(options));
  } else if (shortcut.kind == ShortcutKind::Action) {
    PanelActions::AttachActionCard(toolkit, cell, shortcut.id, std::move(options));
  } else if (shortcut.kind == ShortcutKind::Macro && bag.Macros()->Find(shortcut.id)) {
    toolkit.Tip(
        cell, [macro = *bag.Macros()->Find(shortcut.id)] { return TooltipText{macro->name, macro->description}; },
        std::move(options));
  } else if (shortcut.kind == ShortcutKind::Item && bag.FindItem(shortcut.id)) {
    // The card shows the item's current state. If the item has left the bag while the cell is
    // still there, it falls back to the copy taken here.
    const auto text = [this, last = *bag.FindItem(shortcut.id)] {
      const InventoryItem* now = slot.Bag().FindItem(last.objectId);
      return slot.windows.items.tooltips.Item(now ? *now : last);
    };
    toolkit.Tip(cell, text, std::move(options));
  }
}

void Shortcuts::BuildCardFooter(ToolkitUI::Parent footer, const KnownShortcut& shortcut) {
  // The cell may have been emptied or filled with something else, so everything below uses the
  // current shortcut and not the one passed in.
  const KnownShortcut* now = slot.Bag().FindShortcut(shortcut.index);
  if (!now) return;
  AddInventorySheet(footer);
  if (now->kind == ShortcutKind::Skill || now->kind == ShortcutKind::Action) {
    // Passes on configureAutoSkill, which may be empty; the footer then has no button for
    // settings.
    BuildShortcutDetailFooter(slot, footer, *now, configureAutoSkill);
  } else if (const InventoryItem* item = now->kind == ShortcutKind::Item ? slot.Bag().FindItem(now->id) : nullptr) {
    BuildItemDetailFooter(slot, footer, *item);
    supplies.BuildItemShortcutAutoFooter(footer, now->index);
  }
  // Offered for any kind of shortcut, even one whose object is gone, so that such a cell can still
  // be cleared. It is disabled while offline, because removal needs the server.
  ToolkitUI::HudButton(
      ToolkitUI::Box(footer, "row item-detail-buttons"), L::T("Убрать"), [this, index = now->index] { Remove(index); },
      {.name = "shortcut-remove", .classes = "shortcut-remove-action", .enabled = slot.Online(), .glyph = "trash"});
}

// Runs ten times a second for an occupied cell, so labels are written only when their number has
// changed. The exchange stores the new number and compares the old one in a single step.
void Shortcuts::Refresh(Face& face) const {
  const Reuse reuse = ReuseLeft(face.shortcut);
  face.cell->ToggleClass("auto-use", slot.Online() && supplies.ShortcutAutomatic(face.shortcut));
  face.clock->Show(reuse.Fraction());
  if (const int seconds = reuse.WholeSeconds(); std::exchange(face.shownSeconds, seconds) != seconds) {
    face.countdown->SetText(Concat(seconds));
    // The countdown is hidden at 0, so a ready cell shows only its picture.
    face.countdown->Show(seconds > 0);
  }
  const InventoryItem* item =
      face.shortcut.kind == ShortcutKind::Item ? slot.Bag().FindItem(face.shortcut.id) : nullptr;
  // An item that is gone counts as 0. Neither 0 nor 1 is written out, so a stack that shrinks from
  // 2 to 1 loses its number.
  if (const std::int64_t count = item ? item->count : 0; std::exchange(face.shownCount, count) != count)
    face.count->SetText(count > 1 ? ShortcutCount(count) : "");
}

}  // namespace orvessa
