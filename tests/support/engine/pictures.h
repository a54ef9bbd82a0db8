#pragma once

#include <gmock/gmock.h>

#include <ostream>
#include <string_view>

#include "engine/bitmap.h"

namespace engine {

class Texture;

struct Pixel {
  int r = 0, g = 0, b = 0, a = 255;
  bool operator==(const Pixel&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Pixel& pixel);

Bitmap ScreenBitmap();                                   // the last frame of the current engine
Bitmap BitmapOf(const Texture& texture, int layer = 0);  // of the format Rgba8
// Writes build/pictures/NAME.png, for people to look at, and hands the picture on. Name it after what it shows.
Bitmap KeepPicture(std::string_view name, Bitmap bitmap = ScreenBitmap());

Pixel PixelAt(const Bitmap& bitmap, int x, int y);  // from the top left, as one looks at it
// EXPECT_THAT(PixelAt(bitmap, 10, 20), IsAbout({255, 0, 0}))
testing::Matcher<Pixel> IsAbout(Pixel expected, int tolerance = 3);
int CountDifferences(const Bitmap& a, const Bitmap& b, int tolerance = 0);  // in pixels; both must have the same size

}  // namespace engine
