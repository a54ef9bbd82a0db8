#pragma once

#include <optional>
#include <string_view>

#include "state/requests.h"

namespace orvessa {

struct ResidenceEmblemOpcode {
  enum : int { TutorialShowHtml = 0xA6, PartTaken = Extended(0x0134) };
};
struct ResidenceEmblemRequest {
  enum : int { Part = Extended(0x0011) };
};

// The logo on the flags of a clan's residence. Its steward opens the upload, and the file goes in five parts, each of
// which the server acknowledges.
struct ResidenceEmblem {
  static constexpr std::string_view UploadMarker = "QuorrelPersonalHallEmblemV1";
  static constexpr int Side = 256, HeaderBytes = 128, ImageBytes = 65664, ChunkSize = 14336, Parts = 5;
  static constexpr int MaximumHtml = 16384;

  static Bytes OpenUpload(std::int32_t npcObjectId);
  static Bytes Part(ByteSpan dds, int part);
  static constexpr int PartSize(int part) {
    return ImageBytes - part * ChunkSize < ChunkSize ? ImageBytes - part * ChunkSize : ChunkSize;
  }

  static bool IsUploadPage(ByteSpan packet);
  // Returns the part that the server has acknowledged, or nothing for another packet.
  static std::optional<int> TryReadAck(ByteSpan packet);
  // Returns the steward's object id when `command`, from a link on his page, asks for an upload.
  static std::optional<std::int32_t> UploadCommand(std::string_view command);
};

}  // namespace orvessa
