#pragma once

#include "hud/editor/hud_edit.h"

namespace orvessa {

// The layer between the HUD and the windows on which the player rearranges the blocks. It takes every touch.
class HudEditor {
 public:
  HudEditor(const HudContext& context, HudArrangement& arrangement) : edit(context, arrangement) {}

  // Once a frame. Closes the editor when the player leaves the world.
  void Observe();
  // Call in every rebuild, after the HUD.
  void RebuildHudEditLayer();

  HudEdit edit;

 private:
  void BuildFrames(const std::function<void()>& moved);

  Ref<Element> layer;
};

}  // namespace orvessa
