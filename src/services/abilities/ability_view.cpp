/*
 * Builds the ability window, its tip and its entry in the menu, and keeps them up to date. Build
 * makes the window's elements anew and stores their handles in `view`; the refresh methods then
 * change those elements in place from the snapshot, the pending points and the preset delay.
 * Cancelling drops pending points at once, while applying and resetting first pass through a
 * dialog, whose state in `dialog` outlives a build. Without a snapshot `view.slots` stays empty,
 * which the methods that touch slots take as a sign to return.
 */
#include <algorithm>
#include <cmath>

#include "engine/engine.h"
#include "engine/render/texture.h"
#include "engine/resources.h"
#include "engine/ui/panel.h"
#include "engine/ui/panels.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "services/abilities/ability_window.h"
#include "ui/menu/global_menu_bar.h"
#include "ui/toolkit/back_key.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

constexpr std::string_view Sheet = "MobileInterface/Ability";
// CellSize subtracts the gaps, gutter, head and chrome from the area before it divides the rest
// among the cells. CountShare is the font size of a slot's count relative to its cell.
constexpr float CellMinimum = 30, CellMaximum = 76, RowGap = 6, CellGap = 4, Gutter = 14, TreeHead = 24,
                TreeChrome = 10, CountShare = 0.24f;
// Frames run from 0 to 6, so a flash lasts 7 × 0.045 = 0.315 seconds.
constexpr int FlashFrames = 7, ShakeTicks = 10, MostShownInBadge = 99;
constexpr float CancelShake = 4;
constexpr double FlashSeconds = 0.045, ShakeSeconds = 0.03, PresetSeconds = 0.5;

// `color` becomes part of both a style class and the flash's picture names, so a new value needs
// matching styles and pictures.
struct TreeLook {
  const char *name, *color;
};
// The names are only marked for translation here; L::T translates them where they are shown.
constexpr TreeLook Trees[] = {{L::N("Берсерк"), "red"}, {L::N("Страж"), "blue"}, {L::N("Оракул"), "green"}};

// Trees are numbered from 1: tree 1 is Trees[0], and 0 would read before the array.
const TreeLook& LookOf(int tree) { return Trees[tree - 1]; }

// Takes the requirement of the first node found in the row, so the row's mark is right only if its
// nodes all require the same number of points.
int RowRequirement(int tree, int row) {
  for (int column = 1; column <= AbilityTree::Columns; ++column) {
    if (const int index = AbilityTree::At(tree, row, column); index >= 0)
      return AbilityTree::Nodes()[index].pointsRequired;
  }
  // A row without nodes requires nothing, and BuildTree leaves its mark blank.
  return 0;
}

// Leaves a label alone that already shows the text, as the refreshes repeat often with unchanged
// values.
void SetText(const Ref<Label>& label, std::string text) {
  if (label->Text() != text) label->SetText(std::move(text));
}

// Shows one frame and schedules the next. After the last frame, or at a missing picture, the layer
// is hidden and the chain ends.
void ShowFlash(const Ref<ui::Image>& layer, std::string_view color, int frame) {
  const Ref<Texture> picture =
      frame < FlashFrames
          ? Engine::Current().resources.Picture(Concat("MobileInterface/Ability/flash-", color, '-', frame))
          : nullptr;
  layer->SetSprite({picture});
  layer->Show(bool(picture));
  // The closure copies the view of `color`, not its characters, so the text must outlive the
  // flash. The literals in Trees do.
  if (picture) layer->After(FlashSeconds, [=] { ShowFlash(layer, color, frame + 1); });
}

// Moves the shell left on odd ticks and right on even ones, by less each time. An amplitude of 4
// gives -3.6, 3.2, -2.8 and so on; tick 10 gives 0, so the shell ends in its proper place.
void ShakeOnce(const Ref<Element>& shell, float amplitude, int tick) {
  const float aside = (1 - float(tick) / ShakeTicks) * amplitude;
  shell->Set(style::Translate, Offset{tick % 2 == 1 ? -aside : aside, 0});
  if (tick < ShakeTicks) shell->After(ShakeSeconds, [=] { ShakeOnce(shell, amplitude, tick + 1); });
}

}  // namespace

