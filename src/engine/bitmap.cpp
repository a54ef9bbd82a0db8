/*
 * Turns PNG files into bottom-up RGBA bitmaps and back with libpng. DecodePng takes the size from
 * the header and checks it before it allocates the pixels, then has PngReader unpack into them.
 * Errors inside that reader travel by longjmp and end as the text in `problem`, which DecodePng
 * throws as a DataError.
 */
#include "engine/bitmap.h"

#include <png.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "runtime/errors.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

constexpr std::size_t PixelBytes = 4;

// Reads the numbers as they are stored: what a file says about gamma would spoil pictures that hold data.
class PngReader {
 public:
  explicit PngReader(ByteSpan file) : rest(file) {
    png = png_create_read_struct(PNG_LIBPNG_VER_STRING, this, Fail, [](png_structp, png_const_charp) {});
    info = png ? png_create_info_struct(png) : nullptr;
  }
  ~PngReader() { png_destroy_read_struct(&png, &info, nullptr); }

  // A failure jumps back into this function, so nothing with a destructor may live in it.
  bool ReadInto(Bitmap& bitmap) {
    // setjmp gives 0 at first and something else when Fail jumps back here. If libpng could not
    // allocate its structs, `problem` still holds its initial text.
    if (!info || setjmp(png_jmpbuf(png))) return false;
    png_set_read_fn(png, this, Read);
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
    png_read_info(png, info);
    // These steps bring every kind of PNG to four 8-bit channels: palettes and low bit depths are
    // expanded, 16 bits scaled down, gray spread to three channels, and opaque alpha added where
    // there is none.
    png_set_expand(png);
    png_set_scale_16(png);
    png_set_gray_to_rgb(png);
    png_set_add_alpha(png, 0xff, PNG_FILLER_AFTER);
    const int passes = png_set_interlace_handling(png);
    png_read_update_info(png, info);
    const std::size_t rowBytes = bitmap.width * PixelBytes;
    // The rows were allocated for this length, so a longer one would be written past its end.
    if (png_get_rowbytes(png, info) != rowBytes) png_error(png, "unexpected length of a row");
    // An interlaced file takes several passes over the same rows, each adding pixels to those
    // already there. Rows arrive top first and are stored from the last index down.
    for (int pass = 0; pass < passes; ++pass)
      for (int row = bitmap.height - 1; row >= 0; --row) png_read_row(png, &bitmap.pixels[row * rowBytes], nullptr);
    png_read_end(png, nullptr);
    return true;
  }

  std::string problem = "out of memory";

 private:
  // libpng does not allow an error handler to return, hence the jump. The message is copied before
  // it.
  static void Fail(png_structp png, png_const_charp message) {
    static_cast<PngReader*>(png_get_error_ptr(png))->problem = message;
    png_longjmp(png, 1);
  }
  static void Read(png_structp png, png_bytep to, std::size_t count) {
    ByteSpan& rest = static_cast<PngReader*>(png_get_io_ptr(png))->rest;
    // png_error does not return, so the copy below has enough bytes.
    if (count > rest.size()) png_error(png, "the file ends too early");
    std::memcpy(to, rest.data(), count);
    rest = rest.subspan(count);
  }

  ByteSpan rest;
  png_structp png;
  png_infop info;
};

}  // namespace

void Bitmap::FlipRows() {
  const std::size_t rowBytes = width * PixelBytes;
  const auto row = [&](int index) { return pixels.data() + index * rowBytes; };
  // The middle row of an odd height stays: with 5 rows, 0 swaps with 4 and 1 with 3.
  for (int y = 0; y < height / 2; ++y) std::swap_ranges(row(y), row(y + 1), row(height - 1 - y));
}

// The fixed beginning is the signature and the head of the IHDR chunk. Width and height follow at
// 16 and 20 as big-endian numbers, so 24 bytes are enough. The upper limit makes each side fit an
// int.
BitmapSize PngSize(ByteSpan file) {
  constexpr std::array<Byte, 16> Beginning{0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n',
                                           0,    0,   0,   13,  'I',  'H',  'D',  'R'};
  if (file.size() < Beginning.size() + 8 || !std::equal(Beginning.begin(), Beginning.end(), file.begin()))
    throw DataError("Not a PNG picture");
  const auto side = [&](std::size_t at) {
    const png_uint_32 value = png_get_uint_32(&file[at]);
    if (value == 0 || value > PNG_UINT_31_MAX) throw DataError("A PNG picture has an impossible size");
    return static_cast<int>(value);
  };
  return {side(Beginning.size()), side(Beginning.size() + 4)};
}

Bitmap DecodePng(ByteSpan file, int largestSide) {
  const BitmapSize size = PngSize(file);
  if (std::max(size.width, size.height) > largestSide)
    throw NotSupportedError(Concat("A picture of ", size.width, " x ", size.height, " is too large"));

  // Deflate packs 1032 to 1 at best, and a pixel takes a bit at least: a header that promises more gets no memory.
  constexpr std::size_t MostPixelsPerByte = 1032 * 8;
  const std::size_t pixelCount = static_cast<std::size_t>(size.width) * size.height;
  // A picture of 16384 x 16384 needs a file of at least 268435456 / 8256 = 32513 bytes.
  if (pixelCount / MostPixelsPerByte > file.size()) throw DataError("A PNG picture is too short for its size");

  Bitmap bitmap{size.width, size.height, Bytes(pixelCount * PixelBytes)};
  PngReader reader(file);
  if (!reader.ReadInto(bitmap)) throw DataError("A PNG picture is broken: " + reader.problem);
  return bitmap;
}

Bytes EncodePng(const Bitmap& bitmap) {
  // The signs are checked first, as a negative side would turn into a huge unsigned number in the
  // product.
  if (bitmap.width <= 0 || bitmap.height <= 0 || bitmap.pixels.size() != bitmap.width * PixelBytes * bitmap.height)
    throw ArgumentError("The pixels do not fit the size of the picture", "bitmap");
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  png.width = bitmap.width;
  png.height = bitmap.height;
  png.format = PNG_FORMAT_RGBA;
  png.flags = PNG_IMAGE_FLAG_FAST;
  // This is the worst case; the write below replaces it with the length actually used.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
  Bytes file(size);
  // A negative stride tells libpng that the bottom row comes first in memory.
  const auto bottomUp = -static_cast<png_int_32>(bitmap.width * PixelBytes);
  if (!png_image_write_to_memory(&png, file.data(), &size, 0, bitmap.pixels.data(), bottomUp, nullptr))
    throw DataError(Concat("A picture could not be packed: ", std::string_view(png.message)));
  file.resize(size);
  file.shrink_to_fit();
  return file;
}

}  // namespace engine
