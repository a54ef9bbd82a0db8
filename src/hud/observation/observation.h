#pragma once

#include "hud/observation/observation_bar.h"
#include "hud/observation/spectator_view.h"

namespace orvessa {

// The HUD's side of watching others fight.
struct Observation {
  Observation(const HudContext& context, Movement& movement) : bar(context), spectator(movement) {}

  // Once a frame.
  void Update(bool inWorld) {
    const ObservationStatus* now = inWorld && status ? &status() : nullptr;
    bar.UpdateObservationBar(now);
    spectator.UpdateSpectator(now);
  }

  // Returns the state reported by the server. While unset, nothing is ever observed.
  std::function<const ObservationStatus&()> status;
  ObservationBar bar;
  SpectatorView spectator;
};

}  // namespace orvessa
