/*
 * Checks clan and ally crests, the large pledge emblem and the residence emblem, from the picture
 * through the DDS file to the packets and back. Expected bytes are written as hex, and pictures
 * are read through PixelOf, which counts rows from the top. A crest goes through Encode, Decode
 * and VisibleRows in this order; a large emblem has to be expected by the assembler before its
 * chunks arrive.
 */
#include <gmock/gmock.h>

#include "state/emblems/color_block.h"
#include "state/emblems/pledge_crest.h"
#include "state/emblems/pledge_emblem.h"
#include "state/emblems/pledge_emblem_decoder.h"
#include "state/emblems/residence_emblem.h"
#include "support/hex.h"
#include "support/import/mutations.h"

namespace orvessa {
namespace {

using support::FromHex;
using support::Wire;
using testing::ElementsAre;

std::string Zeros(int bytes) { return std::string(std::size_t(bytes) * 2, '0'); }

// Header fields that every file has: sizes, height, width, pixel format.
Bytes File(int width, int height, std::string_view format, std::string_view content) {
  const auto word = [](int number) {
    return Hex(Bytes{Byte(number), Byte(number >> 8), Byte(number >> 16), Byte(number >> 24)});
  };
  // The parts add up to a header of 128 bytes, and the content starts right after it. Height
  // stands before width, unlike in the arguments.
  return FromHex("44445320 7c000000 00000000" + word(height) + word(width) + Zeros(56) + "20000000" +
                 std::string(format) + Zeros(40) + std::string(content));
}
constexpr std::string_view Dxt1 = "04000000 44585431", Dxt3 = "04000000 44585433", Dxt5 = "04000000 44585435";

std::string PixelOf(const PledgeEmblemDecoder::Picture& picture, int column, int rowFromTop) {
  // Decoded pictures begin with the bottom row: in a 4 by 4 picture, column 1 of the top row is in
  // stored row 3, at byte (3 * 4 + 1) * 4 = 52.
  const int row = picture.height - 1 - rowFromTop;
  return Hex(ByteSpan(picture.pixels).subspan(std::size_t(row * picture.width + column) * 4, 4));
}

TEST(PledgeCrest, ItsRequests) {
  EXPECT_EQ(Hex(PledgeCrest::RequestClan(501, 7)), Wire("67 f5010000 07000000"));
  EXPECT_EQ(Hex(PledgeCrest::RequestAlly(7, 601, 501)), Wire("92 00000000 07000000 59020000 f5010000"));
  EXPECT_EQ(Hex(PledgeCrest::Delete(PledgeCrestKind::Clan)), Wire("09 00000000"));
  EXPECT_EQ(Hex(PledgeCrest::Delete(PledgeCrestKind::Ally)), Wire("91 00000000"));
  EXPECT_EQ(Hex(PledgeCrest::Upload(PledgeCrestKind::Ally, Bytes(192))), Wire("91 c0000000") + Zeros(192));
  EXPECT_THROW(PledgeCrest::Upload(PledgeCrestKind::Clan, Bytes(192)), ArgumentError);
  EXPECT_THROW(PledgeCrest::RequestClan(501, 0), RangeError);
  EXPECT_EQ(Hex(PledgeEmblemRequests::Large(9, 501)), Wire("d0 1000 09000000 f5010000"));
}

TEST(PledgeCrest, ADownloadIsTakenOnlyWhole) {
  const auto clan = PledgeCrest::TryReadDownload(FromHex("6a 63000000 07000000 02000000 02000000 abcd"));
  ASSERT_TRUE(clan);
  EXPECT_EQ(std::tuple(clan->kind, clan->crestId, clan->dds), std::tuple(PledgeCrestKind::Clan, 7, Bytes{0xAB, 0xCD}));
  const auto none = PledgeCrest::TryReadDownload(FromHex("af 07000000 63000000 00000000"));
  ASSERT_TRUE(none);
  EXPECT_EQ(std::tuple(none->kind, none->crestId, none->dds), std::tuple(PledgeCrestKind::Ally, 7, std::nullopt));
  // In turn: a byte after length 0, two lengths that differ, a picture cut short and one too long,
  // crest 0, an unknown opcode, and 385 bytes, which is more than is accepted.
  for (const std::string& bad :
       std::vector<std::string>{"6a 63000000 07000000 00000000 00", "6a 63000000 07000000 02000000 01000000 abcd",
                                "6a 63000000 07000000 02000000 02000000 ab",
                                "6a 63000000 07000000 02000000 02000000 abcdef", "6a 63000000 00000000 00000000",
                                "6b 63000000 07000000 00000000", "6a 63000000 07000000 81010000 81010000" + Zeros(385)})
    EXPECT_FALSE(PledgeCrest::TryReadDownload(FromHex(bad))) << bad;
}

TEST(PledgeCrest, WhatIsEncodedIsSeenAgain) {
  // The upper half red, the lower half blue.
  Bytes picture;
  // The 16 by 12 picture starts at its top row. Its alpha of 9 is not kept: the pixels come back
  // with ff.
  for (int i = 0; i < 16 * 12; ++i) {
    const bool upper = i < 16 * 6;
    picture.insert(picture.end(), {Byte(upper ? 255 : 0), 0, Byte(upper ? 0 : 255), 9});
  }
  const Bytes file = PledgeCrest::Encode(PledgeCrestKind::Clan, picture);
  EXPECT_EQ(Hex(ByteSpan(file).first(128)), Wire("44445320 7c000000 07100800 10000000 10000000 80000000" + Zeros(52) +
                                                 "20000000 04000000 44585431" + Zeros(40)));
  ASSERT_EQ(file.size(), 256u);
  PledgeEmblemDecoder::Picture seen = PledgeEmblemDecoder::Decode(file);
  ASSERT_EQ(std::pair(seen.width, seen.height), std::pair(16, 16));
  // Encoding has put four rows above the twelve, here red like the row below them. So red covers
  // rows 0 to 9, and blue starts at row 10.
  EXPECT_THAT((std::array{PixelOf(seen, 0, 0), PixelOf(seen, 15, 3), PixelOf(seen, 3, 9), PixelOf(seen, 3, 10)}),
              ElementsAre("ff0000ff", "ff0000ff", "ff0000ff", "0000ffff"));
  seen.pixels = PledgeCrest::VisibleRows(PledgeCrestKind::Clan, seen.pixels);
  // PixelOf turns rows around by the height. With 16 left here, row 6 would be looked for in
  // stored row 9, which is red, and not in row 5.
  seen.height = 12;
  EXPECT_THAT((std::array{PixelOf(seen, 0, 5), PixelOf(seen, 0, 6)}), ElementsAre("ff0000ff", "0000ffff"));
  EXPECT_EQ(PledgeCrest::Encode(PledgeCrestKind::Ally, Bytes(8 * 12 * 4)).size(), 192u);
}

TEST(ColorBlock, ItsBytes) {
  using Pixel = ColorBlock::Pixel;
  const auto encoded = [](Pixel left, Pixel right, std::uint16_t visible) {
    ColorBlock block{.pixels = {}, .visible = visible};
    for (std::size_t i = 0; i < 16; ++i) block.pixels[i] = i % 4 < 2 ? left : right;
    Bytes bytes(8);
    EncodeColor(block, std::span(bytes).first<8>());
    return Hex(bytes);
  };
  EXPECT_EQ(encoded({255, 0, 0}, {0, 255, 0}, 0), Zeros(8));
  EXPECT_EQ(encoded({255, 0, 0}, {255, 0, 0}, 0xFFFF), Wire("00f8 00f8 00000000"));
  // The index bytes hold two bits per pixel, the first pixel lowest: 50 is 01 01 00 00, so the
  // left two take colour 0 and the right two colour 1.
  EXPECT_EQ(encoded({255, 255, 255}, {0, 0, 0}, 0xFFFF), Wire("ffff 0000 50505050"));
  // Equal sums: these two lie across the first guess at the line between them.
  EXPECT_EQ(encoded({255, 0, 0}, {0, 255, 0}, 0xFFFF), Wire("00f8 e007 50505050"));
  // Invisible pixels do not count.
  EXPECT_EQ(encoded({255, 0, 0}, {0, 255, 0}, 0x3333), Wire("00f8 00f8 00000000"));
}

TEST(PledgeEmblemDecoder, EachCoding) {
  // Red over blue: the two colours, and the two steps between them.
  const std::string colors = "00f8 1f00 e4e4e4e4";
  // e4 is 11 10 01 00, so from left to right a row takes colours 0, 1, 2 and 3. Colour 2 is two
  // thirds red and one third blue: aa0055.
  const auto one = PledgeEmblemDecoder::Decode(File(4, 4, Dxt1, colors));
  EXPECT_THAT((std::array{PixelOf(one, 0, 0), PixelOf(one, 1, 0), PixelOf(one, 2, 0), PixelOf(one, 3, 3)}),
              ElementsAre("ff0000ff", "0000ffff", "aa0055ff", "5500aaff"));
  // If the first colour is not greater than the second, Dxt1 has only one step between them, and
  // number 3 is transparent black.
  const auto equal = PledgeEmblemDecoder::Decode(File(4, 4, Dxt1, "00f8 00f8 e4e4e4e4"));
  EXPECT_THAT((std::array{PixelOf(equal, 2, 0), PixelOf(equal, 3, 0)}), ElementsAre("ff0000ff", "00000000"));
  // Alpha has four bits per pixel, the low half first: 10 f2 gives 0, 1, 2 and f, widened to 00,
  // 11, 22 and ff.
  const auto three = PledgeEmblemDecoder::Decode(File(4, 4, Dxt3, "10f2000000000000" + colors));
  EXPECT_THAT((std::array{PixelOf(three, 0, 0), PixelOf(three, 1, 0), PixelOf(three, 2, 0), PixelOf(three, 3, 0)}),
              ElementsAre("ff000000", "0000ff11", "aa005522", "5500aaff"));
  // 255 to 0 in eight steps; the first four pixels take numbers 0 to 3.
  const auto five = PledgeEmblemDecoder::Decode(File(4, 4, Dxt5, "ff00 880600000000" + colors));
  // Number 2 is 255 * 6 / 7 = 218.57, cut to 218 or da; number 3 is 182, or b6.
  EXPECT_THAT((std::array{PixelOf(five, 0, 0), PixelOf(five, 1, 0), PixelOf(five, 2, 0), PixelOf(five, 3, 0)}),
              ElementsAre("ff0000ff", "0000ff00", "aa0055da", "5500aab6"));
  // The masks place blue in the first byte, green in the second and red in the third. There is no
  // alpha mask, so aa is ignored and the pixel is opaque.
  const auto plain = PledgeEmblemDecoder::Decode(FromHex(
      "44445320 7c000000 00000000 04000000 04000000" + Zeros(56) +
      "20000000 40000000 00000000 20000000 0000ff00 00ff0000 ff000000 00000000" + Zeros(20) + "332211aa" + Zeros(60)));
  EXPECT_EQ(PixelOf(plain, 0, 0), "112233ff");
}

TEST(PledgeEmblemDecoder, RefusesWhatIsNoEmblem) {
  const std::string block = "00f8 1f00 e4e4e4e4";
  // The file 516 wide is also too short for its size, yet the size is what is reported, so it has
  // to be checked before the length. The last file has one of the two blocks it needs.
  const std::pair<Bytes, const char*> cases[] = {
      {Bytes(127), "Not a DDS emblem"},
      {File(516, 4, Dxt1, block), "Unsupported DDS emblem size"},
      {File(4, 2, Dxt1, block), "Unsupported DDS emblem size"},
      {File(4, 4, "04000000 44585432", block + block), "Unsupported DDS emblem compression"},
      {File(4, 4, "40000000 00000000", block), "Unsupported DDS emblem format"},
      {File(8, 4, Dxt1, block), "Truncated DDS emblem"}};
  for (const auto& [file, text] : cases)
    EXPECT_THAT([&] { PledgeEmblemDecoder::Decode(file); }, testing::ThrowsMessage<DataError>(text));
  support::ExpectToSurviveDamage(PledgeCrest::Encode(PledgeCrestKind::Clan, Bytes(768, 0x5A)),
                                 [](ByteSpan file) { PledgeEmblemDecoder::Decode(file); });
}

// ---- The large emblem, in chunks

Bytes Chunk(int crest, int index, int total, int length) {
  return WireWriter().C(0xFE).H(0x1B).D(1).D(2).D(crest).D(index).D(total).D(length).Zeros(length).Bytes();
}

TEST(PledgeEmblemAssembler, JoinsTheChunksInAnyOrder) {
  PledgeEmblemAssembler assembler;
  EXPECT_FALSE(assembler.Accept(Chunk(7, 0, 200, 200)));  // nobody has requested it
  ASSERT_TRUE(assembler.Expect(7));
  // 14337 is one byte more than a full chunk, so the emblem needs two. The second chunk comes
  // first and twice, and the repeat does not end the emblem.
  EXPECT_FALSE(assembler.Accept(Chunk(7, 1, 14337, 1)));
  EXPECT_FALSE(assembler.Accept(Chunk(7, 1, 14337, 1)));
  const auto image = assembler.Accept(Chunk(7, 0, 14337, 14336));
  ASSERT_TRUE(image);
  EXPECT_EQ(std::pair(image->crestId, image->dds.size()), std::pair(7, std::size_t(14337)));
  EXPECT_EQ(assembler.PendingCount(), 0);
}

TEST(PledgeEmblemAssembler, AChunkThatBreaksARuleEndsTheEmblem) {
  Bytes longer = Chunk(7, 0, 200, 200);
  longer.push_back(0);
  // In turn: a total no larger than a header of 128 bytes, a total above 262272, a first chunk
  // that is not full although more must follow, an index past the last chunk, a negative index, a
  // second chunk for an emblem that fits into one, and a byte too many.
  for (const Bytes& bad : {Chunk(7, 0, 128, 128), Chunk(7, 0, 262273, 14336), Chunk(7, 0, 20000, 14335),
                           Chunk(7, 32, 262272, 14336), Chunk(7, -1, 200, 200), Chunk(7, 1, 200, 1), longer}) {
    PledgeEmblemAssembler assembler;
    assembler.Expect(7);
    EXPECT_FALSE(assembler.Accept(bad));
    EXPECT_EQ(assembler.PendingCount(), 0) << Hex(ByteSpan(bad).first(27));
  }
  PledgeEmblemAssembler assembler;
  for (int crest = 1; crest <= 32; ++crest) EXPECT_TRUE(assembler.Expect(crest));
  EXPECT_FALSE(assembler.Expect(33));
  EXPECT_TRUE(assembler.Expect(32));
}

TEST(ResidenceEmblem, ItsPackets) {
  EXPECT_EQ(Hex(ResidenceEmblem::OpenUpload(42)), Wire("23 'npc_42_emblem upload'"));
  Bytes file(65664);
  // The last of five parts starts at 4 * 14336 = 57344 and has the remaining 8320 bytes, written
  // as 80200000, behind 15 bytes of fields.
  file[4 * 14336] = 0xAB;
  const Bytes last = ResidenceEmblem::Part(file, 4);
  EXPECT_EQ(Hex(ByteSpan(last).first(16)), Wire("d0 1100 04000000 80000100 80200000 ab"));
  EXPECT_EQ(last.size(), 15u + 8320);
  EXPECT_THROW(ResidenceEmblem::Part(file, 5), RangeError);
  EXPECT_THROW(ResidenceEmblem::Part(Bytes(65663), 0), ArgumentError);

  EXPECT_TRUE(ResidenceEmblem::IsUploadPage(FromHex("a6 00000000 '<html>QuorrelPersonalHallEmblemV1'")));
  EXPECT_FALSE(ResidenceEmblem::IsUploadPage(FromHex("a6 00000000 '<html>'")));
  EXPECT_FALSE(ResidenceEmblem::IsUploadPage(FromHex("a6 00000000 5100")));
  EXPECT_EQ(ResidenceEmblem::TryReadAck(FromHex("fe 3401 03000000")), 3);
  EXPECT_EQ(ResidenceEmblem::TryReadAck(FromHex("fe 3401 03000000 00")), std::nullopt);

  EXPECT_EQ(ResidenceEmblem::UploadCommand(" npc_42_emblem upload "), 42);
  // 12345678901 exceeds 32 bits; the others have no positive number in plain digits or lack the
  // word upload.
  for (const char* other : {"npc_0_emblem upload", "npc_12345678901_emblem upload", "npc__emblem upload",
                            "npc_+4_emblem upload", "npc_42_emblem", "npc_emblem upload"})
    EXPECT_EQ(ResidenceEmblem::UploadCommand(other), std::nullopt) << other;
}

}  // namespace
}  // namespace orvessa
