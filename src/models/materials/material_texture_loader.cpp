/*
 * Loads one compressed material texture: it checks the record's mip chain, reads the levels one
 * after another into a single pooled buffer and hands that buffer to the upload scheduler. Levels
 * supplies format, sides and sizes for both encodings, so the checks and the copy loop work with
 * the same numbers. MaterialTextureCompatibility judges the encoding of a whole bank, while Load
 * tests the device again for the record it is given. No file is read until the record has passed
 * these checks.
 */
#include "models/materials/material_texture_loader.h"

#include <algorithm>
#include <limits>

#include "content/delivery/ui_delivery_data.h"
#include "content/local/local_asset_reader.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "import/astc/astc_chain_layout.h"
#include "import/astc/etc2_texture_data.h"
#include "import/pacing/texture_upload_scheduler.h"
#include "protocol/localization.h"
#include "runtime/demand.h"
#include "settings/graphics/game_graphics_settings.h"

namespace orvessa {
namespace {

// Bounds the buffer that Load rents, and keeps its running int offset far from overflow: 32 MiB is
// 33,554,432 bytes.
constexpr std::int64_t MaxChain = 32 * Mebibyte;

// Sizes of a record's mip levels, with and without file headers.
class Levels {
 public:
  // Keeps only a reference, so the record must outlive this object. In Load the record is a
  // by-value parameter, which lives in the coroutine frame.
  explicit Levels(const MaterialTextureRecord& source) : source(source) {}

  bool IsEtc2() const { return source.textureEncoding == MaterialTextureCatalog::Etc2; }
  TextureFormat Format() const { return IsEtc2() ? TextureFormat::Etc2Rgba8 : TextureFormat::Astc6x6; }
  int Width(int level) const { return ASTCChainLayout::Side(source.width, level); }
  int Height(int level) const { return ASTCChainLayout::Side(source.height, level); }
  int Payload(int level) const {
    return IsEtc2() ? ETC2TextureData::PayloadBytes(Width(level), Height(level))
                    : UIDeliveryData::PayloadBytes(Width(level), Height(level));
  }

  // Returns the total size of the payloads.
  std::int64_t Check() const {
    std::int64_t total = 0;
    for (int level = 0; level < std::ssize(source.Mips()); ++level) {
      const MaterialTextureMip& mip = source.Mips()[level];
      // Later code uses the position in Mips() as the level number, so the two must agree.
      Demand(mip.level == level, "Noncontiguous material mip chain");
      ValidateBlob(mip.blob);
      Demand(mip.blob.bytes ==
                 Payload(level) + (IsEtc2() ? ETC2TextureData::HeaderBytes : ASTCChainLayout::FileHeaderBytes),
             "Material mip byte size differs");
      // The file size is checked with its header, but only the payload counts here, because
      // headers are not copied into the buffer.
      total += Payload(level);
    }
    Demand(total <= MaxChain, "Material mip chain exceeds memory limit");
    return total;
  }

 private:
  const MaterialTextureRecord& source;
};

// `into` must have room for the level's whole payload, since std::ranges::copy does not check the
// end of its destination.
void Unpack(const Bytes& container, const MaterialTextureRecord& source, int level, std::span<Byte> into) {
  const Levels levels(source);
  const DeliveredFile& blob = source.Mips()[level].blob;
  if (levels.IsEtc2())
    std::ranges::copy(ETC2TextureData::Read(container, blob, levels.Width(level), levels.Height(level)), into.begin());
  else
    UIDeliveryData::CopyASTCPayload(container, blob, levels.Width(level), levels.Height(level), into);
}

}  // namespace

std::string_view MaterialTextureCompatibility::Preferred(bool astc, bool etc2) {
  if (!astc && !etc2) throw NotSupportedError(L::T("Нет поддерживаемого сжатого формата текстур"));
  return astc ? MaterialTextureCatalog::Astc : MaterialTextureCatalog::Etc2;
}

void MaterialTextureCompatibility::Require(std::string_view encoding, bool astc, bool etc2) {
  const bool isAstc = encoding == MaterialTextureCatalog::Astc;
  // Comes first because the test below takes whatever is not ASTC for ETC2.
  if (!isAstc && encoding != MaterialTextureCatalog::Etc2)
    throw ArgumentError("Unknown authenticated material encoding", "encoding");
  if (!(isAstc ? astc : etc2))
    throw NotSupportedError(Concat(L::T("Устройство не поддерживает формат банка текстур "), encoding));
}

Task<Owned<Texture>> MaterialTextureLoader::Load(std::string root, MaterialTextureRecord source, bool linear, Wrap wrap,
                                                 CancelToken token) {
  const Levels levels(source);
  Demand(levels.IsEtc2() || source.textureEncoding == MaterialTextureCatalog::Astc,
         "Authenticated material texture format required");
  const DeviceFacts& device = Engine::Current().device.facts;
  if (!device.textures.contains(levels.Format()))
    throw NotSupportedError(
        Concat(L::T("Устройство не поддерживает формат текстур "), levels.IsEtc2() ? "ETC2_RGBA8" : "ASTC_6x6"));
  const int count = static_cast<int>(source.Mips().size());
  // The chain must be complete: a record with fewer levels than its sides call for is refused as
  // well.
  Demand(std::max(source.width, source.height) <= device.maxTextureSize &&
             count == UIDeliveryData::MipCount(source.width, source.height),
         "Invalid material texture dimensions or mip count");

  PooledBuffer chain = RentBuffer(levels.Check());
  // The increment adds the size of the level just written and then moves on. Payloads of 400, 112
  // and 32 bytes would start at 0, 400 and 512.
  for (int level = 0, offset = 0; level < count; offset += levels.Payload(level++)) {
    token.ThrowIfCancelled();
    const DeliveredFile& blob = source.Mips()[level].blob;
    const Bytes container = co_await LocalAssetReader::Read(root, blob.path, blob.bytes, true, token);
    const std::span<Byte> into = chain.Span().subspan(offset, levels.Payload(level));
    // The worker gets pointers into this coroutine's frame. They stay valid because the loop waits
    // here before `container` goes out of scope.
    co_await RunOnWorker([from = &container, record = &source, level, into] { Unpack(*from, *record, level, into); });
  }
  token.ThrowIfCancelled();
  // Read after the last file has arrived, so a setting changed during loading still counts.
  const int anisotropy = GameGraphicsSettings::TextureAnisoLevel();
  co_return co_await TextureUploadScheduler::Upload({.name = Concat(source.package, "/", source.exportIndex),
                                                     .format = levels.Format(),
                                                     .width = source.width,
                                                     .height = source.height,
                                                     .levels = count,
                                                     .linear = linear,
                                                     .sampling = {Filter::Trilinear, wrap, wrap, anisotropy}},
                                                    std::move(chain), nullptr, token);
}

}  // namespace orvessa
