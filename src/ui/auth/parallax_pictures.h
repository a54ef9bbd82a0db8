// The pictures behind the sign-in. Each holds only the part of its layer that shows something: the rest would cost time
// to load and to draw. The program that paints them reads this file too.
#pragma once

#include <array>

namespace orvessa::parallax {

constexpr float StageWidth = 1448, StageHeight = 1086;
constexpr const char* Folder = "MobileInterface/AuthParallax/";

/// A picture, and where it lies in its layer: in pixels of the stage, from the top left.
struct Cutout {
  const char* name;
  float x, y, width, height;
};

constexpr Cutout Sky{"sky", 0, 0, StageWidth, StageHeight};
constexpr Cutout Mist{"mist", 0, 500, StageWidth, 270};
constexpr Cutout Ship{"ship", -24, 770, StageWidth + 48, 340};
constexpr Cutout RigLeft{"rig-left", -40, -24, 130, 880};
constexpr Cutout RigRight{"rig-right", StageWidth - 90, -24, 130, 880};
constexpr Cutout FrameTop{"frame-top", 0, 0, StageWidth, 180};
constexpr Cutout FrameBottom{"frame-bottom", 0, StageHeight - 200, StageWidth, 200};
constexpr std::array<Cutout, 6> Birds{{{"bird-0", 244, 60, 80, 40},
                                       {"bird-1", 240, 130, 68, 34},
                                       {"bird-2", 80, 10, 48, 24},
                                       {"bird-3", 70, 0, 40, 20},
                                       {"bird-4", 70, 0, 32, 16},
                                       {"bird-5", 22, 0, 28, 14}}};

}  // namespace orvessa::parallax
