#pragma once

#include <string>

#include "hud/arrangement/hud_arrangement.h"

namespace orvessa {

enum class HudGrip { Move, Zoom, StretchX, StretchY };

// A block's boxes as displayed, in the units of the edit layer.
struct BlockShape {
  Rect bounds;  // including children that extend beyond the block
  Rect own;
  float zoom = 1;  // scale of the block's parent
};

// A grip that the player holds.
struct HudGrab {
  // Returns the placement after the hand has moved by `way`.
  HudPlacement After(Vec2 way, float grid) const;

  HudGrip grip = HudGrip::Move;
  Vec2 sign{1, 1};  // side of the block that the grip is on
  HudPlacement origin{};
  BlockShape shape{};
};

// "120% · 150×100% · прозрачность 30%": the player's own factors.
std::string HudSizeText(const HudPlacement& place);
std::string HudTransparencyText(float transparency);

// One session of the HUD editor, with all of its operations. Frames and panels are views of it. The HUD follows every
// change at once; nothing is stored before it is saved.
class HudEdit {
 public:
  enum class Panel { None, Save, Profiles };

  HudEdit(const HudContext& context, HudArrangement& arrangement) : c(context), arrangement(arrangement) {}

  // Does nothing outside the world, and where the skin allows no arranging.
  void OpenHudEditor();
  void CloseHudEditor();
  // Lets only the player's character use what is saved. A name that others use is replaced by his own.
  void KeepToOneCharacter();
  void SaveHudEdit();
  // Closes the open panel; without one, closes the editor if there is nothing to save.
  void GoBack();

  void SetHudDraft(const std::string& key, const HudPlacement& place);
  void HideHudBlock(std::string key);
  void ShowHudBlock(std::string key);
  void ResizeSelected(HudGrip kind, float step);
  void SetSelectedOpacity(float transparency);
  void ResetAll();
  // Puts the profile of that name into the draft; an empty name means the skin's own arrangement.
  void ShowProfile(const std::string& name);

  // Returns an empty shape for a block that is not displayed.
  BlockShape ShapeOf(const HudLayout::Movable& block) const;

  const HudContext& c;
  HudArrangement& arrangement;

  Panel panel = Panel::None;
  std::string profile;  // profile that the draft came from
  std::string name;     // name offered for saving
  bool forAll = true;
  std::string notice, selected;
  Vec2 barOffset{0, 0};  // kept from one session to the next
};

}  // namespace orvessa
