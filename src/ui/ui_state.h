#pragma once

#include <optional>

namespace orvessa {

// What the screens and the interface pass share. Main thread.
struct UiState {
  float uiScale = 1;      // of the display: pixels for a unit
  float scaleFactor = 1;  // the player's own, on top of that
  float surfaceOpacity = 0.6f;
  std::optional<float> keyboardLift;  // pixels; while the sign-in form is typed into, it says where the safe area ends

  // Anybody sets this to have the layers built anew in this frame's pass.
  bool toolkitDirty = true;

  bool exitOpen = false;
  bool closeGamePrompt = false;
};

}  // namespace orvessa
