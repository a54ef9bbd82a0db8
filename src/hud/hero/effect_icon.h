#pragma once

#include "hud/hud_context.h"
#include "state/combat/player_effects.h"

namespace orvessa {

struct EffectIconOptions {
  std::string className;        // also the prefix of the icon's name
  std::function<bool()> stale;  // whether the store has replaced the effect
  bool dispel = false;          // a buff's card offers to cancel it
  std::string owner{};          // the first line of its card
};

// Icon of one effect: its picture, the seconds of its last minute, and when pressed a card with all details.
class EffectIcon final : public ui::Button {
 public:
  // Adds buffs first, then debuffs and conditions.
  static void AddAll(const HudContext& context, ToolkitUI::Parent strip, const EffectList& effects,
                     const EffectIconOptions& options);
  static std::string EffectTime(int remainingSeconds);

  EffectIcon(const HudContext& context, const PlayerEffect& effect, bool debuff, EffectIconOptions options);

 private:
  int Remaining() const { return effect.RemainingSeconds(c.Stores().playerEffects.Now()); }
  void AddPicture(ToolkitUI::Parent parent) const;
  void Refresh();
  void Press(const PointerDown& press);
  std::string StatusLine() const;
  void BuildFooter(ToolkitUI::Parent box);
  void CloseCard();

  const HudContext& c;
  const PlayerEffect effect;
  const bool debuff;
  const EffectIconOptions options;
  Ref<Label> countdown;
  Ref<Element> footer;  // footer of the card that this icon has opened
  int pointer = -1;
  Vec2 pressedAt{};
};

}  // namespace orvessa
