#pragma once

#include "hud/hud_layer.h"
#include "hud/joystick/hud_joystick.h"

namespace orvessa {

// The layer over the world and those of its blocks that keep something. They meet in client/wiring/hud.cpp.
struct HudFeatures {
  HudFeatures(Engine& engine, ClientState& client, UiState& ui, InterfaceDocument& document)
      : layer(engine, client, ui, document) {}

  HudLayer layer;
  HudJoystickView joystick;
};

}  // namespace orvessa
