// The maps of the sample game: where each lies, in the server's units.
#pragma once

#include <array>

#include "sample_game/scenery.h"

namespace modelling::maps {

namespace sample = orvessa::sample;

struct MapFrame {
  const char* id;
  int width, height;  // in the pixels that the client counts; an image may have more
  double originX, originY, scale;
};

inline constexpr MapFrame World{"world", 1804, 2624, -131072, -262144, 41.0 / 8192};

struct Plan {
  MapFrame frame;
  sample::Text title;
  bool town;
  int minZ, maxZ;
  sample::Area outline;  // players inside are on this plan
  int imageSide;
};

inline constexpr sample::Area Tower{82300, -114860, 82540, -114380};

inline constexpr std::array<Plan, 3> Plans{{
    {{"dunmar", 1024, 1024, 77440, 144896, 0.125},
     sample::Tiles[0].name,
     true,
     -4700,
     -2000,
     {77740, 145200, 85320, 152000},
     1536},
    {{"tower-1", 512, 512, 81740, -115200, 0.4},
     {"Дозорная башня · 1 этаж", "Watchtower · Floor 1"},
     false,
     -1100,
     -920,
     Tower,
     1024},
    {{"tower-2", 512, 512, 81740, -115200, 0.4},
     {"Дозорная башня · 2 этаж", "Watchtower · Floor 2"},
     false,
     -920,
     -830,
     Tower,
     1024},
}};

}  // namespace modelling::maps
