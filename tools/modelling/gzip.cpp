/*
 * Packs a string into a gzip stream with a single deflate call, into a buffer sized beforehand for
 * the largest possible result.
 */
#include "modelling/gzip.h"

#include <zlib.h>

#include <stdexcept>

namespace modelling {

std::string Gzip(std::string bytes) {
  // Adding 16 makes zlib write a gzip header and trailer instead of its own.
  constexpr int GzipWindow = 16 + MAX_WBITS, MemoryLevel = 8;
  z_stream stream{};
  if (deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, GzipWindow, MemoryLevel, Z_DEFAULT_STRATEGY) != Z_OK)
    throw std::runtime_error("Packing could not begin");
  std::string packed(deflateBound(&stream, bytes.size()), '\0');
  stream.next_in = reinterpret_cast<Bytef*>(bytes.data());
  stream.avail_in = bytes.size();
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = packed.size();
  const int result = deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  if (result != Z_STREAM_END) throw std::runtime_error("Packing failed");
  return packed;
}

}  // namespace modelling
