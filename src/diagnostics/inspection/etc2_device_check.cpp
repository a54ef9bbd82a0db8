/*
 * Checks that the GPU samples ETC2 textures as expected, by comparing them with decoded RGBA
 * files. Run tests what the device supports and reads the fixture, Check goes through both colour
 * modes and all mip levels of a texture, and Compare draws one level into a float target and
 * measures the largest error. A missing format ends early with a status in the proof, while bad
 * data or a difference throws, so "passed" is set only after every comparison has held.
 */
#include "diagnostics/inspection/etc2_device_check.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "content/delivery/ui_delivery_data.h"
#include "content/local/local_asset_reader.h"
#include "content/trust/sha256_digest.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/render/canvas.h"
#include "engine/resources.h"
#include "models/materials/material_texture_loader.h"
#include "runtime/demand.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

constexpr const char* Scope =
    "Explicit point sampling of local complete ETC2 chains versus independent decoded RGBA controls. Native UVs, "
    "filtering, game appearance and other devices require separate acceptance.";
constexpr std::int64_t MostFixtureBytes = 65'536;
constexpr std::size_t TextureCount = 3;
constexpr int LargestSide = 256, Channels = 4, Alpha = 3;

// `etc2Mips` is what gets uploaded; `controls` holds the expected pixels, one file for each mip
// level, in the order of the levels.
struct Record {
  std::string package, textureEncoding;
  int exportIndex = 0, width = 0, height = 0;
  std::vector<MaterialTextureMip> etc2Mips;
  std::vector<DeliveredFile> controls;
};
void Fields(auto& json, Record& record) {
  json("package", record.package);
  json("texture_encoding", record.textureEncoding);
  json("export_index", record.exportIndex);
  json("width", record.width);
  json("height", record.height);
  json("etc2_mips", record.etc2Mips);
  json("controls", record.controls);
}

struct Fixture {
  int schemaVersion = 0;
  std::string sourceBankSha256;
  std::vector<Record> textures;
};
void Fields(auto& json, Fixture& fixture) {
  json("schema_version", fixture.schemaVersion);
  json("source_bank_sha256", fixture.sourceBankSha256);
  json("textures", fixture.textures);
}

bool IsSide(int side) { return side >= 1 && side <= LargestSide; }
// Sides never fall below 1: at level 7, a 256 by 64 texture measures 2 by 1.
int SideAt(int side, int level) { return std::max(1, side >> level); }

// The standard sRGB encoding: a linear 0.5 becomes about 0.735. It undoes the decoding that the
// GPU applies when it samples an sRGB texture.
float ToShown(float linear) {
  return linear <= 0.0031308f ? linear * 12.92f : 1.055f * std::pow(linear, 0.41666666f) - 0.055f;
}

// Spans -1 to 1 and is drawn with an identity matrix, with uv from 0 to 1 across it. As the target
// has the size of the mip level, each texel gets one pixel.
Owned<Mesh> MakeQuad() {
  MeshData data;
  data.Write(Attribute::Position, std::vector<Vec3>{{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}});
  data.Write(Attribute::Uv0, std::vector<Vec2>{{0, 0}, {1, 0}, {1, 1}, {0, 1}});
  data.AddPart(std::vector<std::uint32_t>{0, 1, 2, 0, 2, 3});
  return Mesh::Create(std::move(data), /*keepData=*/false);
}

// Returns the pixels as the GPU delivers them, the bottom row first.
std::vector<float> Draw(Texture& texture, int width, int height, int level) {
  Shader* shader = Engine::Current().resources.ShaderAt("ETC2Probe");
  if (!shader || !shader->IsSupported()) throw NotSupportedError("ETC2 diagnostic shader unavailable");
  static const PropertyId MainTexture("_MainTex"), Level("_Level");
  const Owned<Material> material = Material::Create(*shader, "ETC2 check");
  material->values.Set(MainTexture, Ref<Texture>(texture));
  material->values.Set(Level, float(level));
  const Owned<Mesh> quad = MakeQuad();
  Owned<RenderTexture> target;
  try {
    target = RenderTexture::Create({.name = "ETC2 check",
                                    .width = width,
                                    .height = height,
                                    .format = TextureFormat::RgbaFloat,
                                    .depth = false,
                                    .linear = true});
  } catch (const NotSupportedError&) {
    throw NotSupportedError("ETC2 diagnostic target creation failed", std::current_exception());
  }
  {
    // A pixel that the quad misses keeps -1, which no control value between 0 and 1 can equal. The
    // block ends the canvas before the pixels are read back.
    Canvas canvas(*target, Vec4(-1));
    canvas.Draw(*quad, *material, Mat4(1));
  }
  const Bytes read = ReadPixels(*target);
  // Four floats for each pixel: a 4 by 4 level gives 256 bytes and 64 floats.
  std::vector<float> pixels(read.size() / sizeof(float));
  std::memcpy(pixels.data(), read.data(), read.size());
  return pixels;
}

