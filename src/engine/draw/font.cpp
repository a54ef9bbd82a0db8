/*
 * Opens font files through FreeType, picks a face for each character and renders its glyph as
 * 8-bit coverage. The constructor puts the files into one table and fills a plain and a bold list
 * with indices into it. LookUp searches one of these lists, and the Shape it returns tells Draw
 * which face and glyph to load. All sizes share one face object, so Draw sets the pixel size anew
 * each time.
 */
#include "engine/draw/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_GLYPH_H
#include FT_STROKER_H

#include <algorithm>

#include "engine/base.h"
#include "runtime/errors.h"
#include "runtime/resources.h"

namespace engine {
namespace {

// FreeType counts in 64ths of a pixel.
constexpr float SubPixels = 64;

}  // namespace

struct Font::Faces {
  struct File {
    std::string path;
    // FreeType reads from this memory as long as the face is open, so both are kept together.
    Bytes bytes;
    FT_Face face = nullptr;
  };

  Faces() {
    if (FT_Init_FreeType(&library) != 0) throw NotSupportedError("The font library did not start");
  }
  // This also closes the faces, and it runs before `files` is destroyed, while their bytes still
  // exist.
  ~Faces() { FT_Done_FreeType(library); }

  // A face that both weights name is opened once.
  int Open(const std::string& path) {
    if (const auto known = std::ranges::find(files, path, &File::path); known != files.end())
      return int(known - files.begin());
    std::optional<Bytes> bytes = ReadResource(path, "ttf");
    if (!bytes) throw NotFoundError("There is no font " + path);
    File& file = files.emplace_back(File{path, std::move(*bytes)});
    if (FT_New_Memory_Face(library, file.bytes.data(), FT_Long(file.bytes.size()), 0, &file.face) != 0 ||
        !FT_IS_SCALABLE(file.face))
      throw DataError("The font " + path + " cannot be read");
    return int(files.size()) - 1;
  }

  FT_Face operator[](int index) const { return files[std::size_t(index)].face; }

  // Replaces the glyph by its outer border; 1.5 pixels become a radius of 96. Without a stroker
  // the glyph stays as it was.
  void Widen(FT_Glyph& glyph, float pixels) const {
    FT_Stroker stroker = nullptr;
    if (FT_Stroker_New(library, &stroker) != 0) return;
    FT_Stroker_Set(stroker, FT_Fixed(pixels * SubPixels), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
    FT_Glyph_StrokeBorder(&glyph, stroker, false, true);
    FT_Stroker_Done(stroker);
  }

  FT_Library library = nullptr;
  std::vector<File> files;
};

Font::Font(std::uint32_t id, std::span<const std::string> facePaths, std::span<const std::string> boldPaths)
    : id(id), faces(std::make_unique<Faces>()) {
  if (facePaths.empty()) throw ArgumentError("A font needs a face");
  for (const std::string& path : facePaths) weights[0].faces.push_back(faces->Open(path));
  for (const std::string& path : boldPaths.empty() ? facePaths : boldPaths)
    weights[1].faces.push_back(faces->Open(path));
  const FT_Face first = (*faces)[0];
  ascent = float(first->ascender) / float(first->units_per_EM);
  lineHeight = float(first->height) / float(first->units_per_EM);
}

Font::~Font() = default;

// Takes the first face with a nonzero glyph index, or else the first face with index 0. The
// advance comes in font units: 600 at 1000 units per em gives 0.6.
Font::Shape Font::LookUp(const Weight& weight, char32_t sign) const {
  const auto has =
      std::ranges::find_if(weight.faces, [&](int face) { return FT_Get_Char_Index((*faces)[face], sign); });
  const int chosen = has != weight.faces.end() ? *has : weight.faces.front();
  const FT_Face face = (*faces)[chosen];
  const FT_UInt index = FT_Get_Char_Index(face, sign);
  FT_Fixed advance = 0;
  FT_Get_Advance(face, index, FT_LOAD_NO_SCALE, &advance);
  return {index, chosen, float(advance) / float(face->units_per_EM)};
}

Font::Bitmap Font::Draw(const Shape& shape, int pixelSize, float outline) const {
  const FT_Face face = (*faces)[shape.face];
  FT_Glyph glyph = nullptr;
  if (FT_Set_Pixel_Sizes(face, 0, FT_UInt(pixelSize)) != 0 ||
      FT_Load_Glyph(face, shape.index, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0 ||
      FT_Get_Glyph(face->glyph, &glyph) != 0)
    return {};
  if (outline > 0) faces->Widen(glyph, outline);
  const bool drawn = FT_Glyph_To_Bitmap(&glyph, FT_RENDER_MODE_NORMAL, nullptr, true) == 0;
  // Ownership starts only here, because a successful conversion frees the outline glyph and puts
  // the bitmap glyph in its place.
  const std::unique_ptr<FT_GlyphRec, void (*)(FT_Glyph)> owned(glyph, FT_Done_Glyph);
  if (!drawn) return {};

  const auto& picture = *reinterpret_cast<FT_BitmapGlyph>(glyph);
  Bitmap bitmap{picture.left, picture.top, int(picture.bitmap.width), int(picture.bitmap.rows)};
  for (int row = 0; row < bitmap.height && bitmap.width > 0; ++row) {
    // A row may be padded in memory, so rows are copied one by one.
    const unsigned char* start = picture.bitmap.buffer + std::ptrdiff_t(row) * picture.bitmap.pitch;
    bitmap.pixels.insert(bitmap.pixels.end(), start, start + bitmap.width);
  }
  return bitmap;
}

}  // namespace engine
