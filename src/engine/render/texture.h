#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "engine/base.h"
#include "engine/bitmap.h"
#include "engine/render/texture_format.h"
#include "engine/scene/object.h"
#include "runtime/bytes.h"

namespace engine {

enum class Filter { Point, Bilinear, Trilinear };
enum class Wrap { Repeat, Clamp, Mirror, MirrorOnce };

struct Sampling {
  Filter filter = Filter::Bilinear;
  Wrap u = Wrap::Clamp, v = Wrap::Clamp;
  int anisotropy = 0;  // counts only while the quality allows it
  bool operator==(const Sampling&) const = default;
};

struct TextureOptions {
  std::string name{};
  TextureFormat format = TextureFormat::Rgba8;
  int width = 0, height = 0;
  int layers = 0;  // above 0: an array
  int levels = 1;
  bool linear = false;  // for data; colours are decoded from sRGB when sampled
  Sampling sampling{};
};

struct PictureOptions {
  bool linear = false, levels = true;
  bool topRowFirst = false;  // keeps the file's order of rows
  Sampling sampling{};
  bool operator==(const PictureOptions&) const = default;
};

// Pixels on the GPU, bottom row first. No copy stays in memory. Without graphics a texture has its options only.
class Texture : public Object {
 public:
  // `levels`: none or all, largest first, without headers; each level holds all its layers.
  static Owned<Texture> Create(const TextureOptions& options, ByteSpan levels = {});
  // With `layers` the picture is that many of equal height, stacked from the top down.
  static Owned<Texture> FromPng(ByteSpan file, std::string name, const PictureOptions& options, int layers = 0);
  static Owned<Texture> CopyLayer(const Texture& array, int layer);
  static Texture& White();
  static Texture& Grey();
  static Texture& Black();

  // Uploads whole rows. For compressed formats these are rows of blocks, which `firstRow` then counts, too.
  void Upload(ByteSpan rows, int level = 0, int layer = 0, int firstRow = 0);
  void MakeLevels();
  const TextureOptions& Options() const { return options; }
  int Width() const { return options.width; }
  int Height() const { return options.height; }
  void SetSampling(const Sampling& sampling);

 protected:
  explicit Texture(TextureOptions options);
  static void CheckOptions(const TextureOptions& options);
  void Allocate();
  void Free();
  virtual bool IsTarget() const { return false; }
  void Dispose() override;
  std::size_t MemoryBytes() const;
  std::int64_t& HeldBytes() const;
  std::int64_t& HeldCount() const;

  TextureOptions options;
  unsigned handle = 0;  // 0: nothing on the GPU

 private:
  friend class Gpu;
  void ApplySampling(bool anisotropy) const;

  mutable bool samplingIsStale = true, appliedAnisotropy = false;
};

}  // namespace engine
