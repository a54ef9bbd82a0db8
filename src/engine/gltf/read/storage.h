#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/gltf/read/json_object.h"
#include "runtime/bytes.h"

namespace engine::gltf {

/// The two chunks of a GLB file.
struct Chunks {
  explicit Chunks(ByteSpan file);

  std::string_view json;
  std::optional<ByteSpan> binary;
};

/// The buffer views of a file, each checked to lie inside its buffer, and the memory behind them.
class Storage {
 public:
  struct View {
    ByteSpan bytes;
    std::size_t stride;  // 0: tightly packed
  };

  Storage(SharedBytes file, std::optional<ByteSpan> binaryChunk, const JsonObject& root);
  Storage(const Storage&) = delete;

  const std::vector<View>& Views() const { return views; }
  std::size_t FileSize() const { return file->size(); }

 private:
  SharedBytes file;
  std::vector<Bytes> embedded;
  std::vector<View> views;
};

bool IsDataUri(std::string_view uri);
/// DataError unless it is in Base64.
Bytes DecodeDataUri(std::string_view uri);

}  // namespace engine::gltf