WindowFrame AbilityWindow::Frame() const {
  return {.title = L::T("Способности"),
          .sheet = std::string(Sheet),
          .name = "ability-window",
          .classes = "ability-window",
          .maxWidth = 1040};
}

// Resets `view` first, so that no handle, size or shown level of an earlier build is taken for a
// current one.
void AbilityWindow::Build(const ToolkitWindow& window) {
  view = {.shell = window.shell};
  if (!Snapshot()) {
    if (listRequested) {
      ToolkitUI::Loading(window.body);
    } else {
      ToolkitUI::EmptyState(window.body, L::T("Способности ещё не получены"), "star",
                            notice.empty() ? L::T("Откройте окно снова, когда персонаж будет в игре.") : notice);
    }
    return;
  }
  // BuildSlot writes to the slots by node index, so they must exist before the trees are built.
  view.slots.resize(AbilityTree::Count);
  const Ref<Element> main = ToolkitUI::Box(window.body, "ability-main");
  const Ref<Element> trees = ToolkitUI::Box(main, "row ability-trees");
  for (int tree = 1; tree <= AbilityTree::TreeCount; ++tree) BuildTree(trees, tree);
  // The cells get their size from here, once the layout has decided how much room the trees have.
  trees->On<GeometryChanged>([this](GeometryChanged& event) { FitAbilityCells({event.now.width, event.now.height}); });
  BuildBar(main);
  // A build during an open dialog has to make the dialog again, or `dialog` would go on blocking
  // the slots with nothing to close.
  if (dialog != Dialog::None) BuildDialog();
  RefreshAbilityView();
  // The request is cleared as it is read, so that the next build does not shake again.
  if (const float amplitude = std::exchange(shakeAtBuild, 0); amplitude > 0) Shake(amplitude);
  // The preset delay runs out by time alone, so the countdown and the buttons have to be polled.
  main->Every(PresetSeconds, [this] { RefreshAbilityPresets(); });
  // Build an open tip again, as its values have changed. It needs the slot's position, which the layout decides.
  main->Next([this, panel = window.shell->GetPanel()] {
    if (selected >= 0 && panel && panel->Root()->Find(".ability-tip")) ShowAbilityTip(selected);
  });
}

void AbilityWindow::BuildTree(Parent trees, int tree) {
  const Ref<Element> box = ToolkitUI::Box(trees, Concat("ability-tree ability-tree-", LookOf(tree).color));
  box->SetName(Concat("ability-tree-", tree));
  const Ref<Element> head = ToolkitUI::Box(box, "row ability-tree-head");
  ToolkitUI::Ignored(ToolkitUI::Box(head, Concat("ability-tree-icon ability-tree-icon-", tree)));
  ToolkitUI::Text(head, L::T(LookOf(tree).name), "ability-tree-name");
  view.treePoints[tree - 1] = ToolkitUI::Text(head, "", "ability-tree-points");
  const Ref<Element> grid = ToolkitUI::Box(box, "ability-grid");
  for (int row = 1; row <= AbilityTree::Rows; ++row) {
    // The reference is valid only until `view.rows` grows again, so nothing in this loop's body
    // may add another row.
    const Ref<Element>& line = view.rows.emplace_back(ToolkitUI::Box(grid, "row ability-row"));
    const int requirement = RowRequirement(tree, row);
    // Blank marks are stored too: RefreshAbilityView computes a mark's place from tree and row,
    // and a skipped one would shift all that follow.
    view.rowMarks.push_back(
        ToolkitUI::Text(line, requirement > 0 ? Concat(requirement) : std::string(), "ability-row-mark"));
    for (int column = 1; column <= AbilityTree::Columns; ++column) {
      if (const int index = AbilityTree::At(tree, row, column); index >= 0) {
        BuildSlot(line, index);
      } else {
        // Empty cells are resized along with the slots, which keeps the columns aligned.
        view.cells.push_back(ToolkitUI::Ignored(ToolkitUI::Box(line, "ability-cell ability-cell-empty")));
      }
    }
  }
}

