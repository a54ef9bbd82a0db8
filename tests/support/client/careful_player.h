#pragma once

#include "support/engine/panel_tester.h"
#include "ui/presses/presses.h"

namespace orvessa {

// Runs frames for as long as a player looks at new content before he presses it.
inline void LookAtScreen(PanelTester& player) {
  player.Frame();
  player.Frame();  // the first picture with the new content is there
  player.Frame(RepeatSeconds + PanelTester::FrameSeconds);
}

}  // namespace orvessa
