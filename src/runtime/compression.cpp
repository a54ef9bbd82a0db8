/*
 * Unpacks and packs zlib data piece by piece. For packed data an Unpacker holds a function bound
 * to an Inflater, which takes input from a span or a source and counts the output against a limit.
 * ReadToEnd and Unpack run Collect, which reads until a read gives 0. That 0 is kept for the end,
 * so a read goes on until it has at least one byte, the end or an error.
 */
#include "runtime/compression.h"

#define ZLIB_CONST
#include <zlib.h>

#include <algorithm>
#include <limits>
#include <new>

#include "runtime/errors.h"

namespace runtime {

namespace {

constexpr std::size_t pieceSize = 64 * 1024;
constexpr int defaultMemoryLevel = 8;

// zlib reads the framing from this number: with the usual MAX_WBITS of 15, -15 is bare deflate
// data, 15 has a zlib header and 31 a gzip header. Packing and unpacking must use the same value.
int WindowBits(Packing packing) {
  constexpr int gzipFlag = 16;
  return packing == Packing::Raw ? -MAX_WBITS : packing == Packing::Zlib ? MAX_WBITS : MAX_WBITS + gzipFlag;
}

// zlib counts in 32 bits.
uInt Portion(std::uint64_t size) {
  return static_cast<uInt>(std::min<std::uint64_t>(size, std::numeric_limits<uInt>::max()));
}

// Call it only when avail_in is 0, or unread input is lost. zlib keeps the pointer, so the bytes
// must stay in place until they are used up.
void Feed(z_stream& stream, ByteSpan& input) {
  stream.next_in = input.data();
  stream.avail_in = Portion(input.size());
  input = input.subspan(stream.avail_in);
}

class Inflater {
 public:
  // The input is `given`, and then what the source has, if there is one.
  Inflater(ByteSpan given, ByteSource source, Packing packing, std::uint64_t maximum)
      : input(given), source(std::move(source)), allowed(maximum) {
    if (inflateInit2(&stream, WindowBits(packing)) != Z_OK) throw std::bad_alloc();
  }
  // zlib's inner state points back to the stream, so the object must stay where it is.
  Inflater(const Inflater&) = delete;
  ~Inflater() { inflateEnd(&stream); }

  std::size_t Read(std::span<Byte> into) {
    // An error is final. Without this, a read after the error for surplus bytes would find `ended`
    // set and return 0, like a clean end.
    if (failure) std::rethrow_exception(failure);
    try {
      return Inflate(into);
    } catch (...) {
      failure = std::current_exception();
      throw;
    }
  }

 private:
  // `into` must not be empty, because clamp needs an upper bound of at least 1. With 10 bytes
  // allowed and a span of 64, room is 10; once they are delivered, room is 1, and a byte that
  // arrives there is one too many.
  std::size_t Inflate(std::span<Byte> into) {
    // At the limit there is room for one byte, to see whether it comes.
    const uInt room = Portion(std::clamp<std::uint64_t>(allowed, 1, into.size()));
    stream.next_out = into.data();
    stream.avail_out = room;
    while (!ended && stream.avail_out == room) {
      // inflate runs even without new input, since it may still hold output. Only if it then makes
      // no progress did the data end too early.
      const bool hasInput = HasInput();
      const int result = inflate(&stream, Z_NO_FLUSH);
      if (result == Z_MEM_ERROR) throw std::bad_alloc();
      if (result == Z_BUF_ERROR && !hasInput) throw EndOfStreamError("Packed data ends too early");
      if (result != Z_OK && result != Z_STREAM_END) {
        throw DataError(std::string("Packed data is damaged: ") + (stream.msg ? stream.msg : zError(result)));
      }
      ended = result == Z_STREAM_END;
      if (ended && HasInput()) throw DataError("Packed data has bytes after its end");
    }
    const std::size_t count = room - stream.avail_out;
    if (count > allowed) throw DataError("Packed data is larger than allowed");
    allowed -= count;
    return count;
  }

  bool HasInput() {
    if (stream.avail_in > 0) return true;
    // Refilled only when zlib has used up the old piece, because its pointer leads into this
    // buffer.
    if (input.empty() && source) {
      piece.resize(pieceSize);
      input = {piece.data(), source(piece)};
    }
    Feed(stream, input);
    return stream.avail_in > 0;
  }

