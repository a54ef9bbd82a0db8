#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <optional>

#include "engine/math.h"

namespace orvessa {

struct HudLayout;

// Areas that are drawn in immediate mode, so that the world ignores touches there. Elements need no entry, since they
// are picked. In pixels from the top left.
struct InterfaceAreas {
  enum Name { Main, Secondary, Status, Toolbar, Combat, Shortcut, Target, Window, Map, Chat, Cast, WorldAction, Count };

  bool Contains(engine::Vec2 point) const {
    return std::ranges::any_of(all, [point](const engine::Rect& area) { return area.Contains(point); });
  }

  // `rect` is in units, `scale` in pixels per unit.
  void Cover(Name name, const engine::Rect& rect, float scale) {
    all[name] = {rect.x * scale, rect.y * scale, rect.width * scale, rect.height * scale};
  }

  std::array<engine::Rect, Count> all{};
};

// What is open over the world. Each field is updated by its owner.
struct OpenInterface {
  // While true, the world takes no taps and the stick rests.
  bool CoversWorld() const {
    return inventoryPanel || gameWindow || clanInvitation || worldActions || automationWindow || exitWindow;
  }

  bool inventoryPanel = false, gameWindow = false, clanInvitation = false, worldActions = false;
  bool automationWindow = false, exitWindow = false, hudEditor = false;
  int windowKind = 0;  // the GameWindowKind of the game window

  bool operator==(const OpenInterface&) const = default;
};

// State shared by the screens and the interface pass. Main thread.
struct UiState {
  float uiScale = 1;      // pixels per unit of the display
  float scaleFactor = 1;  // the player's own factor, on top of that
  float surfaceOpacity = 0.6f;
  std::optional<float> keyboardLift;  // pixels; where the safe area ends while the player types into the sign-in form

  // Set by anybody to have the layers rebuilt in this frame's pass.
  bool toolkitDirty = true;
  // Also set when a widget has requested the rebuild: a hidden HUD may then stay as it is.
  bool toolkitUiDirty = false;

  std::shared_ptr<const HudLayout> hudLayout;  // of the current skin; null before there is a HUD

  OpenInterface open;
  InterfaceAreas interfaceAreas;
  engine::Rect joystickArea;  // pixels from the top left; empty while the stick is hidden

  bool closeGamePrompt = false;
};

}  // namespace orvessa
