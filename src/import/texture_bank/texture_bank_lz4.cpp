/*
 * Compresses and decompresses bare LZ4 blocks. A block is a row of sequences: a token with two
 * lengths, literals, and a match given by its distance back into the output; the last sequence has
 * literals alone. Compress walks the source greedily, asking MatchFinder for the longest earlier
 * match and linking each position it passes. Decompress checks every length and distance before it
 * copies, and accepts a block only if input and output end together.
 */
#include "import/texture_bank/texture_bank_lz4.h"

#include <algorithm>
#include <cstring>

#include "runtime/errors.h"

namespace orvessa {
namespace {

// A match length is stored less 4, a nibble of 15 announces further length bytes, and a distance
// has to fit into two bytes.
constexpr std::size_t ShortestMatch = 4, NibbleFull = 15, MaxDistance = 65'535;
// The format allows no matches at the end of a block: none may begin in its last 12 bytes or reach the last 5.
constexpr std::size_t NoMatchStart = 12, LastLiterals = 5;
// `Depth` limits the candidates tried per position: more may find longer matches but takes more
// time.
constexpr int HashLog = 16, Depth = 32;
// Short runs are copied in pieces of this fixed size, wherever there is room to write beyond them.
constexpr std::size_t Piece = 16;
constexpr const char* Damaged = "Texture bank LZ4 stream is damaged";

[[noreturn, gnu::cold]] void Refuse(const char* message) { throw DataError(message); }

struct Match {
  std::size_t length = 0, distance = 0;
};

// Finds, for each position, the earlier ones that begin with the same hash.
class MatchFinder {
 public:
  explicit MatchFinder(ByteSpan source) : source(source), heads(1 << HashLog, Nowhere), links(MaxDistance + 1) {}

  Match Longest(std::size_t at) const {
    Match best;
    std::uint32_t from = heads[HashAt(at)];
    // Candidates run from the nearest to the farthest. Within the window their ring entries have
    // not been overwritten yet, so the distance must be checked before the link is followed.
    for (int tries = 0; tries < Depth && from != Nowhere && at - from <= MaxDistance; ++tries) {
      // The comparison stops before the last 5 bytes, which must remain literals. The earlier data
      // may run into the current position, which gives an overlapping match.
      const Byte* end = std::mismatch(&source[at], &source[source.size() - LastLiterals], &source[from]).first;
      // On equal length the nearer match stays. A mere hash collision can give fewer than 4 bytes,
      // which Compress rejects.
      if (std::size_t(end - &source[at]) > best.length) best = {std::size_t(end - &source[at]), at - from};
      from = links[from & MaxDistance];
    }
    return best;
  }

  void Link(std::size_t at) { links[at & MaxDistance] = std::exchange(heads[HashAt(at)], std::uint32_t(at)); }

 private:
  static constexpr std::uint32_t Nowhere = UINT32_MAX;

  std::uint32_t HashAt(std::size_t at) const {
    // The product wraps at 32 bits and its top 16 bits select the head. Four bytes must be
    // readable at `at`, which holds for positions before the search end.
    return ReadLittle<std::uint32_t>(source, at) * 2654435761u >> (32 - HashLog);
  }

