/*
 * Reads from a GLB which bank texture each image names, and which named materials have no base
 * colour texture. Read checks the header, cuts the two needed members out of the JSON chunk, and
 * parses just those with the strict reader. AddImage and AddIfUntextured then fill the result
 * under the glTF indices. An image without a bank name is counted but not bound, which makes
 * Complete() false.
 */
#include "import/texture_bank/texture_bank_geometry_bindings.h"

#include "content/trust/sha256_digest.h"
#include "import/astc/profile_image_token.h"
#include "import/geometry/geometry_only_json.h"
#include "import/geometry/glb_header.h"
#include "import/texture_bank/texture_bank_data.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

using Json = GeometryOnlyJson;

constexpr std::size_t LargestJson = 8 * Mebibyte, MostMaterials = 32'768;
constexpr int LongestMaterialName = 128, BytesOfImage = 384, BytesOfMaterial = 96;

// Extracts "images" and "materials" from a document by counting brackets. Returns nothing for unusual text: the strict
// reader then parses everything, and reports the error.
std::optional<std::string> SelectMembers(std::string_view json) {
  // For {"a":[1],"images":[{}]} the result is {"images":[{}]}. When neither member exists it is
  // {}, which reads as no images and no materials.
  const std::size_t open = json.find_first_not_of(" \t\r\n");
  if (open == json.npos || json[open] != '{') return {};
  std::string selected;
  std::string_view key;
  std::size_t memberStart = open + 1;
  int depth = 0;
  for (std::size_t at = memberStart; at < json.size(); ++at) {
    const char sign = json[at];
    if (sign == '"') {
      const std::size_t quote = at;
      // A backslash skips the character after it, so an escaped quote does not end the string.
      // Brackets and commas inside strings are passed over here too, and do not disturb `depth`.
      for (++at; at < json.size() && json[at] != '"'; ++at) at += json[at] == '\\';
      // The first string of a member is its key. It is kept with its quotes, so even an empty key
      // counts as set and a later string cannot replace it.
      if (key.empty()) key = json.substr(quote, at + 1 - quote);
    } else if (depth == 0 && (sign == ',' || sign == '}')) {
      // A repeated member is copied twice, and rejected by the reader.
      if (key == "\"images\"" || key == "\"materials\"")
        selected.append(selected.empty() ? "" : ",").append(json.substr(memberStart, at - memberStart));
      if (sign == '}') return "{" + selected + "}";
      key = {};
      memberStart = at + 1;
    } else if (sign == '{' || sign == '[') {
      // `depth` counts both kinds of bracket without matching them; a wrong pair inside a selected
      // member is left to the reader.
      ++depth;
    } else if ((sign == '}' || sign == ']') && --depth < 0) {
      break;
    }
  }
  return {};
}

void AddImage(TextureBankGeometryBindings& to, int index, const Json& named) {
  named.Exact({"texture_id", "origin", "source_package_sha256", "source_export_index", "source_serialized_sha256"});
  const NamedTexture texture{named.Required("texture_id").String(), named.Required("source_package_sha256").String()};
  const std::string& origin = named.Required("origin").String();
  const bool flipped = origin == "top-left";
  // One flag describes the whole file, so each image must have the same origin as the first one
  // bound. The export index and the serialized hash are checked but not kept.
  Demand(TextureBankData::IsID(texture.id) && (flipped || origin == "bottom-left") &&
             (to.images.empty() || flipped == to.isYFlipped) && IsHash(texture.sourcePackage) &&
             named.Required("source_export_index").Integer() >= 1 &&
             IsHash(named.Required("source_serialized_sha256").String()),
         "Invalid or mixed bank image source provenance");
  to.isYFlipped = flipped;
  // An estimate: an id with a Length16 of 20 adds 384 + 40 = 424 to the initial 64.
  to.retainedBytes += BytesOfImage + 2 * Length16(texture.id);
  to.images[index] = texture;
}

void AddIfUntextured(TextureBankGeometryBindings& to, int index, const Json& material) {
  const Json *name = material.Find("name"), *surface = material.Find("pbrMetallicRoughness");
  const int length = name && name->IsString() ? Length16(name->String()) : 0;
  // A material without "pbrMetallicRoughness" also counts as untextured. Names that are missing,
  // empty or too long are skipped without an error, because the name is all that is recorded.
  if (length < 1 || length > LongestMaterialName ||
      (surface && surface->IsObject() && surface->Find("baseColorTexture")))
    return;
  to.untexturedMaterials[index] = name->String();
  to.retainedBytes += BytesOfMaterial + 2 * length;
}

}  // namespace

TextureBankGeometryBindings TextureBankGeometryBindings::Read(ByteSpan geometry, const CancelToken& token) {
  token.ThrowIfCancelled();
  const GlbHeader header(geometry);
  // The declared length must equal the length of the data, so a truncated file and one with bytes
  // after its end are both refused.
  Demand(header.isVersion2 && geometry.size() <= LargestGeometry && header.totalLength == geometry.size(),
         "Complete bounded GLB2 required for bank bindings");
  // Checked before subspan, which requires the chunk to lie inside the data. GLB chunks are
  // aligned to four bytes.
  Demand(header.jsonLength >= 2 && header.jsonLength <= LargestJson && header.jsonLength % 4 == 0 &&
             header.JsonEnd() <= geometry.size() && header.beginsWithJson,
         "Invalid bank binding JSON chunk");
  const ByteSpan chunk = geometry.subspan(GlbHeader::Size, header.jsonLength);
  const std::optional<std::string> selected = SelectMembers(AsText(chunk));
  const Json root = Json::Parse(selected ? AsBytes(*selected) : chunk, token);

  TextureBankGeometryBindings bindings;
  Demand(root.OptionalArray("images").size() <= ProfileImageToken::MostImages, "Too many bank image bindings");
  for (const Json& image : root.OptionalArray("images")) {
    token.ThrowIfCancelled();
    const Json* extras = image.Find("extras");
    // A null "extras" is treated like a missing one. `imageCount` is the index of the current
    // image, and grows for unnamed images as well, so that the keys remain glTF indices.
    if (const Json* named = extras && !extras->IsNull() ? extras->Find("ov_texture") : nullptr)
      AddImage(bindings, bindings.imageCount, *named);
    ++bindings.imageCount;
  }
  Demand(root.OptionalArray("materials").size() <= MostMaterials, "Too many glTF materials");
  for (int index = 0; const Json& material : root.OptionalArray("materials"))
    AddIfUntextured(bindings, index++, material);
  return bindings;
}

}  // namespace orvessa
