/*
 * Packs a square RGBA picture into a DXT3 file: a DDS header, then 64 x 64 blocks of 16 bytes,
 * which make 65,536 bytes. Each block covers 4 x 4 pixels and holds 8 bytes of alpha followed by 8
 * bytes of colour from EncodeColor.
 */
#include "community/emblems/residence_emblem_encoder.h"

#include "state/emblems/color_block.h"
#include "state/emblems/dds_header.h"
#include "state/emblems/residence_emblem.h"

namespace orvessa {
namespace {

// Valid fields: caps, height, width, pixel format. Kind: a texture.
constexpr std::uint32_t EmblemFlags = 0x1007, EmblemCaps = 0x1000;

}  // namespace

Bytes ResidenceEmblemEncoder::Encode(ByteSpan rgbaTopFirst) {
  if (rgbaTopFirst.size() != std::size_t(Side) * Side * 4)
    throw ArgumentError("256×256 RGBA32 expected", "rgbaTopFirst");
  // The buffer starts out zeroed. Header fields that are not written rely on this, and so does the
  // alpha, which is merged in with |=.
  Bytes file(ResidenceEmblem::ImageBytes);
  const auto write = [&file](DdsHeader::Field field, std::uint32_t value) {
    WriteLittle(std::span(file), std::size_t(field), value);
  };
  write(DdsHeader::Magic, DdsHeader::Word("DDS "));
  write(DdsHeader::Size, DdsHeader::SizeValue);
  write(DdsHeader::Flags, EmblemFlags);
  write(DdsHeader::Height, Side);
  write(DdsHeader::Width, Side);
  write(DdsHeader::FormatSize, DdsHeader::FormatSizeValue);
  write(DdsHeader::FormatFlags, DdsHeader::HasFourCC);
  write(DdsHeader::FourCC, DdsHeader::Word("DXT3"));
  write(DdsHeader::Caps, EmblemCaps);

  std::size_t at = DdsHeader::Bytes;
  for (int top = 0; top < Side; top += 4) {
    for (int left = 0; left < Side; left += 4, at += 16) {
      ColorBlock block;
      for (int i = 0; i < 16; ++i) {
        // Pixel 6 of a block is in its second row and third column: 6 / 4 = 1 and 6 % 4 = 2.
        const Byte* pixel = &rgbaTopFirst[std::size_t((top + i / 4) * Side + left + i % 4) * 4];
        const int alpha = (pixel[3] * 15 + 127) / 255;  // the nearest of 16 steps
        // Two pixels share a byte, the even one in the low half. Pixel 5 goes to the high half of
        // byte 2.
        file[at + std::size_t(i / 2)] |= Byte(alpha << i % 2 * 4);
        // Visibility follows the rounded alpha: 8 becomes 0 and is left out, while 9 becomes 1 and
        // counts.
        if (alpha > 0) block.visible |= std::uint16_t(1 << i);
        block.pixels[i] = {pixel[0], pixel[1], pixel[2]};
      }
      EncodeColor(block, std::span(file).subspan(at + 8).first<8>());
    }
  }
  return file;
}

}  // namespace orvessa
