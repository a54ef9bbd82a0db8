// make_etc2_check FOLDER: three ETC2 textures, and beside each level the picture that a GPU must decode it to. Every
// block has one colour, so that picture is known without a decoder.
#include <algorithm>
#include <array>

#include "modelling/json.h"
#include "modelling/output.h"

namespace modelling {
namespace {

using Rgba = std::array<uint8_t, 4>;

constexpr int BlockSide = 4;

std::string BigEndian(uint64_t value) {
  std::string bytes;
  for (int shift = 56; shift >= 0; shift -= 8) bytes += char(value >> shift & 255);
  return bytes;
}
std::string LittleEndian(uint32_t value) {
  std::string bytes;
  for (int shift = 0; shift < 32; shift += 8) bytes += char(value >> shift & 255);
  return bytes;
}

/// One colour whose red, green and blue are given in 16 steps. Both halves of the block have it as their base, with the
/// first table of shades, whose pixels of index 0 are lighter by 2.
struct Paint {
  int red, green, blue;
  uint8_t alpha;

  std::string Block() const {
    constexpr uint64_t Sameness = 0x11;  // a step in both halves of its byte
    // Alpha: the base, a factor of 1, and the table whose index 4 adds nothing.
    constexpr uint64_t FactorAndTable = 1 << 4 | 13;
    uint64_t indices = 0;
    for (int pixel = 0; pixel < BlockSide * BlockSide; ++pixel) indices = indices << 3 | 4;
    return BigEndian(uint64_t(alpha) << 56 | FactorAndTable << 48 | indices) +
           BigEndian(red * Sameness << 56 | green * Sameness << 48 | blue * Sameness << 40);
  }
  Rgba Decoded() const {
    const auto light = [](int step) { return uint8_t(std::min(255, step * 17 + 2)); };
    return {light(red), light(green), light(blue), alpha};
  }
};

struct Level {
  std::string blocks, control;
};

/// The first row comes first in both.
Level MakeLevel(int width, int height, int seed) {
  const int columns = (width + BlockSide - 1) / BlockSide;
  const auto paintAt = [&](int column, int row) {
    const int number = row * columns + column + seed;
    return Paint{number % 16, number * 5 / 3 % 16, (row + 3 * seed) % 16, uint8_t(255 - number * 7 % 200)};
  };
  Level level;
  for (int row = 0; row * BlockSide < height; ++row) {
    for (int column = 0; column < columns; ++column) level.blocks += paintAt(column, row).Block();
  }
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      for (const uint8_t channel : paintAt(x / BlockSide, y / BlockSide).Decoded()) level.control += char(channel);
    }
  }
  return level;
}

/// A KTX file with one level.
std::string Container(const std::string& blocks, int width, int height) {
  using namespace std::string_literals;
  constexpr uint32_t Endianness = 0x04030201, Etc2WithAlpha = 0x9279, Rgba8 = 0x1908;
  const std::string orientation = "KTXorientation\0S=r,T=d\0"s;
  std::string file = "\xABKTX 11\xBB\r\n\x1A\n"s;
  for (const uint32_t word : {Endianness, 0u, 1u, 0u, Etc2WithAlpha, Rgba8, uint32_t(width), uint32_t(height), 0u, 0u,
                              1u, 1u, uint32_t(orientation.size() + 5), uint32_t(orientation.size())})
    file += LittleEndian(word);
  return file + orientation + '\0' + LittleEndian(uint32_t(blocks.size())) + blocks;
}

Json SaveBlob(const std::filesystem::path& folder, const std::string& bytes) {
  const std::string hash = Sha256(bytes), path = "blobs/" + hash.substr(0, 2) + "/" + hash;
  SaveFile(folder / path, bytes);
  return Json::Object({{"path", path}, {"sha256", hash}, {"bytes", bytes.size()}});
}

void MakeCheck(const std::filesystem::path& folder) {
  const std::string package = "Textures/etc2-check.utx";
  std::vector<Json> textures;
  for (const auto& [width, height] : {std::pair(64, 64), {128, 32}, {20, 12}}) {
    const int number = int(textures.size()) + 1;
    std::vector<Json> mips, controls;
    for (int w = width, h = height;; w = std::max(1, w / 2), h = std::max(1, h / 2)) {
      const Level level = MakeLevel(w, h, number + int(mips.size()));
      mips.push_back(Json::Object({{"level", mips.size()}, {"blob", SaveBlob(folder, Container(level.blocks, w, h))}}));
      controls.push_back(SaveBlob(folder, level.control));
      if (w == 1 && h == 1) break;
    }
    textures.push_back(Json::Object({{"package", package},
                                     {"texture_encoding", "ETC2-RGBA8-sRGB"},
                                     {"export_index", number},
                                     {"width", width},
                                     {"height", height},
                                     {"etc2_mips", Json::List(mips)},
                                     {"controls", Json::List(controls)}}));
  }
  SaveFile(
      folder / "fixture.json",
      Json::Object({{"schema_version", 1}, {"source_bank_sha256", Sha256(package)}, {"textures", Json::List(textures)}})
          .Text());
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeCheck); }
