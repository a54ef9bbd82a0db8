#pragma once

#include <string>

#include "hud/arrangement/hud_arrangement.h"
#include "ui/toolkit/steady_rows.h"

namespace orvessa {

enum class HudGrip { Move, Zoom, StretchX, StretchY };

// A block as it is seen, in the units of the edit layer.
struct BlockShape {
  Rect bounds;  // with the children that reach out of it
  Rect own;
  float zoom = 1;  // of its parent
};

// A grip in the player's hand.
struct HudGrab {
  // What the placement becomes when the hand has gone that way.
  HudPlacement After(Vec2 way, float grid) const;

  HudGrip grip = HudGrip::Move;
  Vec2 sign{1, 1};  // the side on which it sits
  HudPlacement origin{};
  BlockShape shape{};
};

// "120% · 150×100% · прозрачность 30%": the player's own factors.
std::string HudSizeText(const HudPlacement& place);
std::string HudTransparencyText(float transparency);

// One sitting in the editor, and all that can be done in it. Frames and panels are views of this. The HUD follows every
// change at once; nothing is stored before it is saved.
class HudEdit {
 public:
  enum class Panel { None, Save, Profiles };

  HudEdit(const HudContext& context, HudArrangement& arrangement) : c(context), arrangement(arrangement) {}

  // Does nothing outside the world, and where the skin allows no arranging.
  void OpenHudEditor();
  void CloseHudEditor();
  void SaveHudEdit();
  // Out of a panel, and out of the editor while there is nothing to save.
  void GoBack();

  void SetHudDraft(const std::string& key, const HudPlacement& place);
  void HideHudBlock(std::string key);
  void ShowHudBlock(std::string key);
  void ResizeSelected(HudGrip kind, float step);
  void SetSelectedOpacity(float transparency);
  void ResetAll();
  // By its name; the empty one is the skin's own arrangement.
  void ShowProfile(const std::string& name);

  // Empty for a block that is not seen.
  BlockShape ShapeOf(const HudLayout::Movable& block) const;

  const HudContext& c;
  HudArrangement& arrangement;

  Panel panel = Panel::None;
  std::string profile;  // that the draft came from
  std::string name;     // offered for saving
  SteadyRows<HudArrangementStore::Profile, &HudArrangementStore::Profile::name> profileRows;
  bool forAll = true;
  std::string notice, selected;
  Vec2 barOffset{0, 0};  // stays from one sitting to the next
};

}  // namespace orvessa
