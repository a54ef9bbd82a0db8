/*
 * Builds the assignable slots around the action button and the profile chips, and keeps them
 * placed and their cooldowns counting. The constructor creates all the elements; after that,
 * geometry events of the block and the action button move the slots, and timers refresh the
 * cooldowns. What a slot holds, how it looks and what it does come from the shared ring object in
 * the panel. The slots are children of the combat block, but the chips sit directly in the HUD
 * layer, so they are held by an owner that removes them with this object.
 */
#include "hud/combat/combat_ring.h"

#include "engine/ui/template.h"
#include "hud/arrangement/hud_geometry.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "settings/controls/control_settings.h"
#include "ui/toolkit/overlays/toolkit_cooldown_clock.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

constexpr double CooldownSeconds = 0.1;
constexpr float ScreenMargin = 4, BesideShortcuts = 8, ShortcutRowHeight = 48;

}  // namespace

CombatRing::CombatRing(CombatContext& context, const Ref<Element>& combatBlock, const Ref<Element>& primaryButton)
    : c(context),
      ring(c.panel.ring),
      block(combatBlock),
      primary(primaryButton),
      profiles(ToolkitUI::Ignored(ToolkitUI::Box(c.document.hud, "hud-ring-profiles"))) {
  profiles->SetName("hud-ring-profiles");
  // Without a ring only the empty box for the chips exists: there are no slots, and PrimaryFace
  // stays null.
  if (!ring.Ring()) return;
  if (ring.RingAssigned(CombatRingLayout::Primary)) BuildCombatRingPrimary();
  // `ringEnabled` turns off the outer slots alone. The face of the action button and the chips do
  // not depend on it.
  for (int index = 1; c.hud.Layout().ringEnabled && index < CombatRingLayout::Count; ++index) {
    if (ring.RingSlotVisible(index)) BuildSlot(index);
  }
  BuildRingProfileBar();
  // Both are watched because the block supplies the origin of the slots and the button supplies
  // their centre and radius.
  for (const Ref<Element>& element : {block, primary}) element->On<GeometryChanged>([this] { PlaceCombatRing(); });
}

void CombatRing::BuildCombatRingPrimary() {
  primaryFace = ToolkitUI::Ignored(ToolkitUI::Box(primary, "hud-ring-primary-face"));
  primaryFace->SetName("hud-ring-primary");
  ring.ConfigureRingFace(primaryFace, ring.Ring()->Item(CombatRingLayout::Primary));
  primary->AddClass("hud-ring-primary");
  const Ref<Element> shade = ToolkitUI::Ignored(ToolkitUI::Box(primary, "hud-action-cooldown"));
  BindRingCooldown(shade, ToolkitUI::Ignored(ToolkitUI::Text(shade, {}, "hud-action-cooldown-text")),
                   CombatRingLayout::Primary);
}

void CombatRing::BuildSlot(int index) {
  const auto press = [this, index] {
    // Asked at the press and not at the build: a slot with nothing assigned opens the ring's
    // window for its index instead.
    ring.RingAssigned(index) ? ring.UseRingSlot(index) : OpenCombatRingWindow(index);
  };
  const Ref<Element> button =
      ToolkitUI::HudButton(block, {}, press, {.name = Concat("hud-ring-slot-", index), .classes = "hud-ring-slot"});
  c.hud.skin->slot->CloneInto(button);
  if (const Ref<Element> label = button->Find("#label")) label->AddClass("no-label");
  // The parts of the template are optional. Without an icon the button itself carries the face,
  // and without a cooldown element BindRingCooldown does nothing.
  const Ref<Element> icon = button->Find("#icon"), host = icon ? icon : button, shade = button->Find("#cooldown");
  if (shade) shade->Show(false);
  if (ring.ConfigureRingFace(host, ring.Ring()->Item(index))) {
    BindRingCooldown(shade, button->Find<Label>("#cooldown-text"), index);
  } else {
    button->AddClass("empty");
    host->Add<ToolkitGlyph>("plus")->AddClass("hud-action-glyph");
  }
  // Leaves the button as the one part that can be picked, so its children do not take the press.
  // This has to follow the steps that add the plus sign and the clock, or those would be missed.
  for (const Ref<Element>& part : button->FindAll()) part->SetPickable(part == button);
  c.hud.ArrangeWith(button);
  slots.push_back({index, button});
}

// The clock draws the shading; `shade` only carries the count.
void CombatRing::BindRingCooldown(const Ref<Element>& shade, const Ref<Label>& text, int index) {
  if (!shade) return;
  shade->Set(style::BackgroundColor, Transparent).Show(false);
  // Taking the index of `shade` puts the clock just before it, and so beneath the count.
  const auto clock = shade->Parent()->Insert(shade->Index(), Make<ToolkitCooldownClock>(/*round=*/true));
  // `shown` lives in the closure and holds the number now displayed, so the label changes only
  // when the whole second does. It starts at 0 to match the hidden shade. An infinite wait shows
  // no number, though the clock still gets its fraction.
  clock->Every(CooldownSeconds, [this, clock, shade, text, index, shown = 0]() mutable {
    const Reuse reuse = ring.RingReuse(index);
    clock->Show(reuse.Fraction());
    const int seconds = reuse.Running() && std::isfinite(reuse.left) ? reuse.WholeSeconds() : 0;
    if (std::exchange(shown, seconds) == seconds) return;
    shade->Show(seconds > 0);
    if (text) text->SetText(seconds > 0 ? std::to_string(seconds) : "");
  });
}

