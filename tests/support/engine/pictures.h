#pragma once

#include <gmock/gmock.h>

#include <ostream>
#include <string_view>

#include "engine/render/image.h"

namespace engine {

class Texture;

struct Pixel {
  int r = 0, g = 0, b = 0, a = 255;
  bool operator==(const Pixel&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Pixel& pixel);

Image ScreenImage();                                   // the last frame of the current engine
Image ImageOf(const Texture& texture, int layer = 0);  // of the format Rgba8
// Writes build/pictures/NAME.png, for people to look at, and hands the picture on. Name it after what it shows.
Image KeepPicture(std::string_view name, Image image = ScreenImage());

Pixel PixelAt(const Image& image, int x, int y);  // from the top left, as one looks at it
// EXPECT_THAT(PixelAt(image, 10, 20), IsAbout({255, 0, 0}))
testing::Matcher<Pixel> IsAbout(Pixel expected, int tolerance = 3);
int CountDifferences(const Image& a, const Image& b, int tolerance = 0);  // in pixels; both have one size

}  // namespace engine
