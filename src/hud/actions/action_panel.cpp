/*
 * Builds the HUD's optional bar of command buttons from the skin's layout and runs the command
 * behind each button. The bar is a wrapping box sized from the slot count; its buttons are cloned
 * from the skin's slot template, then given a face and, for shortcuts, a cooldown display. The
 * template's parts are looked up by name and may be absent. Presses end in RunHudCommand, which
 * shows failures as a tooltip.
 */
#include "hud/actions/action_panel.h"

#include <algorithm>

#include "engine/ui/template.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "settings/controls/control_settings.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

constexpr double CooldownSeconds = 0.2;

std::string_view DefaultHudGlyph(const HudSlot& slot) {
  constexpr std::pair<std::string_view, std::string_view> Glyphs[] = {
      {"inventory", "bag"},       {"skills", "book"},       {"actions", "action"}, {"macros", "macro"},
      {"menu", "menu"},           {"settings", "gear"},     {"Quests", "quest"},   {"Recipes", "recipe"},
      {"Chat", "chat"},           {"Residences", "attack"}, {"Map", "target"},     {"Mail", "mail"},
      {"PrivateStores", "trade"}, {"Clan", "crest"}};
  for (const auto& [name, glyph] : Glyphs) {
    if (name == slot.name) return glyph;
  }
  return slot.kind == HudCommandKind::Tab ? "crest" : "party";
}

// Compares the name with that of each value from 0 to Last, so the enum has to stay contiguous. An
// unknown name gives Closed.
GameWindowKind WindowNamed(std::string_view name) {
  for (int kind = 0; kind <= int(GameWindowKind::Last); ++kind) {
    if (NameOf(GameWindowKind(kind)) == name) return GameWindowKind(kind);
  }
  return GameWindowKind::Closed;
}

}  // namespace

void ActionPanel::BuildHudActionPanel(ToolkitUI::Parent layer) {
  const HudLayout& layout = c.hud.Layout();
  const int count = int(layout.slots.size());
  if (!layout.panelEnabled || count == 0) return;
  // The side flips only if the layout allows mirroring and the player is left-handed: a panel set
  // to the right then goes to the left.
  const bool atRight = layout.panelRight != (layout.panelMirror && ControlSettings::leftHanded());
  const float side = c.Compact() ? layout.compactSlotSize : layout.slotSize, step = side + layout.gap;
  // The line count is rounded up, and perLine must be at least 1. With slots of 48, a gap of 4, 5
  // per line and 7 slots, the step is 52, along is 260 and across is 2 lines, or 104.
  const float along = step * float(std::min(count, layout.perLine));
  const float across = step * float((count + layout.perLine - 1) / layout.perLine);
  // Further lines are added away from the screen edge that the panel is attached to.
  const bool reversed = layout.panelRow ? !layout.panelTop : atRight;

  const Ref<Element> panel = ToolkitUI::Ignored(ToolkitUI::Box(layer, "hud-action-panel"));
  panel->SetName("hud-action-panel");
  panel->ToggleClass("row", layout.panelRow);
  panel->Set(style::FlexWrap, reversed ? FlexWrap::WrapReverse : FlexWrap::Wrap)
      .Set(style::Width, layout.panelRow ? along : across)
      .Set(style::Height, layout.panelRow ? across : along)
      .Set(atRight ? style::Right : style::Left, layout.panelOffsetX)
      .Set(layout.panelTop ? style::Top : style::Bottom,
           c.Compact() ? layout.panelCompactOffsetY : layout.panelOffsetY);
  // Half the gap on both sides of a slot makes it take up exactly one step, which the panel's size
  // relies on.
  for (const HudSlot& slot : layout.slots)
    BuildHudSlot(panel, slot)->Set(style::Width, side).Set(style::Height, side).Set(style::Margin, layout.gap / 2);
}

Ref<Element> ActionPanel::BuildHudSlot(ToolkitUI::Parent panel, const HudSlot& slot) {
  // The count is read before the button is added, so the first slot is number 0. The slot is
  // captured by value and does not depend on the layout staying alive.
  const Ref<Element> button = ToolkitUI::HudButton(
      panel, "", [this, slot] { RunHudCommand(slot).Detach(); },
      {.name = Concat("hud-action-slot-", panel->Count()), .classes = "hud-action-slot", .hint = slot.label});
  button->RemoveClass("dialog-action");
  // Must come before the steps below, which search the button for the template's parts.
  c.hud.skin->slot->CloneInto(button);
  BuildFace(button, slot);
  if (const Ref<Label> label = button->Find<Label>("#label")) {
    label->SetText(slot.label);
    label->ToggleClass("no-label", slot.label.empty());
  }
  BindCooldown(button, slot);
  // Leaves the button itself as the sole pointer target, whatever the template contains.
  for (const Ref<Element>& part : button->FindAll()) part->SetPickable(part == button);
  return button;
}

// The first match wins: the layout's own glyph, the action's icon, the default glyph for tabs and
// windows, then the shortcut's picture. A shortcut without a picture gets a plus and the "empty"
// class.
void ActionPanel::BuildFace(const Ref<Element>& button, const HudSlot& slot) const {
  const Ref<Element> icon = button->Find("#icon"), face = icon ? icon : button;
  const auto addGlyph = [&](std::string_view kind) { face->Add<ToolkitGlyph>(kind)->AddClass("hud-action-glyph"); };
  if (!slot.glyph.empty()) return addGlyph(slot.glyph);
  if (slot.kind == HudCommandKind::Action) return PanelActions::ConfigureActionIcon(face, slot.id);
  if (slot.kind != HudCommandKind::Shortcut) return addGlyph(DefaultHudGlyph(slot));
  if (c.panel.shortcuts.ConfigureHudShortcut(face, slot.id)) return;
  addGlyph("plus");
  button->AddClass("empty");
}

void ActionPanel::BindCooldown(const Ref<Element>& button, const HudSlot& slot) const {
  const Ref<Element> shade = button->Find("#cooldown");
  if (!shade) return;
  shade->Show(false);
  if (slot.kind != HudCommandKind::Shortcut) return;
  const auto refresh = [this, shade, text = button->Find<Label>("#cooldown-text"), index = slot.id] {
    const int seconds = c.panel.shortcuts.HudShortcutCooldown(index);
    shade->Show(seconds >= 1);
    if (text) text->SetText(seconds >= 1 ? Concat(seconds) : "");
  };
  shade->Every(CooldownSeconds, refresh);
  // Fills in the state at once instead of after the first interval.
  refresh();
}

// The slot is taken by value because a coroutine may outlive its caller's arguments. The button
// detaches this task, so errors have to be caught here to reach the player.
Task<> ActionPanel::RunHudCommand(HudSlot slot) {
  if (!c.Entered()) co_return;
  try {
    switch (slot.kind) {
      case HudCommandKind::Action: co_await c.panel.actions.UsePanelAction(slot.id); break;
      case HudCommandKind::Shortcut: c.panel.shortcuts.UseHudShortcut(slot.id); break;
      case HudCommandKind::Tab:
        c.windows.Close();
        c.panel.OpenHudTab(slot.name);
        break;
      case HudCommandKind::Window:
        c.panel.Close();
        c.windows.Open(WindowNamed(slot.name));
        break;
    }
  } catch (const std::exception& error) {
    c.Toolkit().ShowTooltip(slot.label.empty() ? L::T("Действие") : slot.label, error.what(), c.document.root);
  }
}

}  // namespace orvessa
