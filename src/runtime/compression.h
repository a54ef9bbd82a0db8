#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

#include "runtime/bytes.h"

// More output than allowed, bytes after the end and a wrong check sum are a DataError; input that ends early is an
// EndOfStreamError.
namespace runtime {

enum class Packing { Raw, Zlib, Gzip };

// Fills the front of the span and says how much; 0 at the end.
using ByteSource = std::function<std::size_t(std::span<Byte>)>;

// Unpacks piece by piece.
class Unpacker {
 public:
  Unpacker(ByteSource source, Packing packing, std::uint64_t maximum);
  // The bytes must outlive the object.
  Unpacker(ByteSpan source, Packing packing, std::uint64_t maximum);
  // For data that needs no unpacking, which is passed on unchanged.
  explicit Unpacker(ByteSource unpacked);
  Unpacker(Unpacker&&) noexcept = default;
  Unpacker& operator=(Unpacker&&) noexcept = default;

  // 0: a clean end, with everything checked. `into` must not be empty.
  std::size_t Read(std::span<Byte> into);
  // All that is left. Memory grows with what really comes.
  Bytes ReadToEnd();

 private:
  ByteSource next;
};

// A whole stream that gives less than `exactSize` is a DataError too.
Bytes Unpack(ByteSpan packed, Packing packing, std::size_t exactSize);
Bytes Pack(ByteSpan bytes, Packing packing);

std::uint32_t Crc32(ByteSpan bytes, std::uint32_t before = 0);
std::uint32_t Adler32(ByteSpan bytes);

}  // namespace runtime
