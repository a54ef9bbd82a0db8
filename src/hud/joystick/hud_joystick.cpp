/*
 * Builds the movement stick from the skin and lays it out each frame. Build must run before
 * UpdateHudJoystick, which uses the host element without a test. The update computes the square,
 * moves the knob by the value of the shared MobileJoystick, and publishes the touch area in
 * UiState for the movement to read.
 */
#include "hud/joystick/hud_joystick.h"

#include "controls/movement/mobile_joystick.h"
#include "engine/ui/template.h"
#include "hud/arrangement/hud_geometry.h"
#include "measure/game_performance.h"
#include "settings/controls/control_settings.h"

namespace orvessa {

void HudJoystick::Build() {
  stick.radius = c.hud.Layout().joystickRadius;
  stick.deadZone = c.hud.Layout().joystickDeadZone;
  if (host) host->Remove();
  host = c.document.safe->Insert(c.document.hud->Index() + 1, Make());
  host->SetName("hud-joystick");
  host->AddClass("hud-joystick");
  host->Show(false);
  c.hud.ArrangeWith(host);
  c.hud.skin->joystick->CloneInto(host);
  for (const Ref<Element>& part : host->FindAll()) part->SetPickable(false);
  knob = host->Find("#knob");
}

// On a phone the stick would cover the line that is being written.
bool HudJoystick::HudJoystickHidden() const {
  return !c.client.InWorld() || c.client.reconnecting || c.ui.open.CoversWorld() || c.ui.closeGamePrompt ||
         c.document.hud->HasClass("hud-chat-writing") || c.hud.HudPlace("joystick").hidden;
}

Rect HudJoystick::Square(Vec2 area) const {
  constexpr float Gap = 4;
  const HudLayout& layout = c.hud.Layout();
  const float wanted =
      (c.Compact() ? layout.joystickCompactSize : layout.joystickSize) * ControlSettings::joystickSize();
  const float size = std::min({wanted, area.x * layout.joystickMaxWidthShare, area.y * layout.joystickMaxHeightShare});
  const bool mirrored = layout.joystickMirror && ControlSettings::leftHanded();
  // True on both sides means the left edge. A skin with the stick on the right gives false ==
  // true, so the right edge; mirrored for a left-handed player it gives true == true, so the left.
  const float x = mirrored == layout.joystickRight ? layout.joystickOffsetX : area.x - size - layout.joystickOffsetX;

  const float lowest = area.y - size - layout.joystickOffsetY;
  float y = layout.joystickTop ? layout.joystickOffsetY : lowest;
  if (!layout.joystickTop && c.Compact() && c.Narrow()) {
    y -= layout.joystickCompactRaise;
    const Rect chat = LaidOut(FindBlock(c.document.hud, ".chat"));
    // Only a stick whose width overlaps the chat's is pushed down, to 4 units below the chat.
    if (chat.x < x + size && x < chat.MaxX()) y = std::max(y, chat.MaxY() + Gap);
  }
  // In a very low area `lowest` can be less than Gap; the inner max keeps the range of the clamp
  // from turning over.
  y = Clamp(y, Gap, std::max(Gap, lowest));

  const HudPlacement place = c.hud.HudPlace("joystick");
  const float side = std::min({size * place.scale, area.x, area.y});
  return {Clamp(x + place.offset.x, 0, area.x - side), Clamp(y + place.offset.y, 0, area.y - side), side, side};
}

void HudJoystick::UpdateHudJoystick() {
  const auto scope = GamePerformance::Measure("UI.Joystick");
  const Rect safe = LaidOut(c.document.safe);
  const bool shown = !safe.IsEmpty() && !HudJoystickHidden();
  host->Show(shown);
  // Emptied before the early returns, so a hidden or covered stick, or one in the editor, leaves
  // no area from the frame before.
  c.ui.joystickArea = {};
  if (!shown) return;

  const Rect square = Square(safe.Size());
  host->Set(style::Left, square.x).Set(style::Top, square.y);
  host->Set(style::Width, square.width).Set(style::Height, square.height);
  host->ToggleClass("active", stick.Captured());
  const Vec2 offset = stick.Value() * square.width * c.hud.Layout().joystickTravel;
  // The stick's value counts upwards and the interface downwards, hence the minus.
  if (knob) knob->Set(style::Translate, Offset{offset.x, -offset.y});

  // Where the open menu lies over the stick, the touches are meant for the menu.
  const bool covered =
      !c.hud.Editing() && SeenIn(c.document.safe, c.document.hud->Find("#hud-global-menu-panel")).Overlaps(square);
  covered ? host->Set(style::Visibility, Visibility::Hidden) : host->Unset(style::Visibility);
  // In the editor a finger on the stick moves the stick, not the character.
  if (c.hud.Editing() || covered) return;
  const float scale = c.document.panel->Scale();
  c.ui.joystickArea = {(safe.x + square.x) * scale, (safe.y + square.y) * scale, square.width * scale,
                       square.height * scale};
}

}  // namespace orvessa
