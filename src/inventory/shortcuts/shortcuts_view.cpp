#include <algorithm>
#include <cmath>

#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "inventory/items/bag_rules.h"
#include "inventory/items/item_card.h"
#include "inventory/shortcuts/shortcuts.h"
#include "inventory/skills/skills_page.h"
#include "protocol/localization.h"
#include "settings/stored.h"
#include "ui/toolkit/overlays/toolkit_cooldown_clock.h"
#include "ui/toolkit/overlays/toolkit_toggle_sheen.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

constexpr std::string_view RowsKey = "mobile.shortcut.rows";

std::string_view ShortcutGlyph(ShortcutKind kind) {
  using enum ShortcutKind;
  return kind == Macro ? "macro" : kind == Recipe ? "recipe" : kind == Bookmark ? "bookmark" : "action";
}

bool ToggleActive(const PlayerEffectsState& effects, std::int32_t skillId) {
  return std::ranges::any_of(*effects.Effects(), [skillId](const PlayerEffect& effect) { return effect.skillId == skillId && effect.durationSeconds < 0; });
}

// The face is the largest square in the middle of its cell.
void KeepSquare(const Ref<Element>& cell, const Ref<Element>& face) {
  cell->On<GeometryChanged>([cell, face] {
    const Rect room = cell->ContentRect();
    const float side = std::max(1.f, std::min(room.width, room.height));
    face->Set(style::Width, side).Set(style::Height, side);
  });
}

}  // namespace

struct Shortcuts::Face {
  KnownShortcut shortcut;
  Ref<ToolkitCooldownClock> clock;
  Ref<Label> countdown, count;
  std::int64_t shownSeconds = -1, shownCount = -1;
};

Shortcuts::Shortcuts(PanelSlot& slot) : slot(slot), rows(std::clamp(Prefs().GetInt(RowsKey, 1), 1, MaximumRows)) {}

void Shortcuts::ChangeRows(int delta) {
  rows = std::clamp(rows + delta, 1, MaximumRows);
  Prefs().Set(RowsKey, rows);
  Prefs().Save();
}

// Of the bag it holds only what lies on the bar, so that loot rebuilds nothing.
void Shortcuts::Key(ViewKey& key) const {
  const InventorySkillsState& bag = slot.Bag();
  key.Add(page, rows, bag.ShortcutsRevision(), bag.SkillsRevision());
  for (const auto& [index, shortcut] : *bag.Shortcuts()) {
    if (shortcut.kind == ShortcutKind::Item) key.Add(bag.FindItem(shortcut.id) != nullptr);
  }
}

void Shortcuts::Build(ToolkitUI::Parent parent) {
  const Ref<Element> stack = ToolkitUI::Box(parent, "shortcut-stack");
  stack->SetName("shortcut-stack");
  stack->AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/Inventory"));
  std::vector<Refresher> refreshers;
  for (int row = rows - 1; row >= 0; --row) refreshers.push_back(BuildRow(stack, (page + row) % PageCount, row == 0));
  stack->Every(RefreshSeconds, [refreshers] {
    for (const Refresher& refresh : refreshers) refresh();
  });
}

Shortcuts::Refresher Shortcuts::BuildRow(ToolkitUI::Parent stack, int rowPage, bool lowest) {
  const Ref<Element> row = ToolkitUI::Box(stack, "shortcut glass");
  ToolkitDecoration::Surface(row, "shortcut");
  row->SetName(Concat("shortcut-row-", rowPage));
  const Refresher refresh = BuildCells(row, rowPage, "shortcut-cell-", [this](int index) {
    if (const KnownShortcut* shortcut = slot.Bag().FindShortcut(index)) return UseShortcut(*shortcut);
    if (chooseFor) chooseFor(index);
  });
  const auto pager = [](ToolkitUI::Parent parent, std::string_view text, ToolkitUI::Press press, ButtonOptions options) {
    options.classes += " pager";
    ToolkitUI::HudButton(parent, text, std::move(press), options)->RemoveClass("dialog-action");
  };
  pager(row, "", [this] { ChangePage(-1); }, {.glyph = "back", .hint = L::T("Предыдущая страница")});
  const auto arrange = [this, rowPage] {
    page = rowPage;
    slot.Open(PanelTab::Shortcuts);
  };
  pager(row, Concat(rowPage + 1, '/', PageCount), arrange, {.classes = "shortcut-page"});
  pager(row, "", [this] { ChangePage(1); }, {.glyph = "next", .hint = L::T("Следующая страница")});
  const Ref<Element> controls = ToolkitUI::Box(row, "shortcut-row-controls");
  if (!lowest) return refresh;
  pager(controls, "−", [this] { ChangeRows(-1); }, {.name = "shortcut-remove-row", .enabled = rows > 1});
  pager(controls, "+", [this] { ChangeRows(1); }, {.name = "shortcut-add-row", .enabled = rows < MaximumRows});
  return refresh;
}

