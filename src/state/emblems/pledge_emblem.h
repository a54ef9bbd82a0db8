#pragma once

#include <map>
#include <optional>

#include "state/requests.h"

namespace orvessa {

struct PledgeEmblemOpcode {
  enum : int { Chunk = Extended(0x001B) };
};
struct PledgeEmblemRequest {
  enum : int { Large = Extended(0x0010) };
};

struct PledgeEmblemRequests {
  static Bytes Large(std::int32_t crestId, std::int32_t clanId) {
    RequireArgument(crestId >= 1 && clanId >= 0, "crestId");
    return BeginRequest(PledgeEmblemRequest::Large).D(crestId).D(clanId).Bytes();
  }
};

// Joins the chunks in which the server sends a clan's large emblem. An invalid chunk cancels the assembly.
class PledgeEmblemAssembler {
 public:
  static constexpr int ChunkSize = 14336, MaximumBytes = 262272, MaximumPending = 32;

  struct Image {
    std::int32_t crestId;
    Bytes dds;
  };

  static bool IsChunk(ByteSpan packet) { return PacketKey(packet) == PledgeEmblemOpcode::Chunk; }

  // Starts the assembly of an emblem. Returns false when too many others are in progress.
  bool Expect(std::int32_t crestId);
  // Returns the file once its last chunk has arrived.
  std::optional<Image> Accept(ByteSpan packet);
  void Forget(std::int32_t crestId) { pending.erase(crestId); }
  void Clear() { pending.clear(); }
  int PendingCount() const { return int(pending.size()); }

 private:
  struct Pending {
    Bytes buffer;
    int total = 0, chunks = 0;
    std::uint32_t received = 0;  // a bit for each chunk
  };

  std::map<std::int32_t, Pending> pending;
};

}  // namespace orvessa
