/*
 * Makes sets of files in memory, keyed by path, whose documents agree with the contents in hash
 * and size. One set is a model with ASTC textures beside it, the other a texture bank; both take
 * their pixels from AstcLevel. Contents are finished before they are hashed, so payloads come
 * first and the manifest last.
 */
#include "support/import/textured_files.h"

#include "runtime/compression.h"
#include "runtime/json.h"
#include "support/content/content_site.h"
#include "support/hex.h"

namespace support {

using namespace orvessa;

// A path that is not in `files` throws std::out_of_range.
DeclaredFile Declared(const Files& files, const std::string& path) {
  return {path, HashOf(files.at(path)), std::ssize(files.at(path))};
}

void WriteAll(const FilePath& root, const Files& files) {
  for (const auto& [path, content] : files) {
    MakeFolders((root / path).parent_path());
    WriteFileSafely(root / path, content);
  }
}

Bytes AstcLevel(int side, int mark) {
  // Blocks of one colour: a fixed head, then four channels of 16 bits.
  Bytes red = FromHex("FCFDFFFFFFFFFFFF FFFF 0000 0000 FFFF"), blue = FromHex("FCFDFFFFFFFFFFFF 0000 0000 FFFF FFFF");
  // Byte 10 is the low byte of the second channel, so a mark changes the bytes but hardly the
  // colour. Only the lowest 8 bits of the mark count.
  red[10] = Byte(mark);
  // Rounds up to whole blocks: a side of 12 gives 2, and sides from 1 to 6 give 1.
  const int blocks = (side + 5) / 6;
  Bytes level;
  // The row is i / blocks. Of two rows the first is red, of three the first two, and a single
  // block is red.
  for (int i = 0; i < blocks * blocks; ++i)
    std::ranges::copy(i / blocks * 2 < blocks ? red : blue, std::back_inserter(level));
  return level;
}

FlagWithProfile::FlagWithProfile(std::string glb, int side, engine::gltf::GlbFile flag, int mark)
    : path(std::move(glb)) {
  // The hash covers side and mark instead of pixels, which is enough to give different pictures
  // different names.
  const std::string source = HashOf(AsBytes(Concat("picture ", side, " ", mark))), uri = "images/" + source + ".png";
  files[path] = *flag.With(R"("bufferView":3)", R"("uri":")" + uri + '"').Pack();
  files[path + ".profile.json"] = ToBytes(std::string_view("{}"));

  ProfileASTCTexture texture{.sourceUri = uri, .sourceSha256 = source, .width = side, .height = side};
  std::int64_t pixelBytes = 0, payloadBytes = 0;
  // A side of 12 gives the levels 12, 6, 3 and 1: 760 bytes as RGBA, and 7 blocks or 112 bytes as
  // ASTC.
  for (int level = 0; side > 0; ++level, side /= 2) {
    const std::string stem = Concat("textures/srgb/", source, level < 10 ? "/mip-0" : "/mip-", level);
    Bytes& file = files[stem + ".astc"] = FromHex("13ABA15C 060601 000000 000000 010000");
    // Width and height are fields of three bytes; the third stays zero, which limits a side to
    // 65535.
    WriteLittle<std::uint16_t>(file, 7, side);
    WriteLittle<std::uint16_t>(file, 10, side);
    std::ranges::copy(AstcLevel(side, mark), std::back_inserter(file));
    // Declared hashes the stored file, so the header and the blocks must be complete by now.
    texture.mips.push_back({level, side, side, {stem + ".png", source, 1}, Declared(files, stem + ".astc")});
    pixelBytes += side * side * 4;
    payloadBytes += std::ssize(file) - 16;
  }
  manifest = {.schemaVersion = 1,
              .version = source,
              .profileSha256 = HashOf(files[path + ".profile.json"]),
              .geometrySha256 = HashOf(files[path]),
              .encoderSha256 = source,
              .colorSpace = "srgb",
              .blockSize = "6x6",
              .mipAlgorithm = "area-linear-alpha-policy-v2",
              .quality = "medium",
              .imageBindings = {{0, 0, 1, uri, "image/png", source}},
              .textures = {texture},
              .rgbaMipChainBytes = pixelBytes,
              .astcPayloadBytes = payloadBytes};
  files[path + ".astc.json"] = ToBytes(ToJson(manifest));
}

SmallBank::SmallBank(const std::map<std::string, int>& sides) : package{1, "Textures/Paint.utx", SourceHash} {
  for (const auto& [id, side] : sides) {
    Bytes chain;
    int levels = 0;
    // Joins all levels, the largest first, into one chain that is compressed as a whole.
    for (; side >> levels > 0; ++levels) std::ranges::copy(AstcLevel(side >> levels), std::back_inserter(chain));
    const Bytes gzip = Pack(chain, Packing::Gzip);
    // Textures of equal side have equal bytes and share this entry.
    files[BlobOf(gzip).path] = gzip;
    package.textures.push_back(
        {id, id, "", "color", "ASTC_6x6", "gzip", side, side, levels, int(chain.size()), BlobOf(gzip)});
  }
  // The package is written out only after its last texture, as its hash names the file and goes
  // into the manifest.
  const Bytes document = ToBytes(ToJson(package));
  const std::string path = "packages/" + HashOf(document) + ".json";
  files[path] = document;
  const int count = int(sides.size());
  manifest = {1, count, {1, 1, 0, true}, HashOf(document), 1000, {{package.source, Declared(files, path), count}}};
  files["manifest.json"] = ToBytes(ToJson(manifest));
}

engine::gltf::GlbFile SmallBank::Flag(const std::string& id) {
  return engine::gltf::GlbFile::Flag().With(
      R"("name":"colours")", Concat(R"("name":"colours","extras":{"ov_texture":{"texture_id":")", id,
                                    R"(","origin":"top-left","source_package_sha256":")", SourceHash,
                                    R"(","source_export_index":1,"source_serialized_sha256":")", SourceHash, R"("}})"));
}

}  // namespace support