  ByteSpan source;
  std::vector<std::uint32_t> heads, links;  // the links are a ring as long as the window
};

Byte* WriteLength(Byte* to, std::size_t length) {
  if (length < NibbleFull) return to;
  // 300 becomes 255 and 30. A final byte below 255 is required even when nothing is left, so 15
  // becomes a single 0.
  for (length -= NibbleFull; length >= 255; length -= 255) *to++ = 255;
  *to++ = Byte(length);
  return to;
}

// The last sequence has no match.
Byte* WriteSequence(Byte* to, ByteSpan literals, Match match) {
  // Example: 20 literals and a match of 10 at distance 300 give the token 0xF6, the length byte 5,
  // the literals, and the distance as 0x2C 0x01. The remaining match length of 6 fits into the
  // token.
  const std::size_t extra = match.length == 0 ? 0 : match.length - ShortestMatch;
  *to++ = Byte(std::min(literals.size(), NibbleFull) << 4 | std::min(extra, NibbleFull));
  to = std::ranges::copy(literals, WriteLength(to, literals.size())).out;
  if (match.length == 0) return to;
  *to++ = Byte(match.distance);
  *to++ = Byte(match.distance >> 8);
  return WriteLength(to, extra);
}

[[gnu::always_inline]] inline std::size_t ReadLength(std::size_t nibble, const Byte*& from, const Byte* end) {
  if (nibble < NibbleFull) return nibble;
  for (std::size_t length = nibble;;) {
    if (from == end) Refuse(Damaged);
    length += *from;
    if (*from++ != 255) return length;
  }
}

// Copies a match, which may overlap its own output and then repeats.
[[gnu::always_inline]] inline void CopyMatch(Byte* to, std::size_t distance, std::size_t length, std::size_t room) {
  const Byte* from = to - distance;
  // Writes 32 bytes whatever the length; later sequences overwrite the excess. With a distance of
  // at least 16 neither copy overlaps itself, but the second may read what the first wrote, so
  // their order matters.
  if (distance >= Piece && length <= 2 * Piece && room >= 2 * Piece) {
    std::memcpy(to, from, Piece);
    std::memcpy(to + Piece, from + Piece, Piece);
    return;
  }
  for (std::size_t done = 0; done < length;) {
    // Each run can use all that is already repeated: distance 3 and length 10 are copied as 3, 6
    // and 1. `done` stays a multiple of the distance until the last run, so reading from `from`
    // keeps the pattern in phase.
    const std::size_t run = std::min(length - done, distance + done);
    std::memcpy(to + done, from, run);
    done += run;
  }
}

}  // namespace

std::size_t TextureBankLz4::Compress(ByteSpan source, std::span<Byte> target) {
  if (target.size() < Bound(source.size())) throw RangeError("The target is too short", "target");
  // Sources of up to 12 bytes give 0 here and become a single run of literals. An empty source
  // becomes one zero token.
  const std::size_t searchEnd = source.size() - std::min(source.size(), NoMatchStart);
  MatchFinder finder(source);
  Byte* to = target.data();
  std::size_t literalsFrom = 0;
  for (std::size_t at = 0; at < searchEnd;) {
    // The search precedes Link, otherwise the position would find itself at distance 0.
    const Match match = finder.Longest(at);
    if (match.length < ShortestMatch) {
      finder.Link(at++);
      continue;
    }
    to = WriteSequence(to, source.subspan(literalsFrom, at - literalsFrom), match);
    literalsFrom = at + match.length;
    while (at < std::min(literalsFrom, searchEnd)) finder.Link(at++);
  }
  return WriteSequence(to, source.subspan(literalsFrom), {}) - target.data();
}

void TextureBankLz4::Decompress(ByteSpan block, std::span<Byte> target) {
  const Byte *from = block.data(), *const fromEnd = from + block.size();
  Byte *to = target.data(), *const toEnd = to + target.size();
  for (;;) {
    // Reached when a block ends after a match, although the last sequence must consist of
    // literals.
    if (from == fromEnd) Refuse(Damaged);
    const std::size_t token = *from++;

    const std::size_t literals = ReadLength(token >> 4, from, fromEnd);
    const std::size_t room = std::min(fromEnd - from, toEnd - to);
    // A full piece is copied even for fewer literals, provided both sides have 16 bytes left. The
    // pointers then advance by the true count.
    if (literals <= Piece && room >= Piece)
      std::memcpy(to, from, Piece);
    else if (literals <= room)
      std::copy_n(from, literals, to);
    else
      Refuse("LZ4 literals overflow");
    from += literals;
    to += literals;
    if (from == fromEnd) break;

    if (fromEnd - from < 2) Refuse("LZ4 offset truncated");
    const std::size_t distance = from[0] | from[1] << 8;
    from += 2;
    const std::size_t length = ReadLength(token & NibbleFull, from, fromEnd) + ShortestMatch;
    // A distance beyond what has been written would read in front of the target.
    if (distance == 0 || distance > std::size_t(to - target.data()) || length > std::size_t(toEnd - to))
      Refuse("LZ4 match out of range");
    CopyMatch(to, distance, length, toEnd - to);
    to += length;
  }
  if (to != toEnd) Refuse("LZ4 size differs");
}

}  // namespace orvessa
