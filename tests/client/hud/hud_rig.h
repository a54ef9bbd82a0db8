#pragma once

#include "hud/hud_features.h"
#include "support/client/window_rig.h"

namespace orvessa {

struct HudRig : WindowRig {
  using WindowRig::WindowRig;

  void See(std::string_view what) {
    Until([&] { return Sees(what); });
  }
  void Gone(std::string_view what) {
    Until([&] { return !Sees(what); });
  }
  Rect Where(std::string_view selector) const { return player.Get(selector)->PanelRect(); }
  void Rebuild() {
    features.ui.toolkitDirty = true;
    Settle();
  }
  // Gives the built-in skin another layout; `members` are those of its JSON object.
  void UseLayout(std::string_view members);

  HudFeatures& hud = *features.hud;
};

}  // namespace orvessa