  z_stream stream{};
  ByteSpan input;
  ByteSource source;
  Bytes piece;
  std::uint64_t allowed;
  bool ended = false;
  std::exception_ptr failure;
};

// The Inflater is shared because std::function needs a target that can be copied.
ByteSource Inflating(ByteSpan given, ByteSource source, Packing packing, std::uint64_t maximum) {
  return std::bind_front(&Inflater::Read, std::make_shared<Inflater>(given, std::move(source), packing, maximum));
}

// Reads everything. Memory grows by doubling with the actual output, and up to one byte beyond `expected` as long as
// that is enough.
Bytes Collect(Unpacker& unpacker, std::size_t first, std::size_t expected) {
  Bytes bytes;
  for (std::size_t size = 0;;) {
    if (size == bytes.size()) {
      const std::size_t doubled = std::max(size * 2, first);
      // With `first` 65536 and `expected` 100000 the sizes are 65536 and then 100001. The spare
      // byte lets the last read return 0 without another doubling.
      bytes.reserve(size <= expected && doubled > expected ? expected + 1 : doubled);
      bytes.resize(bytes.capacity());
    }
    const std::size_t count = unpacker.Read(std::span(bytes).subspan(size));
    size += count;
    if (count > 0) continue;
    bytes.resize(size);
    return bytes;
  }
}

}  // namespace

Unpacker::Unpacker(ByteSource source, Packing packing, std::uint64_t maximum)
    : next(Inflating({}, std::move(source), packing, maximum)) {}

Unpacker::Unpacker(ByteSpan source, Packing packing, std::uint64_t maximum)
    : next(Inflating(source, nullptr, packing, maximum)) {}

Unpacker::Unpacker(ByteSource unpacked) : next(std::move(unpacked)) {}

std::size_t Unpacker::Read(std::span<Byte> into) {
  if (into.empty()) throw ArgumentError("There is no room to unpack into", "into");
  return next(into);
}

Bytes Unpacker::ReadToEnd() {
  constexpr std::size_t firstSize = 4096;
  return Collect(*this, firstSize, std::numeric_limits<std::size_t>::max());
}

Bytes Unpack(ByteSpan packed, Packing packing, std::size_t exactSize) {
  constexpr std::size_t usualRatio = 4;
  Unpacker unpacker(packed, packing, exactSize);
  // The first buffer follows the packed size, not the declared one: 1000 packed bytes that declare
  // a gigabyte start with 64 KiB.
  Bytes bytes = Collect(unpacker, std::max(packed.size() * usualRatio, pieceSize), exactSize);
  if (bytes.size() != exactSize) throw DataError("Packed data is smaller than declared");
  return bytes;
}

Bytes Pack(ByteSpan bytes, Packing packing) {
  z_stream stream{};
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, WindowBits(packing), defaultMemoryLevel,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    throw std::bad_alloc();
  }
  const std::unique_ptr<z_stream, decltype(&deflateEnd)> owner(&stream, deflateEnd);
  Bytes packed, piece(pieceSize);
  for (int result = Z_OK; result != Z_STREAM_END;) {
    if (stream.avail_in == 0) Feed(stream, bytes);
    stream.next_out = piece.data();
    stream.avail_out = Portion(piece.size());
    // Z_FINISH may be given only when the last portion has been handed over, and is then repeated
    // until zlib reports the end. Empty input finishes at once and still gives a valid stream.
    result = deflate(&stream, bytes.empty() ? Z_FINISH : Z_NO_FLUSH);
    packed.insert(packed.end(), piece.data(), stream.next_out);
  }
  return packed;
}

std::uint32_t Crc32(ByteSpan bytes, std::uint32_t before) {
  // A null pointer would make zlib begin anew.
  return bytes.empty() ? before : static_cast<std::uint32_t>(crc32_z(before, bytes.data(), bytes.size()));
}

// 1 is the Adler-32 of no bytes.
std::uint32_t Adler32(ByteSpan bytes) { return static_cast<std::uint32_t>(adler32_z(1, bytes.data(), bytes.size())); }

}  // namespace runtime
