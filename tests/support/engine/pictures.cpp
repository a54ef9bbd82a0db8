/*
 * Reads pictures from the screen or a texture, saves them as PNG files, and compares them pixel by
 * pixel. PixelAt hides the row order of the stored bytes, and both the matcher and
 * CountDifferences rest on the same distance between colours.
 */
#include "support/engine/pictures.h"

#include <algorithm>
#include <filesystem>

#include "engine/engine.h"
#include "engine/render/display.h"
#include "engine/render/render_texture.h"
#include "runtime/files.h"

namespace engine {
namespace {

// The largest difference in one channel, not the sum: (10, 20, 30, 255) and (12, 15, 30, 255) are
// 5 apart.
int Distance(const Pixel& a, const Pixel& b) {
  return std::max({std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b), std::abs(a.a - b.a)});
}

MATCHER_P2(IsWithin, expected, tolerance,
           "is within " + std::to_string(tolerance) + " of " + testing::PrintToString(expected)) {
  return Distance(arg, expected) <= tolerance;
}

}  // namespace

std::ostream& operator<<(std::ostream& out, const Pixel& pixel) {
  return out << '(' << pixel.r << ", " << pixel.g << ", " << pixel.b << ", " << pixel.a << ')';
}

Bitmap ScreenBitmap() { return Engine::Current().display.ReadScreen(); }

Bitmap BitmapOf(const Texture& texture, int layer) {
  if (texture.Options().format != TextureFormat::Rgba8) throw ArgumentError("A bitmap has four bytes a pixel");
  return {texture.Width(), texture.Height(), ReadPixels(texture, layer)};
}

Bitmap KeepPicture(std::string_view name, Bitmap bitmap) {
  // Programs lie in build/KIND/bin.
  const FilePath folder = RealPath("/proc/self/exe").parent_path().parent_path().parent_path() / "pictures";
  // Going up from the program passes bin, then KIND, and ends at build, whatever the working
  // directory is.
  MakeFolders(folder);
  WriteFileSafely(folder / (std::string(name) + ".png"), EncodePng(bitmap));
  return bitmap;
}

Pixel PixelAt(const Bitmap& bitmap, int x, int y) {
  if (x < 0 || y < 0 || x >= bitmap.width || y >= bitmap.height) throw RangeError("The pixel lies outside the picture");
  // Rows are stored from the bottom up. In a picture 10 wide and 100 high, pixel (3, 0) starts at
  // byte (99 * 10 + 3) * 4 = 3972.
  const Byte* at = &bitmap.pixels[(static_cast<std::size_t>(bitmap.height - 1 - y) * bitmap.width + x) * 4];
  return {at[0], at[1], at[2], at[3]};
}

testing::Matcher<Pixel> IsAbout(Pixel expected, int tolerance) { return IsWithin(expected, tolerance); }

// A pixel that differs by exactly the tolerance does not count.
int CountDifferences(const Bitmap& a, const Bitmap& b, int tolerance) {
  if (a.width != b.width || a.height != b.height) throw ArgumentError("The pictures differ in size");
  int count = 0;
  for (int y = 0; y < a.height; ++y)
    for (int x = 0; x < a.width; ++x) count += Distance(PixelAt(a, x, y), PixelAt(b, x, y)) > tolerance;
  return count;
}

}  // namespace engine