// `proof` must outlive this task; Run keeps it in its own frame and awaits each call.
Task<> Check(ETC2DeviceCheck::Proof* proof, std::string root, Record record, CancelToken token) {
  // The controls must cover the whole mip chain, since they also set the number of levels compared
  // below.
  Demand(record.textureEncoding == MaterialTextureCatalog::Etc2 && IsSide(record.width) && IsSide(record.height) &&
             std::ssize(record.controls) == UIDeliveryData::MipCount(record.width, record.height),
         "ETC2 diagnostic control dimensions differ");
  const MaterialTextureRecord source{.package = record.package,
                                     .textureEncoding = record.textureEncoding,
                                     .exportIndex = record.exportIndex,
                                     .width = record.width,
                                     .height = record.height,
                                     .etc2Mips = record.etc2Mips};
  // The same data is uploaded once as linear and once as sRGB, so that both ways of sampling are
  // tested.
  for (const bool linear : {true, false}) {
    const Owned<Texture> texture = co_await MaterialTextureLoader::Load(root, source, linear, Wrap::Clamp, token);
    // Filtering would blend neighbouring texels, and the result could not be compared with single
    // control pixels.
    texture->SetSampling({.filter = Filter::Point});
    // Otherwise a texture that was uploaded in another format could pass without any ETC2
    // sampling.
    Demand(texture->Options().format == TextureFormat::Etc2Rgba8 &&
               texture->Options().levels == std::ssize(record.controls),
           "ETC2 upload format/mip count differs");
    for (int level = 0; level < std::ssize(record.controls); ++level) {
      token.ThrowIfCancelled();
      const int width = SideAt(record.width, level), height = SideAt(record.height, level);
      const DeliveredFile& control = record.controls[level];
      Demand(control.bytes == std::int64_t(width) * height * Channels, "ETC2 decoded control size differs");
      // The entry is checked before its path is used, and the bytes are checked before they serve
      // as the expected values.
      ValidateBlob(control);
      const Bytes rgba = co_await LocalAssetReader::Read(root, control.path, control.bytes, /*exact=*/true, token);
      VerifyBytes(rgba, control);
      // Throws above the tolerance, so the proof collects only levels that have passed.
      const float error = ETC2DeviceCheck::Compare(*texture, rgba, width, height, level, linear);
      proof->maxError = std::max(proof->maxError, error);
      ++proof->comparisons;
      // Counts both colour modes: a 4 by 4 texture with three levels adds 2 * (16 + 4 + 1) = 42
      // pixels and 6 comparisons.
      proof->pixels += width * height;
      proof->results.push_back({record.package, record.exportIndex, level, width, height, linear, error});
    }
  }
  ++proof->textures;
}

}  // namespace

std::string ETC2DeviceCheck::Hash(ByteSpan bytes) { return FastSha256::Hash(bytes).Hex(); }

Task<ETC2DeviceCheck::Proof> ETC2DeviceCheck::Run(std::string packagedRoot, CancelToken token) {
  const DeviceFacts& facts = Engine::Current().device.facts;
  const bool supported = facts.textures.contains(TextureFormat::Etc2Rgba8);
  // The status is set in advance to the reason for the next early return, and is replaced once
  // that hurdle is passed.
  Proof proof{.status = "unsupported",
              .engineVersion = facts.engineVersion,
              .device = facts.gpu,
              .api = facts.graphicsApi,
              .colorSpace = "Linear",
              .scope = Scope,
              .etc2Supported = supported,
              .tolerance = Tolerance};
  if (!supported) co_return proof;
  proof.status = "float-target-unavailable";
  // The float format is required both as a target and as a texture.
  if (!facts.targets.contains(TextureFormat::RgbaFloat) || !facts.textures.contains(TextureFormat::RgbaFloat))
    co_return proof;

  const std::string root = packagedRoot + "/ETC2Check";
  const Bytes text = co_await LocalAssetReader::Read(root, "fixture.json", MostFixtureBytes, /*exact=*/false, token);
  const Fixture fixture = FromJson<Fixture>(AsText(text));
  Demand(fixture.schemaVersion == 1 && fixture.textures.size() == TextureCount && IsHash(fixture.sourceBankSha256),
         "ETC2 diagnostic fixture differs");
  // Taken from the bytes as they were read, not from the parsed values, so it identifies the exact
  // fixture.
  proof.fixtureSha256 = Hash(text);
  proof.sourceBankSha256 = fixture.sourceBankSha256;
  // If a texture fails, the exception leaves Run and the partial proof is lost.
  for (const Record& record : fixture.textures) co_await Check(&proof, root, record, token);
  proof.status = "passed";
  co_return proof;
}

float ETC2DeviceCheck::Compare(Texture& texture, ByteSpan rgba, int width, int height, int level, bool linear) {
  // Ties the size of the controls to that of the level, which keeps `rgba[i]` within range in the
  // loop below.
  Demand(IsSide(width) && IsSide(height) && level >= 0 && level < texture.Options().levels &&
             width == SideAt(texture.Width(), level) && height == SideAt(texture.Height(), level) &&
             std::ssize(rgba) == width * height * Channels,
         "ETC2 comparator texture/control dimensions differ");
  // The bottom row comes first, and the values are compared index by index, so the control files
  // must store their rows in that order too.
  const std::vector<float> pixels = Draw(texture, width, height, level);
  float largest = 0;
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    // Value 9 is channel 1 of pixel 2.
    const std::size_t channel = i % Channels;
    const float expected = rgba[i] / 255.0f, read = pixels[i];
    // A control byte of 128 stands for 0.502. The linear texture yields that directly; the sRGB
    // one yields about 0.216, which ToShown brings back to 0.502. Alpha is never sRGB encoded, so
    // it is compared as read.
    const float actual = linear || channel == Alpha ? read : ToShown(read), error = std::abs(actual - expected);
    // Written this way to catch NaN as well.
    if (!(error <= Tolerance))
      throw DataError(Concat("ETC2 sample differs at mip ", level, ", pixel ", i / Channels, ", channel ", channel,
                             ": ", actual, " vs ", expected));
    largest = std::max(largest, error);
  }
  return largest;
}

}  // namespace orvessa
