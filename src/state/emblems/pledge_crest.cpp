/*
 * Builds the requests for crests, reads the packets that bring them, and converts between pictures
 * of 12 rows and DXT1 files of 16. The four extra rows form a margin at the top, which Encode
 * fills and VisibleRows cuts off again. Encode returns exactly the length that Upload demands: 256
 * bytes for a clan and 192 for an alliance.
 */
#include "state/emblems/pledge_crest.h"

#include <algorithm>

#include "runtime/text_numbers.h"
#include "state/emblems/color_block.h"
#include "state/emblems/dds_header.h"

namespace orvessa {
namespace {

// One opcode byte and three 4-byte numbers, which is a packet whose length field is 0.
constexpr int ShortestDownload = 13;
// Valid fields: caps, height, width, pixel format, linear size.
constexpr std::uint32_t CrestFlags = 0x81007;

}  // namespace

Bytes PledgeCrest::RequestClan(std::int32_t clanId, std::int32_t crestId) {
  RequireArgument(clanId >= 0 && crestId >= 1, "crestId");
  return BeginRequest(CrestRequest::Clan).D(clanId).D(crestId).Bytes();
}

Bytes PledgeCrest::RequestAlly(std::int32_t crestId, std::int32_t allyId, std::int32_t clanId) {
  RequireArgument(crestId >= 1 && allyId >= 0 && clanId >= 0, "crestId");
  return BeginRequest(CrestRequest::Ally).D(0).D(crestId).D(allyId).D(clanId).Bytes();
}

Bytes PledgeCrest::Upload(PledgeCrestKind kind, ByteSpan dds) {
  if (std::ssize(dds) != FileBytes(kind))
    throw ArgumentError(Concat("Crest must be a ", Width(kind), "×16 DXT1 DDS"), "dds");
  return BeginRequest(Opcode(kind)).D(FileBytes(kind)).B(dds).Bytes();
}

// Sends the opcode of an upload with a length of 0 and no file after it.
Bytes PledgeCrest::Delete(PledgeCrestKind kind) { return BeginRequest(Opcode(kind)).D(0).Bytes(); }

std::optional<PledgeCrest::Download> PledgeCrest::TryReadDownload(ByteSpan packet) {
  const int opcode = WirePacket::Opcode(packet);
  if (packet.size() < ShortestDownload || (opcode != CrestOpcode::Clan && opcode != CrestOpcode::Ally)) return {};
  Download download{.kind = opcode == CrestOpcode::Clan ? PledgeCrestKind::Clan : PledgeCrestKind::Ally};
  try {
    WireReader reader(packet.subspan(1));
    // Each kind has one more number, which is not used: before the crest id for a clan, after it
    // for an alliance.
    if (download.kind == PledgeCrestKind::Clan) reader.Skip(4);
    download.crestId = reader.D();
    if (download.kind == PledgeCrestKind::Ally) reader.Skip(4);
    const std::int32_t length = reader.D();
    if (download.crestId < 1 || !Between(length, 0, MaximumDownloadBytes)) return {};
    if (length > 0) {
      // The length comes a second time only when data follows, and both must agree. With length 0,
      // `dds` stays empty, which tells the caller that there is no such crest.
      if (reader.D() != length) return {};
      download.dds = reader.B(length);
    }
    reader.End();
  } catch (const DataError&) {
    return {};
  }
  return download;
}

Bytes PledgeCrest::VisibleRows(PledgeCrestKind kind, ByteSpan decodedBottomFirst) {
  const std::size_t row = std::size_t(Width(kind)) * 4;
  // The rows run from the bottom up, so the margin lies at the end and the first 12 rows are the
  // visible ones. For a clan that takes 768 of 1024 bytes.
  if (decodedBottomFirst.size() != row * TextureHeight)
    throw ArgumentError("Decoded crest expected", "decodedBottomFirst");
  return ToBytes(decodedBottomFirst.first(row * Height));
}

Bytes PledgeCrest::Encode(PledgeCrestKind kind, ByteSpan rgbaTopFirst) {
  const int width = Width(kind);
  if (std::ssize(rgbaTopFirst) != width * Height * 4)
    throw ArgumentError(Concat(width, "×12 RGBA32 expected"), "rgbaTopFirst");
  Bytes file(std::size_t(FileBytes(kind)));
  const auto write = [&file](DdsHeader::Field field, std::uint32_t value) {
    WriteLittle(std::span(file), std::size_t(field), value);
  };
  write(DdsHeader::Magic, DdsHeader::Word("DDS "));
  write(DdsHeader::Size, DdsHeader::SizeValue);
  write(DdsHeader::Flags, CrestFlags);
  write(DdsHeader::Height, TextureHeight);
  write(DdsHeader::Width, std::uint32_t(width));
  write(DdsHeader::LinearSize, std::uint32_t(FileBytes(kind) - HeaderBytes));
  write(DdsHeader::FormatSize, DdsHeader::FormatSizeValue);
  write(DdsHeader::FormatFlags, DdsHeader::HasFourCC);
  write(DdsHeader::FourCC, DdsHeader::Word("DXT1"));

  std::size_t at = HeaderBytes;
  // Blocks are written from left to right, then downwards. The margin is as high as one block, so
  // the first row of blocks holds only copies of picture row 0, and texture rows 4 to 15 take
  // picture rows 0 to 11.
  for (int top = 0; top < TextureHeight; top += 4) {
    for (int left = 0; left < width; left += 4, at += 8) {
      // All pixels count as visible, so the alpha of the input has no effect and the crest is
      // opaque.
      ColorBlock block{.pixels = {}, .visible = 0xFFFF};
      for (int i = 0; i < 16; ++i) {
        // The margin repeats the first row.
        const int row = std::max(0, top + i / 4 - MarginRows);
        const Byte* pixel = &rgbaTopFirst[std::size_t(row * width + left + i % 4) * 4];
        block.pixels[i] = {pixel[0], pixel[1], pixel[2]};
      }
      EncodeColor(block, std::span(file).subspan(at).first<8>());
    }
  }
  return file;
}

}  // namespace orvessa
