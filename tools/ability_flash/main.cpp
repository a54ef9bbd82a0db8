/*
 * Draws the frames of a flash as PNG files, seven for each of three colours. The colour of an
 * image is constant and only the alpha of its pixels follows Light, with time going from 0 in the
 * first frame to 1 in the last.
 */
#include <algorithm>
#include <cmath>

#include "modelling/output.h"

namespace {

constexpr int Side = 96, Frames = 7;

struct Tree {
  const char* name;
  uint8_t red, green, blue;
};
constexpr Tree Trees[] = {{"red", 245, 154, 134}, {"blue", 141, 191, 230}, {"green", 147, 207, 160}};

// A ring that widens and fades, with a spark in its middle at first.
double Light(double x, double y, double time) {
  const double radius = std::hypot(x, y), front = 0.2 + 0.75 * time;
  const double ring = std::exp(-std::pow((radius - front) / 0.12, 2)), spark = std::exp(-radius * radius * 12);
  // At time 0 ring and spark add up to about 1.06 in the centre, which without the clamp would
  // overflow the alpha byte.
  return std::clamp((ring + spark * (1 - time)) * (1 - time * 0.85), 0.0, 1.0);
}

}  // namespace

int main(int argc, char** argv) {
  return modelling::RunMaker(argc, argv, [](const std::filesystem::path& resources) {
    for (const Tree& tree : Trees) {
      for (int frame = 0; frame < Frames; ++frame) {
        std::vector<uint8_t> pixels;
        for (int at = 0; at < Side * Side; ++at) {
          // The added halves aim at pixel centres, from about -0.99 to 0.99, which keeps the image
          // symmetrical.
          const double light =
              Light((at % Side + 0.5) * 2 / Side - 1, (at / Side + 0.5) * 2 / Side - 1, double(frame) / (Frames - 1));
          pixels.insert(pixels.end(), {tree.red, tree.green, tree.blue, uint8_t(std::lround(255 * light))});
        }
        const std::string name = std::string("flash-") + tree.name + "-" + std::to_string(frame) + ".png";
        modelling::SaveFile(resources / "MobileInterface/Ability" / name, modelling::EncodePng(Side, Side, pixels));
      }
    }
  });
}
