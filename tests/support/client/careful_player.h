#pragma once

#include "support/engine/panel_tester.h"
#include "ui/toolkit/weighty_button.h"

namespace orvessa {

// As long as a player looks at what is new before he presses it.
inline void LookAtScreen(PanelTester& player) {
  player.Frame();
  player.Frame();  // the first picture with it is there
  player.Frame(RepeatSeconds + PanelTester::FrameSeconds);
}

}  // namespace orvessa