// Makes the button for one node. Its state classes and its count are left to RefreshAbilityView,
// which must run afterwards.
void AbilityWindow::BuildSlot(Parent row, int index) {
  const AbilityNode& node = AbilityTree::Nodes()[index];
  const Ref<ui::Button> cell = row->Add<ui::Button>();
  cell->AddClass("ability-cell ability-slot");
  cell->SetName(Concat("ability-slot-", node.id));
  const auto layer = [&](std::string_view name) { return ToolkitUI::Ignored(ToolkitUI::Box(cell, name)); };
  layer("ability-slot-glow");
  slot.items.Picture(cell, IconKey::Skill(node.id, 1), "ability-slot-icon");
  layer("ability-slot-lock");
  const Ref<ui::Image> flash = ToolkitUI::Ignored(cell->Add<ui::Image>());
  flash->AddClass("ability-slot-flash");
  flash->Show(false);
  const Ref<Label> count = ToolkitUI::Ignored(ToolkitUI::Text(cell, "", "ability-slot-count"));
  if (node.prerequisiteId > 0) layer("ability-slot-arrow");
  // The slot is selected before its tip opens, because Build uses `selected` to reopen the tip
  // after a rebuild.
  cell->On<Click>([this, index] {
    if (dialog != Dialog::None) return;
    selected = index;
    RefreshAbilityView();
    ShowAbilityTip(index);
  });
  view.slots[index] = {cell, flash, count};
  // The same button is kept twice: by node index for its state, and among the cells for its size.
  view.cells.push_back(cell);
}

// Reset and apply only ask for confirmation, whereas cancel acts directly, since it touches
// nothing but the local pending points.
void AbilityWindow::BuildBar(Parent main) {
  const Ref<Element> bar = ToolkitUI::Box(main, "row ability-bar");
  for (int preset = 0; preset < 2; ++preset) {
    view.presets[preset] = slot.toolkit.Request(
        bar, preset == 0 ? "A" : "B", [this, preset] { return ChangePreset(preset); },
        {.name = preset == 0 ? "ability-preset-a" : "ability-preset-b", .classes = "ability-preset"});
  }
  view.presetDelay = ToolkitUI::Text(bar, "", "dim ability-preset-delay");
  const Ref<Element> spend = ToolkitUI::Box(bar, "row ability-spend");
  ToolkitUI::Text(spend, L::T("Можно потратить") + ":", "dim ability-spend-key");
  view.spendable = ToolkitUI::Text(spend, "", "ability-spend-value");
  ToolkitUI::Box(bar, "grow ability-bar-gap");
  view.reset = slot.toolkit.Button(bar, L::T("Сброс"), [this] { Ask(Dialog::Reset); },
                                   {.name = "ability-reset", .classes = "ability-action ability-reset"});
  const auto cancel = [this] {
    // The button's enabled state dates from the last refresh, so the conditions are tested again
    // at the click.
    if (PendingTotal() < 1 || Busy()) return;
    // The tip's level and requirements were computed with the pending points and would now be out
    // of date.
    slot.toolkit.HideTooltip();
    pending = {};
    Shake(CancelShake);
    RefreshAbilityView();
  };
  view.cancel = ToolkitUI::HudButton(bar, L::T("Отмена"), cancel,
                                     {.name = "ability-cancel", .classes = "ability-action ability-cancel"});
  view.apply = slot.toolkit.Button(
      bar, L::T("Применить"), [this] { Ask(Dialog::Apply); },
      {.name = "ability-apply", .kind = ButtonKind::Primary, .classes = "ability-action ability-apply"});
}

