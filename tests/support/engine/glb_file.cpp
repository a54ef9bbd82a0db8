/*
 * Builds a small skinned and animated flag as a GLB file, piece by piece. Flag writes the binary
 * part by hand to match the offsets in FlagJson, and With edits the JSON as plain text, each time
 * in a copy. Pack joins both parts into the final bytes, so changes have to be made before it. The
 * layout of the binary and the numbers in the JSON must be changed together.
 */
#include "support/engine/glb_file.h"

#include <gtest/gtest.h>

#include "runtime/base64.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

// The type N sets the width of each number, so callers name it or cast to it: a plain 1 would take
// four bytes instead of one.
template <class N>
void Append(Bytes& bytes, std::initializer_list<N> numbers) {
  for (const N number : numbers) {
    bytes.resize(bytes.size() + sizeof number);
    WriteLittle(bytes, bytes.size() - sizeof number, number);
  }
}

void AppendChunk(Bytes& file, std::string_view kind, ByteSpan contents, Byte padding) {
  // Rounds up to a multiple of 4, as GLB requires, and the stored length includes the padding.
  // Five bytes of contents give a length of 8 and three bytes of padding.
  const std::uint32_t length = (contents.size() + 3) / 4 * 4;
  Append(file, {length});
  file.insert(file.end(), kind.begin(), kind.end());
  file.insert(file.end(), contents.begin(), contents.end());
  file.resize(file.size() + length - contents.size(), padding);
}

// PICTURE and ALL stand for sizes that Flag fills in, so the text is not valid JSON before that.
// The views follow each other: 4 vertices of 52 bytes end at 208, 6 indices of 2 bytes at 220, and
// 272 bytes of matrices and keys at 492, where the picture starts.
constexpr std::string_view FlagJson = R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[2,0]}],
"nodes":[{"name":"hip","translation":[1,0,0],"children":[1]},{"name":"tip","translation":[3,0,0]},
 {"name":"flag","mesh":0,"skin":0,"extras":{"wind":[1,2.5,"west"]}}],
"skins":[{"joints":[0,1],"inverseBindMatrices":7}],
"meshes":[{"name":"cloth","primitives":[{"attributes":{"POSITION":0,"NORMAL":1,"TANGENT":2,"TEXCOORD_0":3,
 "JOINTS_0":4,"WEIGHTS_0":5},"indices":6,"material":0}]}],
"materials":[{"name":"dyed","pbrMetallicRoughness":{"baseColorTexture":{"index":0},"metallicFactor":0}}],
"textures":[{"source":0,"sampler":0}],"samplers":[{"magFilter":9728}],
"images":[{"name":"colours","bufferView":3,"mimeType":"image/png"}],
"animations":[
 {"name":"wave","samplers":[{"input":8,"output":9}],"channels":[{"sampler":0,"target":{"node":1,"path":"translation"}}]},
 {"name":"turn","samplers":[{"input":10,"output":11}],"channels":[{"sampler":0,"target":{"node":0,"path":"rotation"}}]}],
"accessors":[
 {"bufferView":0,"byteOffset":0,"componentType":5126,"count":4,"type":"VEC3"},
 {"bufferView":0,"byteOffset":12,"componentType":5126,"count":4,"type":"VEC3"},
 {"bufferView":0,"byteOffset":24,"componentType":5126,"count":4,"type":"VEC4"},
 {"bufferView":0,"byteOffset":40,"componentType":5123,"normalized":true,"count":4,"type":"VEC2"},
 {"bufferView":0,"byteOffset":44,"componentType":5121,"count":4,"type":"VEC4"},
 {"bufferView":0,"byteOffset":48,"componentType":5121,"normalized":true,"count":4,"type":"VEC4"},
 {"bufferView":1,"componentType":5123,"count":6,"type":"SCALAR"},
 {"bufferView":2,"byteOffset":0,"componentType":5126,"count":2,"type":"MAT4"},
 {"bufferView":2,"byteOffset":128,"componentType":5126,"count":2,"type":"SCALAR"},
 {"bufferView":2,"byteOffset":136,"componentType":5126,"count":2,"type":"VEC3"},
 {"bufferView":2,"byteOffset":160,"componentType":5126,"count":2,"type":"SCALAR"},
 {"bufferView":2,"byteOffset":168,"componentType":5126,"count":2,"type":"VEC4"},
 {"bufferView":2,"byteOffset":200,"componentType":5126,"count":6,"type":"VEC3"}],
"bufferViews":[{"buffer":0,"byteLength":208,"byteStride":52},{"buffer":0,"byteOffset":208,"byteLength":12},
 {"buffer":0,"byteOffset":220,"byteLength":272},{"buffer":0,"byteOffset":492,"byteLength":PICTURE}],
"buffers":[{"byteLength":ALL}]})";

}  // namespace

