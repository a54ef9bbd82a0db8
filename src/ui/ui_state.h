#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <optional>

#include "engine/math.h"

namespace orvessa {

struct HudLayout;

// What is drawn in immediate mode says here where it lies, so that the world leaves those touches alone. Elements need
// not: they are picked. In pixels from the top left.
struct InterfaceAreas {
  enum Name { Main, Secondary, Status, Toolbar, Combat, Shortcut, Target, Window, Map, Chat, Cast, WorldAction, Count };

  bool Contains(engine::Vec2 point) const {
    return std::ranges::any_of(all, [point](const engine::Rect& area) { return area.Contains(point); });
  }

  // `rect` is in units of so many pixels.
  void Cover(Name name, const engine::Rect& rect, float scale) {
    all[name] = {rect.x * scale, rect.y * scale, rect.width * scale, rect.height * scale};
  }

  std::array<engine::Rect, Count> all{};
};

// What lies open over the world. Each is kept true by its owner.
struct OpenInterface {
  // Then the world takes no taps and the stick rests.
  bool CoversWorld() const {
    return inventoryPanel || gameWindow || clanInvitation || worldActions || automationWindow || exitWindow;
  }

  bool inventoryPanel = false, gameWindow = false, clanInvitation = false, worldActions = false;
  bool automationWindow = false, exitWindow = false, hudEditor = false;
  int windowKind = 0;  // the GameWindowKind of the game window

  bool operator==(const OpenInterface&) const = default;
};

// What the screens and the interface pass share. Main thread.
struct UiState {
  float uiScale = 1;      // of the display: pixels for a unit
  float scaleFactor = 1;  // the player's own, on top of that
  float surfaceOpacity = 0.6f;
  std::optional<float> keyboardLift;  // pixels; while the sign-in form is typed into, it says where the safe area ends

  // Anybody sets this to have the layers built anew in this frame's pass.
  bool toolkitDirty = true;
  // Set with it by a widget: a hidden HUD may then stay as it is.
  bool toolkitUiDirty = false;

  std::shared_ptr<const HudLayout> hudLayout;  // of the skin in force; none before there is a HUD

  OpenInterface open;
  InterfaceAreas interfaceAreas;
  engine::Rect joystickArea;  // pixels from the top left; empty while the stick is hidden

  bool closeGamePrompt = false;
};

}  // namespace orvessa
