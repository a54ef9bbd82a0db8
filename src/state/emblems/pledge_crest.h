#pragma once

#include <optional>

#include "state/requests.h"

namespace orvessa {

enum class PledgeCrestKind { Clan = 0, Ally = 1 };

struct CrestOpcode {
  enum : int { Clan = 0x6A, Ally = 0xAF };
};
struct CrestRequest {
  enum : int { UploadClan = 0x09, Clan = 0x67, UploadAlly = 0x91, Ally = 0x92 };
};

// The small pictures beside the names of a clan's and an alliance's members: their size, requests and files.
struct PledgeCrest {
  static constexpr int MinimumClanLevel = 3, HeaderBytes = 128, Height = 12, TextureHeight = 16, MarginRows = 4;
  static constexpr int MaximumDownloadBytes = 384;

  struct Download {
    PledgeCrestKind kind = PledgeCrestKind::Clan;
    std::int32_t crestId = 0;
    std::optional<Bytes> dds;  // none: there is no such crest
  };

  static constexpr int Width(PledgeCrestKind kind) { return kind == PledgeCrestKind::Clan ? 16 : 8; }
  static constexpr int FileBytes(PledgeCrestKind kind) { return HeaderBytes + Width(kind) * TextureHeight / 2; }
  static constexpr int Opcode(PledgeCrestKind kind) {
    return kind == PledgeCrestKind::Clan ? CrestRequest::UploadClan : CrestRequest::UploadAlly;
  }

  static Bytes RequestClan(std::int32_t clanId, std::int32_t crestId);
  static Bytes RequestAlly(std::int32_t crestId, std::int32_t allyId, std::int32_t clanId);
  static Bytes Upload(PledgeCrestKind kind, ByteSpan dds);
  static Bytes Delete(PledgeCrestKind kind);

  // Returns nothing for a packet that is not a well-formed crest.
  static std::optional<Download> TryReadDownload(ByteSpan packet);
  // Returns the pixels of a decoded crest without the margin at its top: RGBA, bottom row first.
  static Bytes VisibleRows(PledgeCrestKind kind, ByteSpan decodedBottomFirst);
  // Encodes the visible pixels (RGBA, top row first) as a DXT1 file. Any thread.
  static Bytes Encode(PledgeCrestKind kind, ByteSpan rgbaTopFirst);
};

}  // namespace orvessa