// Any dialog other than Reset gets the text for applying. The reset price is read from the
// snapshot, so there must be one; Build has checked that before it calls this.
void AbilityWindow::BuildDialog() {
  const Ref<Element> shade = ToolkitUI::Box(view.shell, "ability-dialog-shade");
  shade->SetName("ability-dialog");
  const Ref<Element> box = ToolkitUI::Box(shade, "ability-dialog-box");
  const bool reset = dialog == Dialog::Reset;
  ToolkitUI::Text(box,
                  reset ? L::F("За {0} SP можно сбросить все способности и вернуть очки.\nПродолжить?",
                               ServiceAmount(Snapshot()->resetSp))
                        : L::T("Выбранная способность будет получена. Продолжить?"),
                  "ability-dialog-text");
  if (reset) ToolkitUI::Text(box, Concat("SP : ", ServiceAmount(SkillPoints())), "dim ability-dialog-sp");
  const Ref<Element> actions = ToolkitUI::Box(box, "row commerce-actions ability-dialog-actions");
  // Changes only the state. The shade itself is not removed here; the next build leaves it out
  // because `dialog` is None.
  const auto close = [this] {
    dialog = Dialog::None;
    ++revision;
  };
  CloseBeforeWindow(slot.toolkit, shade, close);
  slot.toolkit.Request(
      actions, L::T("ОК"), [this] { return Confirm(); },
      {.name = "ability-dialog-ok", .kind = ButtonKind::Primary, .classes = "ability-dialog-ok", .enabled = Online()});
  slot.toolkit.Button(actions, L::T("Отмена"), close, {.name = "ability-dialog-cancel"});
}

// ---- Between rebuilds

float AbilityWindow::CellSize(Vec2 area) {
  // The width is split among the trees, then among the columns. With, say, 3 trees of 4 columns, a
  // width of 900 gives (300 - 10 - 14) / 4 - 4 = 65.
  const float across = (area.x / AbilityTree::TreeCount - TreeChrome - Gutter) / AbilityTree::Columns - CellGap;
  const float down = (area.y - TreeHead - TreeChrome) / AbilityTree::Rows - RowGap;
  // The smaller size fits both ways. In a very small area the minimum wins, and the grid then
  // needs more room than there is.
  return std::floor(Clamp(std::min(across, down), CellMinimum, CellMaximum));
}

void AbilityWindow::FitAbilityCells(Vec2 area) {
  // Written as a negation so that NaN, for which every such comparison is false, is turned away
  // along with empty areas.
  if (!(area.x > 0 && area.y > 0)) return;
  const float size = CellSize(area);
  // Resizing the cells can itself change the layout and raise the event again; an unchanged size
  // ends that cycle.
  if (std::exchange(view.cellSize, size) == size) return;
  for (const Ref<Element>& cell : view.cells) cell->Set(style::Width, size).Set(style::Height, size);
  for (const Ref<Element>& row : view.rows) row->Set(style::Height, size + RowGap);
  // A cell of 50 gets a font of 12; one of 30 would get 7 and is raised to 9, one of 76 would get
  // 18 and is lowered to 14.
  for (const SlotView& each : view.slots)
    each.count->Set(style::FontSize, Clamp(std::nearbyint(size * CountShare), 9.0f, 14.0f));
}

// Brings slots, tree points, row marks and buttons in line with the current state. May be called
// at any time, as it returns when the trees are not built.
void AbilityWindow::RefreshAbilityView() {
  if (view.slots.empty() || !view.shell || !Snapshot()) return;
  // These levels include pending points, so a slot unlocks as soon as the points planned for it
  // suffice. "learned" looks at the applied level alone.
  const AbilityTree::Levels levels = CurrentLevels();
  for (int i = 0; i < AbilityTree::Count; ++i) {
    const int maximum = AbilityTree::Nodes()[i].maxLevel;
    SlotView& shown = view.slots[i];
    shown.root->ToggleClass("locked", !AbilityTree::Unlocked(levels, i));
    shown.root->ToggleClass("learned", Applied(i) > 0);
    shown.root->ToggleClass("pending", pending[i] > 0);
    shown.root->ToggleClass("maxed", levels[i] >= maximum);
    shown.root->ToggleClass("selected", i == selected);
    // The exchange stores the new level and yields the old one, so the text is made only when the
    // level has changed.
    if (std::exchange(shown.shownLevel, levels[i]) != levels[i]) shown.count->SetText(Concat(levels[i], '/', maximum));
  }
  for (int tree = 1; tree <= AbilityTree::TreeCount; ++tree) {
    SetText(view.treePoints[tree - 1], Concat(AbilityTree::TreePoints(levels, tree), ' ', L::T("Очки")));
    // BuildTree adds the marks tree by tree and row by row, so row 3 of tree 2 is at Rows + 2.
    for (int row = 1; row <= AbilityTree::Rows; ++row)
      view.rowMarks[(tree - 1) * AbilityTree::Rows + row - 1]->ToggleClass(
          "open", AbilityTree::PointsAbove(levels, tree, row) >= RowRequirement(tree, row));
  }
  SetText(view.spendable, Concat(Spendable()));
  const bool changed = PendingTotal() > 0 && !Busy();
  view.apply->SetEnabled(changed);
  view.cancel->SetEnabled(changed);
  view.reset->SetEnabled(ResetOffered());
  RefreshAbilityPresets();
}