GlbFile GlbFile::Flag() {
  Bytes binary;
  // The corners go round from the lower left: lower right, upper right, upper left. The indices
  // below rely on this order. Each vertex takes 40 bytes of floats, 4 of texture coordinates and 8
  // of joints and weights, 52 in all.
  for (const auto& [right, top] : {std::pair(false, false), {true, false}, {true, true}, {false, true}}) {
    Append<float>(binary,
                  {right ? 4.0f : 1, top ? 2.0f : 0, 0, /* normal */ 0.6f, 0, 0.8f, /* tangent */ 0.8f, 0, -0.6f, 1});
    // The top has v = 0, because glTF counts v downwards from the top of the picture. As
    // normalized numbers, 65535 means 1.
    Append(binary, {std::uint16_t(right ? 65535 : 0), std::uint16_t(top ? 0 : 65535)});
    // Joint 9 does not exist, but its weight is 0, so a reader must not fail on it.
    Append<Byte>(binary, {0, 1, 9, 9, /* weights */ Byte(right ? 0 : 255), Byte(right ? 255 : 0), 0, 0});
  }
  Append<std::uint16_t>(binary, {0, 1, 2, 0, 2, 3});
  // Each matrix undoes the rest position of its joint, column by column: the hip is at x = 1 and
  // the tip at 1 + 3 = 4.
  for (const float x : {-1, -4}) Append<float>(binary, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, 0, 0, 1});
  Append<float>(binary, {0, 1, /* places */ 3, 0, 0, 3, 2, 0});
  // A turn of 120 degrees about z is (0, 0, 0.866, 0.5), and its negative is the same turn.
  // Blending from (0, 0, 0, 1) without flipping the sign would go the long way round, by 240
  // degrees.
  Append<float>(binary, {0, 2, /* turns, the second as its negative */ 0, 0, 0, 1, 0, 0, -0.8660254f, -0.5f});
  Append<float>(binary, {0, 0, 0, 3, 0, 0, 8, 0, 0, /* second cubic key */ 0, 0, 0, 3, 2, 0, 0, 0, 0});
  const Bytes picture = FlagPicture();
  binary.insert(binary.end(), picture.begin(), picture.end());
  return GlbFile{std::string(FlagJson), binary}
      .With("PICTURE", std::to_string(picture.size()))
      .With("ALL", std::to_string(binary.size()));
}

// Moves the vertices to a new block behind the old binary and drops the indices, so vertices are
// drawn in order. With 3 unseen vertices the count is 9 and the block has 468 bytes.
GlbFile GlbFile::LargeFlag(std::size_t unseenVertices) {
  constexpr std::size_t Stride = 52, Attributes = 6;
  const GlbFile flag = Flag();
  const std::size_t start = (flag.binary.size() + 3) / 4 * 4, count = unseenVertices + 6;
  GlbFile file =
      flag.With(R"("indices":6,)", "")
          .With(Concat(R"([{"byteLength":)", flag.binary.size()), Concat(R"([{"byteLength":)", start + count * Stride))
          .With(R"("byteLength":208)", Concat(R"("byteOffset":)", start, R"(,"byteLength":)", count * Stride));
  // With changes only the first match, and a changed count no longer matches, so each pass reaches
  // the next attribute. The comma keeps a count such as 42 from matching.
  for (std::size_t i = 0; i < Attributes; ++i) file = file.With(R"("count":4,)", Concat(R"("count":)", count, ","));
  // The new bytes are zero, which puts all unseen vertices at one point.
  file.binary.resize(start + unseenVertices * Stride);
  // Without indices, the two corners that the triangles share are written twice.
  for (const int corner : {0, 1, 2, 0, 2, 3})
    file.binary.insert(file.binary.end(), &flag.binary[corner * Stride], &flag.binary[(corner + 1) * Stride]);
  return file;
}

// The picture moves into the JSON, while the old one stays in the binary unused.
GlbFile GlbFile::WithPicture(const Bitmap& picture) const {
  return With(R"("bufferView":3)", R"("uri":")" + DataUri(EncodePng(picture)) + '"');
}

GlbFile GlbFile::With(std::string_view from, std::string_view to) const {
  GlbFile changed = *this;
  const std::size_t at = json.find(from);
  EXPECT_NE(at, json.npos) << from;
  // When the text is missing, the test is marked as failed but goes on with an unchanged copy.
  if (at != json.npos) changed.json.replace(at, from.size(), to);
  return changed;
}

SharedBytes GlbFile::Pack() const {
  Bytes file = ToBytes("glTF");
  // The version, then a placeholder for the total size, which is written at byte 8 once all chunks
  // are in.
  Append<std::uint32_t>(file, {2, 0});
  // Spaces keep the padded text valid JSON. The binary chunk is padded with zeros.
  AppendChunk(file, "JSON", AsBytes(json), ' ');
  // The explicit length of 4 keeps the zero byte that ends the chunk's name.
  if (!binary.empty()) AppendChunk(file, {"BIN\0", 4}, binary, 0);
  WriteLittle<std::uint32_t>(file, 8, file.size());
  return Share(ToBytes(ByteSpan(file)));  // without spare room, so that the sanitizer sees every read beyond it
}

// The bottom row comes first: blue and white, then red and green. Green has an alpha of 64, about
// a quarter, so tests can tell whether alpha survives.
Bytes FlagPicture() { return EncodePng({2, 2, {0, 0, 255, 255, 255, 255, 255, 255, 255, 0, 0, 255, 0, 255, 0, 64}}); }

std::string DataUri(ByteSpan bytes) { return "data:application/octet-stream;base64," + ToBase64(bytes); }

}  // namespace engine::gltf
