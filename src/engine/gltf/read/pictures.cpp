#include "engine/gltf/read/pictures.h"

#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstdio>
#include <cstring>

// clang-format off: it needs <cstdio> before it
#include <jpeglib.h>
// clang-format on

#include "engine/math.h"
#include "runtime/numbers.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

constexpr std::size_t PixelBytes = 4, AlphaByte = 3;
// Limit for progressive pictures, which normally have a dozen scans. Each scan walks over the whole picture, even when
// it is empty.
constexpr int MostScans = 100;

class JpegReader {
 public:
  JpegReader() {
    jpeg.err = jpeg_std_error(&errors);
    jpeg.client_data = this;
    errors.error_exit = Fail;
    // A warning means that data is missing or damaged, and the library would make up the rest.
    errors.emit_message = [](j_common_ptr common, int level) {
      if (level < 0) Fail(common);
    };
    progress.progress_monitor = [](j_common_ptr common) {
      if (reinterpret_cast<j_decompress_ptr>(common)->input_scan_number > MostScans) Fail(common, "too many scans");
    };
  }
  ~JpegReader() { jpeg_destroy_decompress(&jpeg); }

  // A failure jumps back into these functions, so nothing with a destructor may live in them.
  bool ReadSize(ByteSpan file, Bitmap& bitmap) {
    if (setjmp(onFailure)) return false;
    jpeg_create_decompress(&jpeg);
    jpeg.progress = &progress;
    jpeg_mem_src(&jpeg, file.data(), file.size());
    jpeg_read_header(&jpeg, TRUE);
    bitmap.width = jpeg.image_width;
    bitmap.height = jpeg.image_height;
    return true;
  }

  bool ReadPixels(Bitmap& bitmap) {
    if (setjmp(onFailure)) return false;
    jpeg.out_color_space = JCS_EXT_RGBA;
    jpeg_start_decompress(&jpeg);
    for (int y = bitmap.height - 1; y >= 0; --y) {
      JSAMPROW row = &bitmap.pixels[y * PixelBytes * bitmap.width];
      jpeg_read_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_decompress(&jpeg);
    return true;
  }

  [[noreturn]] void Throw() const { throw DataError(Concat("A JPEG picture is broken: ", std::string_view(problem))); }

 private:
  static void Fail(j_common_ptr common) {
    char words[JMSG_LENGTH_MAX];
    common->err->format_message(common, words);
    Fail(common, words);
  }
  static void Fail(j_common_ptr common, const char* words) {
    auto* reader = static_cast<JpegReader*>(common->client_data);
    std::strncpy(reader->problem, words, sizeof reader->problem - 1);
    std::longjmp(reader->onFailure, 1);
  }

  jpeg_decompress_struct jpeg{};
  jpeg_error_mgr errors{};
  jpeg_progress_mgr progress{};
  std::jmp_buf onFailure;
  char problem[JMSG_LENGTH_MAX]{};
};

Bitmap DecodeJpeg(ByteSpan file, int largestSide, Allowance& allowance) {
  JpegReader reader;
  Bitmap bitmap;
  if (!reader.ReadSize(file, bitmap)) reader.Throw();
  if (std::max(bitmap.width, bitmap.height) > largestSide)
    throw NotSupportedError(Concat("A picture of ", bitmap.width, " x ", bitmap.height, " is too large"));
  // A block of 8 x 8 takes a bit at least: a header that promises more gets no memory.
  constexpr std::size_t MostPixelsPerByte = 8 * 8 * 8;
  const std::size_t pixelCount = static_cast<std::size_t>(bitmap.width) * bitmap.height;
  if (pixelCount / MostPixelsPerByte > file.size()) throw DataError("A JPEG picture is too short for its size");
  allowance.Spend(pixelCount * PixelBytes);
  bitmap.pixels.resize(pixelCount * PixelBytes);
  if (!reader.ReadPixels(bitmap)) reader.Throw();
  return bitmap;
}

Bitmap DecodeAllowedPng(ByteSpan file, int largestSide, Allowance& allowance) {
  const BitmapSize size = PngSize(file);
  // Leaves pictures that are too large to DecodePng, which refuses them for that reason.
  if (std::max(size.width, size.height) <= largestSide) allowance.Spend(PixelBytes * size.width * size.height);
  return DecodePng(file, largestSide);
}

// Between sRGB and linear light, in steps that are fine enough to give every byte back as it was.
struct LightTables {
  static constexpr int Brightest = 8191;

  LightTables() {
    for (std::size_t i = 0; i < toLight.size(); ++i) toLight[i] = RoundTo<int>(ToLinear({i / 255.0f}).r * Brightest);
    for (int i = 0; i <= Brightest; ++i) toByte[i] = RoundTo<Byte>(ToScreen(Vec4(float(i) / Brightest)).r * 255);
  }

  std::array<int, 256> toLight;
  std::array<Byte, Brightest + 1> toByte;
};

Bitmap Halved(const Bitmap& large, bool linear) {
  static const LightTables tables;
  Bitmap small{std::max(1, large.width / 2), std::max(1, large.height / 2)};
  small.pixels.resize(PixelBytes * small.width * small.height);
  const std::size_t rowBytes = PixelBytes * large.width;
  const std::size_t right = large.width > 1 ? PixelBytes : 0, above = large.height > 1 ? rowBytes : 0;
  const auto& light = tables.toLight;
  Byte* to = small.pixels.data();
  for (std::size_t y = 0; y < std::size_t(small.height); ++y) {
    for (std::size_t x = 0; x < std::size_t(small.width); ++x) {
      const Byte* from = large.pixels.data() + 2 * (y * rowBytes + x * PixelBytes);
      for (std::size_t i = 0; i < PixelBytes; ++i, ++from) {
        const Byte a = from[0], b = from[right], c = from[above], d = from[above + right];
        *to++ = linear || i == AlphaByte ? (a + b + c + d + 2) / 4
                                         : tables.toByte[(light[a] + light[b] + light[c] + light[d] + 2) / 4];
      }
    }
  }
  return small;
}

}  // namespace

Bitmap DecodePicture(ByteSpan file, int largestSide, Allowance& allowance) {
  if (AsText(file).starts_with("\xff\xd8\xff")) return DecodeJpeg(file, largestSide, allowance);
  if (AsText(file).starts_with("\x89PNG")) return DecodeAllowedPng(file, largestSide, allowance);
  throw NotSupportedError("A picture is neither PNG nor JPEG");
}

void AddLevels(std::vector<Bitmap>& levels, bool linear) {
  while (levels.back().width > 1 || levels.back().height > 1) levels.push_back(Halved(levels.back(), linear));
}

}  // namespace engine::gltf
