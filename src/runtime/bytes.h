#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "runtime/errors.h"

namespace runtime {

using Byte = std::uint8_t;
using Bytes = std::vector<Byte>;
using ByteSpan = std::span<const Byte>;
using SharedBytes = std::shared_ptr<const Bytes>;

// The same memory, seen the other way. Nothing is checked or copied.
inline ByteSpan AsBytes(std::string_view text) { return {reinterpret_cast<const Byte*>(text.data()), text.size()}; }
inline std::string_view AsText(ByteSpan bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

inline Bytes ToBytes(ByteSpan bytes) { return Bytes(bytes.begin(), bytes.end()); }
inline Bytes ToBytes(std::string_view text) { return ToBytes(AsBytes(text)); }
inline SharedBytes Share(Bytes bytes) { return std::make_shared<const Bytes>(std::move(bytes)); }

namespace detail {
[[noreturn]] void ThrowBeyondEnd();
}

static_assert(std::endian::native == std::endian::little, "ReadLittle and WriteLittle copy the bytes as they stand");

// Integers, float and double. DataError beyond the end.
template <class N>
  requires std::is_arithmetic_v<N>
N ReadLittle(ByteSpan bytes, std::size_t at) {
  if (at > bytes.size() || bytes.size() - at < sizeof(N)) detail::ThrowBeyondEnd();
  N value;
  std::memcpy(&value, bytes.data() + at, sizeof value);
  return value;
}

template <class N>
  requires std::is_arithmetic_v<N>
void WriteLittle(std::span<Byte> bytes, std::size_t at, N value) {
  if (at > bytes.size() || bytes.size() - at < sizeof(N)) detail::ThrowBeyondEnd();
  std::memcpy(bytes.data() + at, &value, sizeof value);
}

// FNV-1a. `Step` mixes one more value into a hash that began as `Start`.
template <class U, U offset, U prime>
struct Fnv {
  static constexpr U Start = offset;
  static constexpr U Step(U hash, U value) { return (hash ^ value) * prime; }
};
using Fnv32Hash = Fnv<std::uint32_t, 2166136261u, 16777619u>;
using Fnv64Hash = Fnv<std::uint64_t, 14695981039346656037ull, 1099511628211ull>;
std::uint32_t Fnv32(ByteSpan bytes);
std::uint64_t Fnv64(ByteSpan bytes);

// Lower case.
std::string Hex(ByteSpan bytes);

// Random bytes from the system, which are safe for secrets.
void RandomBytes(std::span<Byte> bytes);
// 32 lower-case hex digits.
std::string NewId();

}  // namespace runtime
