/*
 * Lays out the HUD for a test by applying a copy of the built-in skin with another layout.
 */
#include "hud_rig.h"

#include "hud/hud_skinning.h"

namespace orvessa {

void HudRig::UseLayout(std::string_view members) {
  HudSkin skin = *HudSkin::BuiltIn();
  skin.layout = HudLayout::Parse(Concat(R"({"schema_version":1,)", members, "}"));
  hud.Skinning().ApplyHudSkin(std::make_shared<const HudSkin>(skin));
  Settle();
}

}  // namespace orvessa
