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
  // The built-in skin with another layout: the members of its object.
  void UseLayout(std::string_view members);

  HudFeatures& hud = *features.hud;
};

}  // namespace orvessa
