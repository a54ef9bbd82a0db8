/*
 * Joins the chunks of large emblems, which may arrive in any order and for several crests at once.
 * Accept ignores a crest that Expect has not registered, and drops the entry when the file is
 * complete or a chunk does not fit.
 */
#include "state/emblems/pledge_emblem.h"

#include <algorithm>

#include "state/emblems/dds_header.h"

namespace orvessa {
namespace {

// Three bytes of packet key, 8 skipped bytes and four 4-byte numbers.
constexpr std::size_t ChunkHeaderBytes = 27;
constexpr int MaximumChunks = 32;

}  // namespace

bool PledgeEmblemAssembler::Expect(std::int32_t crestId) {
  if (crestId < 1) return false;
  if (pending.contains(crestId)) return true;
  if (PendingCount() >= MaximumPending) return false;
  pending.emplace(crestId, Pending());
  return true;
}

std::optional<PledgeEmblemAssembler::Image> PledgeEmblemAssembler::Accept(ByteSpan packet) {
  if (packet.size() < ChunkHeaderBytes || !IsChunk(packet)) return {};
  WireReader reader = BodyOf(packet);
  reader.Skip(8);
  const std::int32_t crestId = reader.D(), index = reader.D(), total = reader.D(), length = reader.D();
  const auto found = pending.find(crestId);
  if (found == pending.end()) return {};
  // Computed in 64 bits, because the index has not been checked yet and the product could overflow
  // an int.
  const std::int64_t offset = std::int64_t(index) * ChunkSize;
  if (length < 1 || length != reader.Remaining() || !Between(total, DdsHeader::Bytes + 1, MaximumBytes) ||
      !Between(index, 0, MaximumChunks - 1) || length != std::min<std::int64_t>(ChunkSize, total - offset)) {
    pending.erase(found);
    return {};
  }

  Pending& file = found->second;
  // Whichever chunk arrives first sets the total, and the later ones must repeat it.
  if (file.buffer.empty()) {
    file.total = total;
    file.chunks = (total + ChunkSize - 1) / ChunkSize;
    file.buffer.resize(std::size_t(total));
  } else if (file.total != total) {
    pending.erase(found);
    return {};
  }
  const std::uint32_t bit = 1u << index;
  if (!(file.received & bit)) std::ranges::copy(reader.View(length), file.buffer.begin() + offset);
  file.received |= bit;
  // Five chunks give ~0u >> 27 = 0x1F. MaximumBytes limits a file to 19 chunks, so the shift stays
  // below 32.
  if (file.received != ~0u >> (MaximumChunks - file.chunks)) return {};
  Image image{crestId, std::move(file.buffer)};
  pending.erase(found);
  return image;
}

}  // namespace orvessa
