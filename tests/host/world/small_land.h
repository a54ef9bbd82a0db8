#pragma once

#include <filesystem>

// Level ground at height 0, in the engine's space. Chunks are called "cX_Z", counted from the lowest x and z.
//   world-20-18  x -327.68 to 0, z 0 to 327.68: 8 by 8 chunks. c7_0 has a crack of 0.1 m at x -30, and no floor beyond
//                x -10.
//   world-21-18  west of it, the same without the gaps.
//   world-20-10  far away, 2 by 2 chunks.
//   world-20-12  one chunk and no catalog.
void WriteSmallLand(const std::filesystem::path& folder);

// 5 by 5 regions of 3 by 3 chunks, from world-20-18 to the west and along z. Some have packs, and some of these are
// damaged.
void WriteWideLand(const std::filesystem::path& folder);
inline constexpr int WideLandSide = 5;
