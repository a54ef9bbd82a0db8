/*
 * Cuts a GLB file into its JSON and binary chunks, and the buffers into the views that the JSON
 * describes. Chunks holds spans into the file and copies nothing, so the file must outlive it.
 * Storage gets the binary chunk together with the shared file, which keeps those bytes alive, and
 * owns the decoded bytes of buffers that are embedded as data URIs.
 */
#include "engine/gltf/read/storage.h"

#include "runtime/base64.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

constexpr std::size_t HeaderSize = 12, ChunkHeaderSize = 8, LargestStride = 252;
constexpr std::uint32_t Version = 2;
// The length of BIN is given because a plain literal would end at its zero byte, and 3 characters
// never equal a kind of 4.
constexpr std::string_view Magic = "glTF", JsonChunk = "JSON", BinaryChunk{"BIN\0", 4};

// The size is tested first, since the reads at 4 and 8 need it. The stated length must match
// exactly, so surplus bytes are refused like missing ones.
void CheckHeader(ByteSpan file) {
  if (file.size() < HeaderSize) throw DataError("The file is too short for a GLB file");
  if (!AsText(file).starts_with(Magic)) throw DataError("The file is no GLB file");
  if (const auto version = ReadLittle<std::uint32_t>(file, 4); version != Version)
    throw NotSupportedError(Concat("GLB version ", version, " is not supported"));
  if (const auto length = ReadLittle<std::uint32_t>(file, 8); length != file.size())
    throw DataError(Concat("The file says that it has ", length, " bytes, but has ", file.size()));
}

}  // namespace

Chunks::Chunks(ByteSpan file) {
  CheckHeader(file);
  ByteSpan rest = file.subspan(HeaderSize);
  // The first round runs even when nothing is left, so a file with only a header fails below
  // instead of passing without JSON.
  for (int index = 0; index == 0 || !rest.empty(); ++index) {
    // Subtracts only once the chunk header is known to fit. With 20 bytes left, a length of 12
    // passes and ends the loop, and 13 fails.
    if (rest.size() < ChunkHeaderSize || ReadLittle<std::uint32_t>(rest, 0) > rest.size() - ChunkHeaderSize)
      throw DataError(Concat("Chunk ", index, " ends after the file"));
    const std::string_view kind = AsText(rest.subspan(4, 4));
    const ByteSpan contents = rest.subspan(ChunkHeaderSize, ReadLittle<std::uint32_t>(rest, 0));
    if (index == 0 && kind != JsonChunk) throw DataError("The first chunk is not JSON");
    if (index == 0) json = AsText(contents);
    // Other kinds of chunks, and binary ones in a later place, are skipped.
    if (index == 1 && kind == BinaryChunk) binary = contents;
    rest = rest.subspan(ChunkHeaderSize + contents.size());
  }
  while (json.ends_with('\0')) json.remove_suffix(1);  // padding should be blanks, but not every exporter knows
}

Storage::Storage(SharedBytes fileBytes, std::optional<ByteSpan> binaryChunk, const JsonObject& root)
    : file(std::move(fileBytes)) {
  std::vector<ByteSpan> buffers;
  for (const JsonObject& buffer : root.Objects("buffers")) {
    const std::string uri = buffer.Text("uri");
    if (!uri.empty() && !IsDataUri(uri)) buffer.Fail("lies outside the file");
    // Only the first buffer may lack a URI; it stands for the binary chunk.
    if (uri.empty() && (!buffers.empty() || !binaryChunk)) buffer.Fail("has no bytes");
    // The spans are kept while embedded grows, so Bytes must leave its contents in place when it
    // is moved.
    const ByteSpan bytes = uri.empty() ? *binaryChunk : ByteSpan(embedded.emplace_back(DecodeDataUri(uri)));
    const std::uint64_t length = buffer.Size("byteLength");
    if (length > bytes.size()) buffer.Fail(Concat("says that it has ", length, " bytes, but has ", bytes.size()));
    // Leaves out padding: if a chunk of 12 bytes has a byteLength of 10, views are checked against
    // 10.
    buffers.push_back(bytes.first(length));
  }
  for (const JsonObject& view : root.Objects("bufferViews")) {
    const ByteSpan buffer = buffers[view.RequiredIndex("buffer", buffers.size())];
    const std::uint64_t offset = view.Size("byteOffset", 0), length = view.Size("byteLength");
    if (offset + length > buffer.size()) view.Fail("ends after its buffer");
    const std::uint64_t stride = view.Size("byteStride", 0);
    if (stride > LargestStride) view.Fail("has too long a stride");
    views.push_back({buffer.subspan(offset, length), stride});
  }
}

bool IsDataUri(std::string_view uri) { return uri.starts_with("data:"); }

Bytes DecodeDataUri(std::string_view uri) {
  // Of the part before the first comma only the ending counts, so the media type is ignored:
  // data:text/plain;base64,AAAA decodes AAAA.
  const std::size_t comma = uri.find(',');
  if (comma == uri.npos || !uri.substr(0, comma).ends_with(";base64")) throw DataError("A data URI is not in Base64");
  return FromBase64(uri.substr(comma + 1));
}

}  // namespace engine::gltf
