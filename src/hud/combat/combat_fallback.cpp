/*
 * Draws the substitute combat controls and handles their presses in the same immediate-mode pass.
 * Draw first empties the areas it reports, then lays out the button cluster in a bottom corner,
 * and the target frame and cast bar report their own rectangles as they are drawn. The object
 * changes none of its own fields: what it shows is read through the shared context in each pass,
 * so nothing has to be kept in step between passes.
 */
#include "hud/combat/combat_fallback.h"

#include "data/labels/game_labels.h"
#include "engine/device/device.h"
#include "engine/gui/gui.h"
#include "engine/input/input.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "settings/controls/control_settings.h"
#include "state/combat/combat_store.h"
#include "ui/toolkit/mobile_ui_theme.h"
#include "windows/map/map_fallback.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;

// In GUI units. A safe area under 300 high gets the compact layout, and one under 240 also loses
// the cast bar, so a height of 260 is compact but still shows casts.
constexpr float CompactHeight = 300, LowestWithCastBar = 240, WidestPanel = 180;

// Wrapping is off because the rectangles here are one line high and Fitted compares the width of a
// single line.
gui::Style LineStyle(float fontSize, TextAlign align = TextAlign::MiddleLeft) {
  gui::Style style = Theme::Styles().label;
  style.fontSize = fontSize;
  style.align = align;
  style.wrap = false;
  return style;
}

// The skin's buttons are made for a window: over the world they need a background.
bool RoundButton(const Rect& rect, std::string_view sign, bool selected) {
  // Half the width as the radius turns the square rectangles passed here into discs.
  Theme::Rounded(rect, Theme::Panel, rect.width / 2);
  return Theme::IconButton(rect, sign, /*round=*/true, selected);
}

// Shortens the name, so that the suffix stays visible.
std::string Fitted(const gui::Gui& gui, std::string name, std::string_view suffix, const gui::Style& style,
                   float width) {
  // Each pass cuts the original name one unit shorter, not the text already cut, so no more than
  // one ellipsis appears. The loop stops at one unit, so in a very narrow space the result may
  // still be too wide.
  std::string text = Concat(name, suffix);
  for (int length = Length16(name); length > 1 && gui.Size(text, style).x > width;)
    text = Concat(Trim(Cut16(name, --length)), "…", suffix);
  return text;
}

}  // namespace

CombatFallback::CombatFallback(const CombatContext& context, const Rect& safeArea)
    : c(context), safe(safeArea), compact(safeArea.height < CompactHeight) {}

void CombatFallback::Cover(InterfaceAreas::Name area, const Rect& rect) const {
  c.ui.interfaceAreas.Cover(area, rect, c.engine.gui.scale);
}

void CombatFallback::Draw(bool wanted) const {
  // Clearing comes before the early return, so hidden controls leave no stale area behind. A part
  // that is not drawn in this pass, such as the bar without a cast, also stays cleared.
  for (const auto area : {InterfaceAreas::Combat, InterfaceAreas::Target, InterfaceAreas::Cast}) Cover(area, {});
  // The test for a player also covers DrawSmallButtons, which reads the running flag through that
  // pointer without a test of its own.
  if (!wanted || !c.Player() || c.ui.open.CoversWorld()) return;
  const Rect cluster = ActionLayout();
  Cover(InterfaceAreas::Combat, cluster);
  DrawMainButton(cluster);
  DrawSmallButtons(cluster);
  if (const auto* cast = c.combat.Casting(c.World().PlayerId())) DrawCast(*cast);
  if (const WorldEntity* target = c.Target()) DrawTarget(*target);
  if (!c.combat.CurrentNotice().empty()) DrawNotice(cluster);
}

Rect CombatFallback::ActionLayout() const {
  // Keeps 8 units from the edges. In a safe area of 640 by 280 at the origin, the compact cluster
  // starts at x 640 - 108 - 8 = 524 and y 280 - 68 - 8 = 204; for left-handed players x is 8.
  const Vec2 size = compact ? Vec2(108, 68) : Vec2(132, 132);
  return {ControlSettings::leftHanded() ? safe.x + 8 : safe.MaxX() - size.x - 8, safe.MaxY() - size.y - 8, size.x,
          size.y};
}