Shortcuts::Refresher Shortcuts::BuildCells(ToolkitUI::Parent row, int rowPage, std::string_view name, const std::function<void(int)>& tap) {
  std::vector<Face> faces;
  for (int index = rowPage * PageSize; index < (rowPage + 1) * PageSize; ++index) {
    const auto held = std::make_shared<bool>();  // the release of a press that has opened the card uses nothing
    const Ref<ui::Button> cell = ToolkitUI::HudButton(row, "", [=] { if (!*held) tap(index); }, {.name = Concat(name, index), .classes = "item-cell"});
    cell->On<PointerDown>([held] { *held = false; }, Phase::TrickleDown);
    const Ref<Element> face = ToolkitUI::Ignored(ToolkitUI::Box(cell, "shortcut-face"));
    KeepSquare(cell, face);
    const KnownShortcut* shortcut = slot.Bag().FindShortcut(index);
    if (!shortcut) {
      ToolkitUI::Ignored(face->Add<ToolkitGlyph>("plus"))->AddClass("shortcut-empty");
      continue;
    }
    cell->SetEnabled(shortcut->enabled);
    BuildPicture(face, *shortcut);
    AttachCard(cell, *shortcut, [held] { *held = true; });
    Refresh(faces.emplace_back(Face{*shortcut, face->Add<ToolkitCooldownClock>(),
                                    ToolkitUI::Ignored(ToolkitUI::Text(face, "", "cooldown-shade")),
                                    ToolkitUI::Ignored(ToolkitUI::Text(face, "", "badge count"))}));
  }
  return [this, faces = std::move(faces)]() mutable {
    for (Face& face : faces) Refresh(face);
  };
}

void Shortcuts::BuildPicture(ToolkitUI::Parent face, const KnownShortcut& shortcut) {
  ItemViews& items = slot.windows.items;
  if (shortcut.kind == ShortcutKind::Skill) {
    items.Picture(face, IconKey::Skill(shortcut.id, shortcut.level, shortcut.subLevel), "item-image");
    face->Add<ToolkitToggleSheen>([&effects = slot.windows.client.stores.playerEffects, id = shortcut.id] { return ToggleActive(effects, id); });
  } else if (shortcut.kind != ShortcutKind::Item) {
    ToolkitUI::Ignored(face->Add<ToolkitGlyph>(ShortcutGlyph(shortcut.kind)))->AddClass("shortcut-action");
  } else if (const InventoryItem* item = slot.Bag().FindItem(shortcut.id)) {
    items.Picture(face, item->itemId, "item-image");
  }
}

void Shortcuts::AttachCard(const Ref<Element>& cell, const KnownShortcut& shortcut, std::function<void()> opened) {
  const InventoryItem* item = shortcut.kind == ShortcutKind::Item ? slot.Bag().FindItem(shortcut.id) : nullptr;
  const KnownSkill* skill = shortcut.kind == ShortcutKind::Skill ? slot.Bag().FindSkill(shortcut.id) : nullptr;
  if (!item && !skill) return;
  TipOptions options{.selected = std::move(opened)};
  options.build.footer = [this, shortcut](Ref<Element> footer) {
    const InventoryItem* now = shortcut.kind == ShortcutKind::Item ? slot.Bag().FindItem(shortcut.id) : nullptr;
    if (now) BuildItemDetailFooter(slot, footer, *now);
    ToolkitUI::HudButton(ToolkitUI::Box(footer, "row item-detail-buttons"), L::T("Убрать"), [this, index = shortcut.index] { Remove(index); },
                         {.name = "shortcut-remove", .classes = "shortcut-remove-action", .enabled = slot.Online()});
  };
  MobileTooltipCatalog& tooltips = slot.windows.items.tooltips;
  if (skill) {
    options.build.content = [this, known = *skill](Ref<Element> content) { BuildSkillRequirement(slot, content, known); };
    return slot.windows.toolkit.Tip(cell, [&tooltips, known = *skill] { return tooltips.Skill(known); }, std::move(options));
  }
  const auto text = [this, &tooltips, last = *item] {
    const InventoryItem* now = slot.Bag().FindItem(last.objectId);
    return tooltips.Item(now ? *now : last);
  };
  slot.windows.toolkit.Tip(cell, text, std::move(options));
}

void Shortcuts::Refresh(Face& face) const {
  const Reuse reuse = ReuseLeft(face.shortcut);
  face.clock->Show(reuse.length > 0 ? float(std::min(1.0, reuse.left / reuse.length)) : 0);
  if (const auto seconds = std::int64_t(std::ceil(reuse.left)); std::exchange(face.shownSeconds, seconds) != seconds) {
    face.countdown->SetText(Concat(seconds));
    face.countdown->Show(seconds > 0);
  }
  const InventoryItem* item = face.shortcut.kind == ShortcutKind::Item ? slot.Bag().FindItem(face.shortcut.id) : nullptr;
  if (const std::int64_t count = item ? item->count : 0; std::exchange(face.shownCount, count) != count)
    face.count->SetText(count > 1 ? ShortCount(count) : "");
}

}  // namespace orvessa
