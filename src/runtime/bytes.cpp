#include "runtime/bytes.h"

#include <sys/random.h>

#include <array>
#include <cerrno>

namespace runtime {
namespace {

template <class Hash>
auto HashOf(ByteSpan bytes) {
  auto hash = Hash::Start;
  for (Byte byte : bytes) hash = Hash::Step(hash, byte);
  return hash;
}

}  // namespace

void detail::ThrowBeyondEnd() { throw DataError("A number lies beyond the end of its data"); }

std::uint32_t Fnv32(ByteSpan bytes) { return HashOf<Fnv32Hash>(bytes); }
std::uint64_t Fnv64(ByteSpan bytes) { return HashOf<Fnv64Hash>(bytes); }

std::string Hex(ByteSpan bytes) {
  static constexpr char digits[] = "0123456789abcdef";
  std::string text(bytes.size() * 2, '\0');
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    text[2 * i] = digits[bytes[i] >> 4];
    text[2 * i + 1] = digits[bytes[i] & 15];
  }
  return text;
}

void RandomBytes(std::span<Byte> bytes) {
  while (!bytes.empty()) {
    const ssize_t got = getrandom(bytes.data(), bytes.size(), 0);
    if (got >= 0)
      bytes = bytes.subspan(std::size_t(got));
    else if (errno != EINTR)
      throw CryptoError("The system gives no random bytes");
  }
}

std::string NewId() {
  std::array<Byte, 16> bytes;
  RandomBytes(bytes);
  return Hex(bytes);
}

}  // namespace runtime