float CombatFallback::HeroWidth() const {
  // A theme width of 150 becomes 129 on a compact screen, while 120 would give 103.2 and is raised
  // to 112.
  return compact ? std::max(112.f, 0.86f * Theme::HeroWidth(safe)) : Theme::HeroWidth(safe);
}

Rect CombatFallback::CastLayout() const {
  if (safe.height < LowestWithCastBar) return {};
  const float x = safe.x + HeroWidth() + 20;
  // Fills the gap between the hero panel and the map preview, up to 180. With a hero width of 150
  // the bar starts at x 170; a preview at 400 leaves 222, so the bar is 180 wide.
  return {x, safe.y + 92, std::min(WidestPanel, MapFallback::PreviewLayout(safe).x - 8 - x), 25};
}

// Shows what a button does while it is held.
void CombatFallback::DrawHint(const Rect& button, std::string_view text) const {
  gui::Gui& gui = c.engine.gui;
  const Vec2 pixels = c.engine.input.Pointer();
  // The pointer is in pixels counted from the bottom, the button in GUI units counted from the
  // top. On a screen 1080 pixels high at scale 2, a pointer y of 300 becomes (1080 - 300) / 2 =
  // 390.
  if (!c.engine.input.Held(Key::MouseLeft) ||
      !button.Contains({pixels.x / gui.scale, (float(c.engine.device.facts.height) - pixels.y) / gui.scale}))
    return;
  const gui::Style style = LineStyle(11, TextAlign::MiddleCenter);
  const float width = gui.Size(text, style).x + 16;
  const Rect line{Clamp(button.Center().x - width / 2, safe.x, safe.MaxX() - width), button.y - 26, width, 22};
  Theme::Surface(line);
  gui.Text(line, text, style);
}

void CombatFallback::DrawMainButton(const Rect& cluster) const {
  CombatInteraction& combat = c.combat;
  const bool casting = combat.CastingOwn(), store = combat.StoreTarget(), friendly = combat.FriendlyNpc();
  const float size = compact ? 52 : 72;
  // A pending command disables the button even during a cast. Without one, a cast can be stopped
  // while a selection is still under way, but the other actions wait for the selection.
  c.engine.gui.enabled =
      !combat.CommandPending() && (casting || (!combat.Selecting() && (store || friendly || combat.CanAttack())));
  const Rect button{cluster.Center().x - size / 2, cluster.MaxY() - size, size, size};
  const bool pressed = RoundButton(button,
                                   casting             ? "stop"
                                   : store || friendly ? "chat"
                                                       : "attack",
                                   /*selected=*/false);
  // The flag belongs to the shared GUI object and would otherwise carry over to the small buttons.
  c.engine.gui.enabled = true;
  DrawHint(button, casting    ? L::T("Прервать навык")
                   : store    ? L::T("Открыть лавку")
                   : friendly ? L::T("Поговорить с NPC")
                              : L::T("Атаковать цель"));
  if (!pressed) return;
  // The cases keep the order used for the sign and the hint, so a press does what the button
  // showed.
  if (casting) return combat.CancelCast();
  if (store) return combat.InteractWithStore();
  friendly ? combat.Select(combat.TargetId()) : combat.Attack();
}

void CombatFallback::DrawSmallButtons(const Rect& cluster) const {
  const float size = compact ? 28 : 36;
  // `which` picks a corner by 0 or 1 on each axis. In the 132 square with buttons of 36, {1, 0}
  // lies 96 to the right and 0 down.
  const auto corner = [&](Vec2 which, std::string_view sign, std::string_view hint, bool selected = false) {
    const Vec2 at = cluster.Position() + which * (cluster.Size() - size);
    const Rect button{at.x, at.y, size, size};
    const bool pressed = RoundButton(button, sign, selected);
    DrawHint(button, hint);
    return pressed;
  };
  if (corner({0, 0}, "fire", L::T("Выбрать навык"))) c.panel.Open(PanelTab::Skills);
  if (corner({1, 0}, "run", L::T("Бег / шаг"), c.Player()->running)) c.combat.ToggleRun();
  if (corner({0, 1}, "potion", L::T("Предметы и зелья"))) c.panel.Open(PanelTab::Inventory);
  if (corner({1, 1}, "target", L::T("Следующая ближайшая цель"))) c.combat.NextTarget();
}

