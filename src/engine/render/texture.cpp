/*
 * Creates textures, fills them and keeps the stage's account of their number and memory. Create
 * checks the options, then constructs, allocates and uploads; FromPng and CopyLayer build on it.
 * Without a GPU `handle` stays 0: arguments are still checked, but uploads and copies end before
 * they reach OpenGL. Size, format and layers have to stay as they were at allocation, because Free
 * computes from them the bytes that it takes off again. SetSampling only notes filters and
 * wrapping, which reach OpenGL through ApplySampling.
 */
#include "engine/render/texture.h"

#include <algorithm>

#include "engine/device/device_facts.h"
#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "engine/render/gpu/shader_code.h"
#include "engine/render/png_texture.h"
#include "engine/render/texture_allocation.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

// A side never falls below 1: a picture of 8 x 2 has the levels 8 x 2, 4 x 1, 2 x 1 and 1 x 1.
int SideAt(int side, int level) { return std::max(1, side >> level); }
// 0 layers means a plain texture, which is handled as one layer; 1 is already an array.
int LayerCount(const TextureOptions& options) { return std::max(1, options.layers); }

std::size_t LayerBytes(const TextureOptions& options, int level, TextureFormat format) {
  return PictureBytes(format, SideAt(options.width, level), SideAt(options.height, level));
}
std::size_t LayerBytes(const TextureOptions& options, int level) { return LayerBytes(options, level, options.format); }

// For 4 x 4 pixels of Rgba8 with 3 levels and 2 layers this is (64 + 16 + 4) * 2 = 168.
std::size_t AllBytes(const TextureOptions& options, TextureFormat format) {
  std::size_t bytes = 0;
  for (int level = 0; level < options.levels; ++level)
    bytes += LayerBytes(options, level, format) * LayerCount(options);
  return bytes;
}
std::size_t AllBytes(const TextureOptions& options) { return AllBytes(options, options.format); }

GLint GlWrap(Wrap wrap) {
  if (wrap == Wrap::Repeat) return GL_REPEAT;
  if (wrap == Wrap::Clamp) return GL_CLAMP_TO_EDGE;
  // Without the extension MirrorOnce becomes an endless mirror, which agrees with it between -1
  // and 1.
  const bool once = wrap == Wrap::MirrorOnce && Gpu::Current()->abilities.mirrorOnce;
  return once ? GL_MIRROR_CLAMP_TO_EDGE_EXT : GL_MIRRORED_REPEAT;
}

}  // namespace

// The base class is built before `options`, so it reads the name before the move.
Texture::Texture(TextureOptions textureOptions) : Object(textureOptions.name), options(std::move(textureOptions)) {
  ++HeldCount();
}

void Texture::CheckOptions(const TextureOptions& options) {
  RequireMainThread("Creating a texture");
  if (options.width < 1 || options.height < 1 || options.layers < 0 || options.levels < 1 ||
      options.levels > FullLevelCount(options.width, options.height))
    throw ArgumentError(Concat("Texture '", options.name, "' has an impossible size or number of levels"), "options");
  const DeviceFacts& facts = Stage::Current().facts;
  if (!facts.textures.contains(options.format))
    throw NotSupportedError(Concat("This device cannot show the format of texture '", options.name, "'"));
  const Gpu* gpu = Gpu::Current();
  if (std::max(options.width, options.height) > facts.maxTextureSize || (gpu && options.layers > gpu->abilities.layers))
    throw NotSupportedError(Concat("Texture '", options.name, "' is too large for this device"));
}

Owned<Texture> Texture::Create(const TextureOptions& options, ByteSpan levels) {
  CheckOptions(options);
  if (!levels.empty() && levels.size() != AllBytes(options))
    throw ArgumentError(Concat("Texture '", options.name, "' needs ", AllBytes(options), " bytes, not ", levels.size()),
                        "levels");
  Owned<Texture> texture(new Texture(options));
  texture->Allocate();
  // The data holds level after level, and within a level layer after layer. The loop has no bound
  // of its own: it ends because the size check above makes the last upload use up the rest.
  for (int level = 0; !levels.empty(); ++level) {
    for (int layer = 0; layer < LayerCount(options); ++layer) {
      texture->Upload(levels.first(LayerBytes(options, level)), level, layer);
      levels = levels.subspan(LayerBytes(options, level));
    }
  }
  return texture;
}

