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

  // From whoever speaks with the server about it. Unset, nobody ever watches.
  std::function<const ObservationStatus&()> status;
  ObservationBar bar;
  SpectatorView spectator;
};

}  // namespace orvessa