void CombatFallback::DrawCast(const CombatInteraction::CastVisual& cast) const {
  constexpr Color Gold{0.95f, 0.72f, 0.4f, 1};
  const Rect bar = CastLayout();
  if (bar.IsEmpty()) return;
  Cover(InterfaceAreas::Cast, bar);
  Theme::Surface(bar);
  // A cast whose end is not after its start counts as complete, which avoids a division by zero.
  // From 10 to 12 with the clock at 10.5, the bar is a quarter full; the clamp covers times
  // outside the cast.
  const double progress = cast.ends > cast.started ? (c.Now() - cast.started) / (cast.ends - cast.started) : 1;
  Theme::Rounded({bar.x + 3, bar.MaxY() - 5, (bar.width - 6) * Clamp(float(progress), 0, 1), 2}, Gold, 1);
  const gui::Style style = LineStyle(10);
  const std::string left = L::F(" · {0:0.0} с", std::max(0.0, cast.ends - c.Now()));
  c.engine.gui.Text(
      {bar.x + 4, bar.y, bar.width - 6, bar.height - 3},
      Fitted(c.engine.gui, MobileGameLabels().Skill(cast.skillId, cast.level), left, style, bar.width - 8), style);
}

void CombatFallback::DrawTarget(const WorldEntity& target) const {
  gui::Gui& gui = c.engine.gui;
  const float hero = HeroWidth();
  // The compact frame stands at the left, and the cast bar begins at least 8 units to its right.
  // The larger one stands beside the hero panel: with a hero width of 150, a safe width of 640
  // leaves 280, cut to 180, and one of 400 leaves 40, raised to 100.
  const Rect frame = compact
                         ? Rect{safe.x + 12, safe.y + 90, std::min(WidestPanel, hero), 34}
                         : Rect{safe.x + hero + 20, safe.y + 10, Clamp(safe.width - hero - 210, 100, WidestPanel), 47};
  Cover(InterfaceAreas::Target, frame);
  Theme::Surface(frame);
  const gui::Style style = LineStyle(12);
  std::string name = c.NameOf(target);
  if (name.empty()) name = L::F("Цель #{0}", target.objectId);
  // The 48 units held back are 6 before the name, 10 after it and 32 for the cross.
  gui.Text({frame.x + 6, frame.y + 2, frame.width - 48, 19}, Fitted(gui, name, {}, style, frame.width - 48), style);
  const Rect cross{frame.MaxX() - 32, frame.y, 32, 22};
  if (gui.Button(cross, "×", LineStyle(15, TextAlign::MiddleCenter))) c.combat.Clear();
  DrawHint(cross, L::T("Снять цель"));

  // A report of death from either the world or the combat store is enough. It is tested before the
  // maximum, so a dead target without known HP still reads as dead.
  const bool dead = target.dead || c.Stores().combat->target.Dead();
  if (dead || target.maxHp <= 0)
    return gui.Text({frame.x + 6, frame.y + 21, frame.width - 12, 19}, dead ? L::T("Мёртв") : L::T("HP неизвестно"),
                    style);
  Theme::Meter("HP", {frame.x + 6, frame.y + (compact ? 18 : 24), frame.width - 12, compact ? 12.f : 16.f}, target.hp,
               target.maxHp, {0.65f, 0.12f, 0.1f, 1});
}

void CombatFallback::DrawNotice(const Rect& cluster) const {
  // For left-handed players the cluster already stands at the left margin, so the line starts
  // there and not 100 units further left.
  const Rect line{std::max(safe.x + 8, cluster.x - 100), cluster.y - 32, std::min(230.f, safe.width - 16), 26};
  Theme::Surface(line);
  c.engine.gui.Text(line, c.combat.CurrentNotice(), LineStyle(11, TextAlign::MiddleCenter));
}

}  // namespace orvessa