// Runs from the timer as well as from the full refresh, and therefore touches only what depends on
// the delay.
void AbilityWindow::RefreshAbilityPresets() {
  if (!view.presetDelay || !Snapshot()) return;
  const double left = presetReadyAt - Now();
  for (int preset = 0; preset < 2; ++preset) {
    const bool active = Snapshot()->preset == preset;
    view.presets[preset]->ToggleClass("selected", active);
    // The active preset stays enabled during the delay; only switching to the other one has to
    // wait.
    view.presets[preset]->SetEnabled(active || (left <= 0 && !Busy()));
  }
  // Rounded up, so that 0.2 seconds left still reads as 1 and the text vanishes only when the
  // delay is over.
  SetText(view.presetDelay, left > 0 ? Concat(int(std::ceil(left)), L::T(" с")) : std::string());
}

void AbilityWindow::Flash(int index) {
  if (!view.slots.empty() && view.slots[index].flash)
    ShowFlash(view.slots[index].flash, LookOf(AbilityTree::Nodes()[index].tree).color, 0);
}

// Starts at tick 1, so the first move is nine tenths of the amplitude.
void AbilityWindow::Shake(float amplitude) {
  if (view.shell) ShakeOnce(view.shell, amplitude, 1);
}

// ---- The tip, with buttons for adding and removing points

void AbilityWindow::ShowAbilityTip(int index) {
  if (view.slots.empty() || !view.slots[index].root) return;
  const AbilityNode& node = AbilityTree::Nodes()[index];
  // CanRemove and CanAdd are asked when the tooltip builds its footer, so the buttons' states hold
  // only until the points change.
  const auto footer = [this, index](Ref<Element> box) {
    box->AddClass("ability-tip-actions");
    // These buttons update the view in place.
    ToolkitUI::HudButton(box, "−", [this, index] { AddPoint(index, -1); },
                         {.name = "ability-minus", .classes = "ability-step", .enabled = CanRemove(index)});
    ToolkitUI::HudButton(
        box, "+", [this, index] { AddPoint(index, 1); },
        {.name = "ability-plus", .classes = "ability-step ability-step-plus", .enabled = CanAdd(index)});
  };
  const auto icon = [this, index, id = node.id](Ref<Element> box) {
    const Ref<Element> card = ToolkitUI::TooltipOf(box);
    card->AddSheet(Engine::Current().panels.LoadSheet(Sheet));
    // Build looks for this class to learn whether a tip is open; without it the tip would not come
    // back after a rebuild.
    card->AddClass("ability-tip");
    // An ability not yet learned has level 0 and shows the icon of level 1.
    slot.items.Bind(ToolkitUI::Ignored(box->Add<ui::Image>()), IconKey::Skill(id, std::max(1, Level(index))));
  };
  // The callbacks capture the index by value, so they do not depend on this call's locals if the
  // tooltip runs them later.
  slot.toolkit.ShowTooltip(
      slot.items.labels.Skill(node.id, 1), "", view.slots[index].root,
      {.footer = footer, .icon = icon, .content = [this, index](Ref<Element> box) { BuildTip(box, index); }});
}

