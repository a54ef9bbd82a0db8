/*
 * Draws the round marker as a white picture whose shape lies only in its alpha. A signed distance,
 * negative inside the shape, is taken at each pixel's centre and turned into coverage.
 */
#include <algorithm>
#include <cmath>

#include "modelling/output.h"

namespace {

constexpr int Side = 128;

// Signed distance to a compass rose in a broken ring; the picture reaches from -1 to 1.
double DistanceToRose(double x, double y) {
  // Folding by both axes and diagonals makes one point stand for all four.
  const double along = std::max(std::abs(x), std::abs(y)), across = std::min(std::abs(x), std::abs(y));
  const double radius = std::hypot(x, y);
  // Taking the greater value intersects: the ring is cut within 0.17 of the axes, where the points
  // pass through.
  const double ring = std::max(std::abs(radius - 0.62) - 0.022, 0.17 - across);
  // Each point widens from 0.4, is broadest at 0.675 and closes at 0.84.
  const double point = std::max(across - (along - 0.4) * 0.3, across - (0.84 - along) * 0.5);
  return std::min({ring, point, radius - 0.06});
}

}  // namespace

int main(int argc, char** argv) {
  return modelling::RunMaker(argc, argv, [](const std::filesystem::path& resources) {
    std::vector<uint8_t> pixels;
    for (int at = 0; at < Side * Side; ++at) {
      const double distance = DistanceToRose((at % Side + 0.5) * 2 / Side - 1, (at / Side + 0.5) * 2 / Side - 1);
      // Scaled to pixels, an edge a quarter pixel away gives 0.75, or 191.
      pixels.insert(pixels.end(), {255, 255, 255, uint8_t(255 * std::clamp(0.5 - distance * Side / 2, 0.0, 1.0))});
    }
    modelling::SaveFile(resources / "Mobile/MovementClickSprite.png", modelling::EncodePng(Side, Side, pixels));
  });
}
