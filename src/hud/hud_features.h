#pragma once

#include "hud/hud_layer.h"

namespace orvessa {

class ControlFeatures;
class HudArrangement;
class HudJoystick;
class HudSkinning;
class PacketChain;
class UiPass;

// All that lies over the world. A feature that has a block for it says `layer.Add`.
class HudFeatures {
 public:
  HudFeatures(ControlFeatures& controls, GameWindows& windows, InventorySkillsPanel& panel);
  ~HudFeatures();

  void Join(PacketChain& packets, UiPass& uiPass);

  HudState state;
  const HudContext context;
  HudLayer layer{context};

  const std::unique_ptr<HudArrangement> arrangement;
  const std::unique_ptr<HudJoystick> joystick;
  const std::unique_ptr<HudSkinning> skinning;

 private:
  void AddBlocks();
};

}  // namespace orvessa
