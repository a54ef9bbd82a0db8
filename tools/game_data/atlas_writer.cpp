/*
 * Turns pages of pictures into compressed mip files and describes them in two JSON files.
 * WritePage saves the mips of one page and returns its record. WriteUiRole collects these records
 * and the sprites into the descriptor icons.json, then writes a manifest that points to it. Blobs
 * are named by "@blob:" and their path below the folder, so a path and its reference must change
 * together.
 */
#include "game_data/atlas_writer.h"

#include "modelling/json.h"
#include "modelling/output.h"

namespace modelling {
namespace {

// Both values appear in the descriptor and in the manifest, which have to agree.
constexpr const char *Encoding = "ASTC-6x6-sRGB", *Origin = "top-left";

Json WritePage(const std::filesystem::path& folder, int number, const Raster& picture) {
  std::vector<Json> mips;
  for (const Raster& mip : MipChain(picture)) {
    // The number of mips so far is the level of this one, in the path as well as in the record, so
    // it is used before the record is added.
    const std::string path = "page-" + std::to_string(number) + "/mip-" + std::to_string(mips.size()) + ".astc";
    SaveFile(folder / path, AstcFile(mip));
    mips.push_back(Json::Object({{"level", mips.size()}, {"blob", "@blob:" + path}}));
  }
  return Json::Object(
      {{"page", number}, {"width", picture.width}, {"height", picture.height}, {"astc_mips", Json::List(mips)}});
}

}  // namespace

void WriteUiRole(const std::filesystem::path& folder, std::span<const AtlasPage> pages) {
  std::vector<Json> pageList, sprites;
  for (const AtlasPage& page : pages) {
    // Taken before the page is added, so pages count from 0 and their sprites refer to the right
    // one.
    const int number = int(pageList.size());
    pageList.push_back(WritePage(folder, number, page.picture));
    for (const AtlasSprite& sprite : page.sprites) {
      sprites.push_back(Json::Object({{"name", sprite.name},
                                      {"page", number},
                                      {"x", sprite.x},
                                      {"y", sprite.y},
                                      {"width", sprite.side},
                                      {"height", sprite.side}}));
    }
  }
  const Json atlas = Json::Object({{"schema_version", 2},
                                   {"max_recommended_mip", 0},
                                   {"coordinate_origin", Origin},
                                   {"delivery_texture_encoding", Encoding},
                                   {"source_atlas_sha256", Sha256("icons")},
                                   {"srgb", true},
                                   {"pages", Json::List(pageList)},
                                   {"sprites", Json::List(sprites)}});
  const Json reference = Json::Object({{"id", "icons"}, {"descriptor", "@blob:icons.json"}});
  // The hash covers the same text that is saved as icons.json below. Any change to the descriptor
  // must be made before this point.
  const Json manifest = Json::Object({{"schema_version", 1},
                                      {"version", "@version"},
                                      {"source_manifest_sha256", Sha256(atlas.Text())},
                                      {"texture_encoding", Encoding},
                                      {"coordinate_origin", Origin},
                                      {"atlases", Json::List({reference})},
                                      {"glyph_tables", Json::Raw("[]")},
                                      {"blobs", "@blobs"},
                                      {"bytes", "@bytes"}});
  SaveFile(folder / "icons.json", atlas.Text());
  SaveFile(folder / "manifest.json", manifest.Text());
}

}  // namespace modelling
