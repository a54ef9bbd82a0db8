#pragma once

#include <optional>
#include <string_view>

#include "runtime/bytes.h"
#include "settings/base.h"

namespace orvessa {

// The text of a GLB file's first chunk. None when the bytes do not begin like such a file; empty when the chunk is said
// to be longer than the file.
inline std::optional<std::string_view> GlbJson(ByteSpan glb) {
  constexpr std::size_t LengthAt = 12, TypeAt = 16, TextAt = 20;
  const std::string_view file = AsText(glb);
  if (file.size() < TextAt || !file.starts_with("glTF") || !file.substr(TypeAt).starts_with("JSON")) return {};
  const std::size_t length = ReadLittle<std::uint32_t>(glb, LengthAt);
  return file.substr(TextAt, length <= file.size() - TextAt ? length : 0);
}

}  // namespace orvessa