void CombatRing::PlaceCombatRing() const {
  const Rect button = LaidOut(primary), area = LaidOut(c.document.hud);
  // Before the first layout there is nothing to measure. A later geometry event calls this again.
  if (button.IsEmpty() || area.IsEmpty()) return;
  const HudLayout& layout = c.hud.Layout();
  const bool small = c.Compact() || c.Narrow();
  const float size = small ? layout.ringCompactSlotSize : layout.ringSlotSize;
  // At a reach of 1 this leaves exactly `gap` between the two edges. A button of 80, a slot of 50
  // and a gap of 6 give (80 + 50) / 2 + 6 = 71 between the centres.
  const float gap = small ? layout.ringCompactGap : layout.ringGap, radius = (button.width + size) / 2 + gap;
  ring.RingHudGeometry = {button.width, size, gap};

  // The factor of -1 flips both the angle and the slot's own offset to the other side of the
  // button.
  const Vec2 mirror(layout.ringMirror && ControlSettings::leftHanded() ? -1 : 1, 1), origin = LaidOut(block).Position();
  for (const auto& [index, slot] : slots) {
    const auto [degrees, reach] = ring.RingAngle(index);
    // Angles run counter-clockwise from the right, while y grows downwards, hence the minus: 90
    // degrees gives (0, -1), straight above the button.
    const Vec2 out(std::cos(glm::radians(degrees)), -std::sin(glm::radians(degrees)));
    const Vec2 wanted = origin + button.Center() + mirror * (out * radius * reach + ring.RingOffset(index));
    const float side = size * ring.RingScale(index), inset = side / 2 + ScreenMargin;
    // The centre is limited in the coordinates of the HUD layer and then turned back into a corner
    // within the block. A slot of 50 has an inset of 29, so in an area 400 wide its centre stays
    // between 29 and 371.
    const Vec2 corner = glm::max(Vec2(inset), glm::min(wanted, area.Size() - inset)) - origin - side / 2;
    slot->Set(style::Left, corner.x).Set(style::Top, corner.y).Set(style::Width, side).Set(style::Height, side);
  }
}

void CombatRing::OpenCombatRingWindow(int index) {
  if (c.windows.IsOpen()) c.windows.Close();
  ring.OpenCombatRing(index);
  c.ui.toolkitDirty = true;
}

void CombatRing::BuildRingProfileBar() {
  ToolkitUI::HudButton(profiles, {}, [this] { OpenCombatRingWindow(CombatRingLayout::Primary); },
                       {.name = "hud-ring-profile-gear",
                        .classes = "hud-ring-profile hud-ring-profile-gear",
                        .glyph = "gear",
                        .hint = L::T("Боевые кнопки и профили")});
  const CombatRingLayout& layout = *ring.Ring();
  // With a single profile there is nothing to switch, so the bar holds only the gear.
  for (int index = 0; layout.ProfileCount() > 1 && index < layout.ProfileCount(); ++index) {
    const auto choose = [this, index] {
      // Fetches the layout again at the press, since the one seen at the build may have been
      // replaced or be gone.
      if (CombatRingLayout* current = ring.Ring()) current->SwitchProfile(index);
    };
    ToolkitUI::HudButton(profiles, layout.ProfileName(index), choose,
                         {.name = Concat("hud-ring-profile-", index),
                          .classes = index == layout.ActiveProfile() ? "hud-ring-profile active" : "hud-ring-profile",
                          .hint = L::F("Профиль кнопок: {0}", layout.ProfileName(index))});
  }
  c.hud.ArrangeWith(profiles);
}

// Places the chips beside the shortcuts, or at the foot of the ring if there are none.
void CombatRing::PlaceRingProfiles() const {
  const Ref<Element>& layer = c.document.hud;
  const Rect bar = LaidOut(profiles), button = SeenIn(layer, primary);
  if (bar.IsEmpty() || button.IsEmpty()) return;
  const bool left = ControlSettings::leftHanded();
  // Looks for the side of the ring that faces the middle of the screen. For right-handed players,
  // a button at x 500 and a slot at 440 give 440, where the chips' left side goes.
  float edge = left ? button.MaxX() : button.x;
  for (const Slot& slot : slots) {
    if (const Rect seen = SeenIn(layer, slot.button); !seen.IsEmpty())
      edge = left ? std::max(edge, seen.MaxX()) : std::min(edge, seen.x);
  }
  Vec2 corner(left ? edge - bar.width : edge, button.MaxY() - bar.height);
  if (const Rect stack = SeenIn(layer, FindBlock(layer, ".shortcut-stack")); !stack.IsEmpty()) {
    // Aligns with the lowest row: the ring comes close to the rows above it.
    const std::vector<Ref<Element>> rows = FindBlock(layer, ".shortcut-stack")->FindAll(".shortcut-row-controls");
    const Rect controls = rows.empty() ? Rect{} : SeenIn(layer, rows.back());
    // Without visible row controls, the lowest row is taken to be the last 48 units of the stack,
    // so the middle lies 24 above its foot.
    const float middle =
        controls.IsEmpty() ? stack.MaxY() - std::min(stack.height, ShortcutRowHeight) / 2 : controls.Center().y;
    // On the ring's side, because the stick is on the other one.
    corner = {left ? stack.x - BesideShortcuts - bar.width : std::max(stack.MaxX(), controls.MaxX()) + BesideShortcuts,
              middle - bar.height / 2};
    // Several chips are wider than that gap, so they go below the action button.
    if (profiles->Count() > 1) corner.y = LaidOut(layer).height - bar.height - ScreenMargin;
  }
  // The lower limit is applied last: a bar larger than the layer keeps its top left corner
  // visible. In a layer 400 wide, a bar of 120 starts at 280 at most.
  corner = glm::round(glm::max(Vec2(0), glm::min(corner, LaidOut(layer).Size() - bar.Size())));
  profiles->Set(style::Left, corner.x).Set(style::Top, corner.y);
}

}  // namespace orvessa
