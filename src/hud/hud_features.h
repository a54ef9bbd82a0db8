#pragma once

#include "hud/hud_layer.h"

namespace orvessa {

class ActionButtons;
class BasicActions;
class ControlFeatures;
class HudEdit;
class HudSkinning;
class IdleWatch;
class PacketChain;
class PetCard;
class UiPass;

// The HUD, except for the parts in OthersHud. A feature adds its own block with `layer.Add`.
class HudFeatures {
  struct Parts;

 public:
  HudFeatures(ControlFeatures& controls, GameWindows& windows, InventorySkillsPanel& panel);
  ~HudFeatures();

  void Join(PacketChain& packets, UiPass& uiPass);
  // After a disconnect.
  void Reset();

  // Parts that other features call or configure.
  HudSkinning& Skinning() const;
  HudEdit& Editing() const;
  BasicActions& Actions() const;
  ActionButtons& Buttons() const;
  PetCard& Pet() const;
  IdleWatch& Idleness() const;

  HudState state;
  const HudContext context;
  HudLayer layer{context};

 private:
  void AddBlocks();
  void InitializeActions();

  const std::unique_ptr<Parts> parts;
};

}  // namespace orvessa