TextureOptions PngTextureOptions(ByteSpan file, std::string name, const PictureOptions& picture, int layers) {
  const BitmapSize size = PngSize(file);
  TextureOptions options{
      .name = std::move(name), .layers = layers, .linear = picture.linear, .sampling = picture.sampling};
  // The layers lie above each other in the picture: 64 x 256 with 4 layers gives an array of 64 x
  // 64.
  if (size.height % LayerCount(options) != 0)
    throw DataError(Concat("Picture '", options.name, "' does not divide into ", layers, " layers"));
  options.width = size.width;
  options.height = size.height / LayerCount(options);
  options.levels = picture.levels ? FullLevelCount(options.width, options.height) : 1;
  return options;
}

Bytes UnpackPngTexture(ByteSpan file, const TextureOptions& options, bool topRowFirst) {
  Bitmap bitmap = DecodePng(file, std::max(options.width, options.height * LayerCount(options)));
  if (topRowFirst) bitmap.FlipRows();
  // The decoded rows begin at the bottom. Once flipped, they already have the first layer in
  // front, so nothing is left to reorder.
  if (topRowFirst || options.layers < 2) return std::move(bitmap.pixels);
  // Reorders the rows: the first layer is the top one, but each layer starts with its bottom row.
  Bytes pixels;
  pixels.reserve(bitmap.pixels.size());
  const std::size_t bytes = LayerBytes(options, 0);
  for (int layer = options.layers; layer-- > 0;) {
    const auto first = bitmap.pixels.begin() + layer * bytes;
    pixels.insert(pixels.end(), first, first + bytes);
  }
  return pixels;
}

Owned<Texture> Texture::FromPng(ByteSpan file, std::string name, const PictureOptions& picture, int layers) {
  const TextureOptions options = PngTextureOptions(file, std::move(name), picture, layers);
  // Create checks again; doing it here too refuses an impossible size before the picture is
  // decoded.
  CheckOptions(options);
  const Bytes pixels = UnpackPngTexture(file, options, picture.topRowFirst);
  Owned<Texture> texture = Create(options);
  const std::size_t bytes = LayerBytes(options, 0);
  for (int layer = 0; layer < LayerCount(options); ++layer)
    texture->Upload(ByteSpan(pixels).subspan(layer * bytes, bytes), 0, layer);
  // Computes the smaller levels from level 0, so it comes after the uploads of all layers.
  texture->MakeLevels();
  return texture;
}

Owned<Texture> Texture::CopyLayer(const Texture& array, int layer) {
  if (layer < 0 || layer >= array.options.layers || array.IsDying()) throw ArgumentError("No such layer", "layer");
  TextureOptions options = array.options;
  options.name = array.name;
  options.layers = 0;
  Owned<Texture> copy = Create(options);
  if (!copy->handle) return copy;
  // Binds both textures, which applies their filters: with an unsuitable filter a texture counts as incomplete, and is
  // not copied.
  for (const Texture* texture : {&array, static_cast<const Texture*>(copy.Get())})
    Gpu::Current()->Bind(FirstPropertyUnit, *texture);
  for (int level = 0; level < options.levels; ++level)
    glCopyImageSubData(array.handle, GL_TEXTURE_2D_ARRAY, level, 0, 0, layer, copy->handle, GL_TEXTURE_2D, level, 0, 0,
                       0, SideAt(options.width, level), SideAt(options.height, level), 1);
  return copy;
}

Texture& Texture::White() { return Stage::Current().Standard(StandardTexture::White); }
Texture& Texture::Grey() { return Stage::Current().Standard(StandardTexture::Grey); }
Texture& Texture::Black() { return Stage::Current().Standard(StandardTexture::Black); }

// `rows` are whole rows of the level, from `firstRow` on. In a compressed format a row is a row of
// blocks, and `firstRow` counts those.
void Texture::Upload(ByteSpan rows, int level, int layer, int firstRow) {
  RequireMainThread("Uploading a texture");
  if (level < 0 || level >= options.levels) throw ArgumentError("No such level", "level");
  if (layer < 0 || layer >= LayerCount(options)) throw ArgumentError("No such layer", "layer");
  const int width = SideAt(options.width, level), side = BlockOf(options.format).side;
  const std::size_t rowBytes = PictureBytes(options.format, width, 1);
  // The sign is tested first, because the product after it is unsigned and a negative row would
  // wrap around.
  if (firstRow < 0 || rows.size() % rowBytes != 0 || firstRow * rowBytes + rows.size() > LayerBytes(options, level))
    throw ArgumentError(Concat("These are no whole rows of texture '", name, "'"), "rows");
  // Comes after the checks, so that wrong arguments are reported without graphics too.
  if (!handle || rows.empty()) return;

  const int y = firstRow * side;
  // The last blocks may reach over the edge: with blocks of 4 and a height of 10, row 2 starts at
  // y = 8 and covers min(4, 10 - 8) = 2 pixels.
  const int height = std::min(static_cast<int>(rows.size() / rowBytes) * side, SideAt(options.height, level) - y);
  const GLenum kind = GlKindOf(options);
  const GlFormat format = GlFormatOf(options);
  Gpu::Current()->BindToChange(kind, handle);
  if (side > 1 && options.layers > 0)
    glCompressedTexSubImage3D(kind, level, 0, y, layer, width, height, 1, format.internal, rows.size(), rows.data());
  else if (side > 1)
    glCompressedTexSubImage2D(kind, level, 0, y, width, height, format.internal, rows.size(), rows.data());
  else if (options.layers > 0)
    glTexSubImage3D(kind, level, 0, y, layer, width, height, 1, format.channels, format.type, rows.data());
  else
    glTexSubImage2D(kind, level, 0, y, width, height, format.channels, format.type, rows.data());
}

