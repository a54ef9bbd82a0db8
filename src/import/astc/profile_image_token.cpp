/*
 * Packs an image index into 12 bytes, the 8 of the magic and then a little-endian 32-bit number,
 * and reads it back. ReplaceImages puts such selectors in place of a document's images.
 */
#include "import/astc/profile_image_token.h"

#include "runtime/base64.h"
#include "runtime/demand.h"

namespace orvessa {

Bytes ProfileImageToken::Encode(int imageIndex) {
  if (imageIndex < 0 || imageIndex >= MostImages) throw RangeError("No such image", "imageIndex");
  Bytes token = ToBytes(Magic);
  token.resize(Size);
  WriteLittle<std::uint32_t>(token, Magic.size(), imageIndex);
  return token;
}

int ProfileImageToken::Decode(ByteSpan bytes) {
  // The size is tested first, so that the read behind the magic stays in range.
  Demand(bytes.size() == Size, "Invalid ASTC image selector size");
  Demand(AsText(bytes).starts_with(Magic), "Invalid ASTC image selector magic");
  const auto index = ReadLittle<std::uint32_t>(bytes, Magic.size());
  Demand(index < MostImages, "Invalid ASTC image selector index");
  return static_cast<int>(index);
}

std::string ProfileImageToken::DataURI(int imageIndex) {
  return "data:application/octet-stream;base64," + ToBase64(Encode(imageIndex));
}

void ProfileImageToken::ReplaceImages(gltf::Document& document) {
  // The counter follows the order of the list, so each selector holds the image's own position.
  for (int index = 0; gltf::Document::Image & image : document.images)
    image = {std::move(image.name), DataURI(index++), "application/octet-stream"};
}

}  // namespace orvessa
