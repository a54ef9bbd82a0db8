/*
 * Decodes the signs that the fast path of SignAt leaves over, and steps back from a byte to the
 * start of its sign.
 */
#include "engine/draw/signs.h"

#include "engine/base.h"
#include "runtime/text.h"

namespace engine {
namespace {

constexpr std::size_t LongestSign = 4;

bool Continues(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) == 0x80; }

}  // namespace

Sign RareSignAt(std::string_view text, std::size_t at) {
  std::size_t next = at;
  const char32_t code = NextCodePoint(text, next);
  return {IsSurrogate(code) ? ReplacementSign : code, next - at};
}

std::size_t StartOfSign(std::string_view text, std::size_t at) {
  if (at >= text.size()) return text.size();
  std::size_t start = at;
  while (start > 0 && at - start < LongestSign && Continues(text[start])) --start;
  // Decoding forward checks that the sign really reaches this byte; a stray continuation byte
  // counts as a sign of its own.
  return start + SignAt(text, start).length > at ? start : at;
}

}  // namespace engine