void Texture::MakeLevels() {
  RequireMainThread("Making the levels of a texture");
  if (options.levels == 1) return;
  Gpu* gpu = Gpu::Current();
  // A compressed format is refused even without a GPU; for the float format it depends on what the
  // GPU can do.
  if (IsCompressed(options.format) ||
      (gpu && options.format == TextureFormat::RgbaFloat && !gpu->abilities.filtersFloats))
    throw NotSupportedError(Concat("The GPU cannot make the levels of texture '", name, "'"));
  if (!handle) return;
  gpu->BindToChange(GlKindOf(options), handle);
  glGenerateMipmap(GlKindOf(options));
}

void Texture::SetSampling(const Sampling& sampling) {
  CheckMainThread("Setting the sampling of a texture");
  // Only marks the change; the same values again leave the flag as it was.
  if (std::exchange(options.sampling, sampling) != sampling) samplingIsStale = true;
}

void Texture::ApplySampling(bool anisotropy) const {
  const Gpu::Abilities& abilities = Gpu::Current()->abilities;
  const Sampling& sampling = options.sampling;
  // Linear filters would make a float texture incomplete on a GPU that cannot filter it, so it is
  // treated like Point.
  const bool point =
      sampling.filter == Filter::Point || (options.format == TextureFormat::RgbaFloat && !abilities.filtersFloats);
  const GLint smooth = sampling.filter == Filter::Trilinear ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR_MIPMAP_NEAREST;
  const GLint near = point ? GL_NEAREST : GL_LINEAR;
  const GLenum kind = GlKindOf(options);
  glTexParameteri(kind, GL_TEXTURE_MAG_FILTER, near);
  glTexParameteri(kind, GL_TEXTURE_MIN_FILTER, options.levels == 1 ? near : point ? GL_NEAREST_MIPMAP_NEAREST : smooth);
  glTexParameteri(kind, GL_TEXTURE_WRAP_S, GlWrap(sampling.u));
  glTexParameteri(kind, GL_TEXTURE_WRAP_T, GlWrap(sampling.v));
  // Writes 1 when anisotropy is not wanted, since an earlier call may have left a higher value.
  if (abilities.anisotropy > 1)
    glTexParameteri(kind, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                    anisotropy && !point ? std::min(sampling.anisotropy, abilities.anisotropy) : 1);
  samplingIsStale = false;
  appliedAnisotropy = anisotropy;
}

void Texture::Allocate() {
  Gpu* gpu = Gpu::Current();
  if (!gpu) return;
  glGenTextures(1, &handle);
  // Counted before the storage exists, because Free takes the same bytes off again when there is
  // no room.
  HeldBytes() += MemoryBytes();
  // A new OpenGL texture has default filters, whatever `options` says.
  samplingIsStale = true;
  gpu->BindToChange(GlKindOf(options), handle);
  if (AllocateBoundTexture(options)) return;
  Free();
  throw NotSupportedError(Concat("The GPU has no room for texture '", name, "'"));
}

void Texture::Free() {
  // Without a handle no bytes were added, so none may be taken off.
  if (!handle) return;
  HeldBytes() -= MemoryBytes();
  Gpu::Current()->DeleteTexture(handle);
}

void Texture::Dispose() {
  Free();
  // The constructor counts a texture with or without a GPU, so this does not depend on the handle.
  --HeldCount();
}

// A format that is unpacked counts twice, in its own size and as Rgba8.
std::size_t Texture::MemoryBytes() const {
  return AllBytes(options) + (IsUnpacked(options.format) ? AllBytes(options, TextureFormat::Rgba8) : 0);
}

std::int64_t& Texture::HeldBytes() const {
  Holdings& held = Stage::Current().holdings;
  return IsTarget() ? held.targetBytes : held.textureBytes;
}

std::int64_t& Texture::HeldCount() const {
  Holdings& held = Stage::Current().holdings;
  return options.layers > 0 ? held.arrays : held.textures;
}

}  // namespace engine