void AbilityWindow::BuildTip(Parent card, int index) const {
  const AbilityNode& node = AbilityTree::Nodes()[index];
  const AbilityTree::Levels levels = CurrentLevels();
  const int level = levels[index];
  std::string heading = Concat(L::T("Ур"), ' ', level, '/', node.maxLevel);
  // The level already contains the pending points: 1 applied and 2 pending of 5 reads 3/5 with +2
  // behind it.
  if (pending[index] > 0) heading += L::F(" (+{0} не применено)", pending[index]);
  ToolkitUI::Text(card, heading, "ability-tip-level");

  const auto requirement = [&](std::string key, std::string value, bool met) {
    const Ref<Element> row = ToolkitUI::Box(card, "row ability-tip-req");
    ToolkitUI::Text(row, std::move(key) + " : ", "dim ability-tip-req-key");
    ToolkitUI::Text(row, value, "ability-tip-req-value")->ToggleClass("commerce-short", !met);
  };
  // A requirement of 0 means there is none, and its row is left out. The same goes for the
  // prerequisite below.
  if (node.pointsRequired > 0)
    requirement(L::T("Необходимые очки"), Concat(L::T(LookOf(node.tree).name), " (", node.pointsRequired, "P)"),
                AbilityTree::RowOpen(levels, index));
  if (node.prerequisiteId > 0)
    requirement(L::T("Необходимая способность"),
                Concat(slot.items.labels.Skill(node.prerequisiteId, 1), ' ', L::T("Ур"), node.prerequisiteLevel),
                AbilityTree::PrerequisiteMet(levels, index));

  // Explains why no point can be added. A locked ability is reported before a lack of points, and
  // one at its maximum gets no hint.
  if (dialog == Dialog::None && !Busy() && level < node.maxLevel) {
    if (!AbilityTree::Unlocked(levels, index)) {
      ToolkitUI::Text(card, L::T("Способность ещё закрыта: выполните требования выше."), "dim ability-tip-hint");
    } else if (Spendable() == 0) {
      ToolkitUI::Text(card, L::T("Свободных очков способностей нет."), "dim ability-tip-hint");
    }
  }
  // Lists all levels, so the player can compare them. At level 0 no row is marked as current.
  for (int each = 1; each <= node.maxLevel; ++each) {
    const Ref<Element> row = ToolkitUI::Box(card, "row ability-tip-row");
    row->ToggleClass("current", each == level);
    ToolkitUI::Text(row, Concat(L::T("Ур"), each), "ability-tip-level-title");
    std::string text = slot.items.tooltips.SkillDescription(node.id, each);
    if (text.empty()) text = L::T("Описание этого уровня отсутствует в клиенте.");
    ToolkitUI::Text(row, text, "ability-tip-level-text");
  }
}

// ---- The menu's entry

void AbilityWindow::BuildHud(Parent, Parent toolbar) {
  if (!toolbar) return;
  hudButton = GlobalMenuBar::AddButton(toolbar, "hud-ability", "star", L::T("Способности"),
                                       [this] { slot.Open(GameWindowKind::Ability); });
  hudButton->SetEnabled(Online());
  hudBadge = ToolkitUI::Ignored(ToolkitUI::Text(hudButton, "", "mail-unread-count"));
  hudBadge->SetName("hud-ability-count");
  // The free points are never below 0, so -1 makes the first update fill in the new badge whatever
  // their number.
  hudShown = -1;
  UpdateAbilityHudBadge();
}

void AbilityWindow::UpdateAbilityHudBadge() {
  if (!hudBadge) return;
  // Without a snapshot, or with a negative remainder, the badge counts 0 and is hidden.
  const int free = Snapshot() ? std::max(0, Snapshot()->Remaining()) : 0;
  if (std::exchange(hudShown, free) == free) return;
  // 99 is shown as it is, 100 as 99+.
  hudBadge->SetText(free > MostShownInBadge ? Concat(MostShownInBadge, '+') : Concat(free));
  hudBadge->Show(free > 0);
  hudButton->ToggleClass("ability-ready", free > 0);
}

}  // namespace orvessa
