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

// The HUD, but for what OthersHud holds. A feature that has a block for it says `layer.Add`.
class HudFeatures {
  struct Parts;

 public:
  HudFeatures(ControlFeatures& controls, GameWindows& windows, InventorySkillsPanel& panel);
  ~HudFeatures();

  void Join(PacketChain& packets, UiPass& uiPass);
  // After a disconnect.
  void Reset();

  // Those that others call, or hand something to.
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
