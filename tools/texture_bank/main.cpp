// make_texture_bank FOLDER: the role "texture" of the sample game. One package holds the palette, which the creatures
// take from here, and a spark for effects.
#include <algorithm>
#include <cmath>

#include "modelling/bank_names.h"
#include "modelling/gzip.h"
#include "modelling/palette.h"
#include "modelling/raster.h"

namespace modelling {
namespace {

// White, fading towards its rim.
Raster Spark() {
  constexpr int Side = 64;
  Raster spark{Side, Side, {}};
  // Row by row, four bytes for each pixel, as the pixels are simply appended.
  for (int y = 0; y < Side; ++y) {
    for (int x = 0; x < Side; ++x) {
      // Measured from pixel centres: 2 * x + 1 - 64 runs from -63 to 63, so the spark is symmetric
      // with no pixel exactly in the middle. The four middle pixels get 1 - 1.414 / 64 = 0.978,
      // and so an alpha of 243. Corners lie beyond the rim and are held at 0.
      const float near = std::max(0.0f, 1 - std::hypot(2 * x + 1.0f - Side, 2 * y + 1.0f - Side) / Side);
      spark.rgba.insert(spark.rgba.end(), {255, 255, 255, uint8_t(255 * near * near)});
    }
  }
  return spark;
}

// Collects the textures of one package. Each Add writes its payload at once and remembers an
// entry; Finish writes the documents that list them, so it must come once, after the last Add.
class Package {
 public:
  explicit Package(std::filesystem::path folder) : folder(std::move(folder)) {}

  void Add(const std::string& id, const Raster& picture) {
    const std::vector<Raster> levels = MipChain(picture);
    std::string chain;
    // The levels follow each other without a separator. A reader has to find their borders from
    // the width, height and mip count in the entry.
    for (const Raster& level : levels) chain += AstcBlocks(level);
    // Hash and size are those of the compressed payload; only "raw_bytes" below tells the size
    // before compression.
    const std::string payload = Gzip(chain), hash = Sha256(payload);
    SaveFile(folder / "payloads" / id, payload);
    bytes += payload.size();
    // The path follows from the hash: one that begins with 3f gives "blobs/3f/3f...".
    const Json blob = Json::Object(
        {{"path", "blobs/" + hash.substr(0, 2) + "/" + hash}, {"sha256", hash}, {"bytes", payload.size()}});
    textures.push_back(Json::Object({{"id", id},
                                     {"object", id},
                                     {"kind", "color"},
                                     {"format", "ASTC_6x6"},
                                     {"codec", "gzip"},
                                     {"width", picture.width},
                                     {"height", picture.height},
                                     {"mip_count", levels.size()},
                                     {"raw_bytes", chain.size()},
                                     {"blob", blob}}));
  }

  void Finish() const {
    // The order here is forced: the package's text gives its hash, the hash its file name, and
    // both go into the manifest. The text that is hashed must be the very text that is saved, so
    // it is built only once.
    const std::string document = Json::Object({{"schema_version", 1},
                                               {"source", bank::PackageSource},
                                               {"source_sha256", bank::PackageSha256()},
                                               {"textures", Json::List(textures)}})
                                     .Text();
    const std::string hash = Sha256(document), path = "packages/" + hash + ".json";
    SaveFile(folder / path, document);
    const Json reference = Json::Object({{"source", bank::PackageSource},
                                         {"path", path},
                                         {"sha256", hash},
                                         {"bytes", document.size()},
                                         {"textures", textures.size()}});
    // The version is derived from the package's hash, so it changes whenever a texture or its
    // entry does. "bytes" adds up the compressed payloads, without the two documents.
    const Json manifest = Json::Object({{"schema_version", 1},
                                        {"version", Sha256(hash)},
                                        {"complete", true},
                                        {"textures", textures.size()},
                                        {"source_packages", 1},
                                        {"converted_packages", 1},
                                        {"skipped_protected_packages", 0},
                                        {"bytes", bytes},
                                        {"packages", Json::List({reference})}});
    // Written last, after the package document to which it points.
    SaveFile(folder / "manifest.json", manifest.Text());
  }

 private:
  const std::filesystem::path folder;
  std::vector<Json> textures;
  size_t bytes = 0;
};

// The order of the Add calls is the order of the list in the package document, so swapping them
// changes its hash and the version too.
void MakeBank(const std::filesystem::path& folder) {
  Package package(folder);
  package.Add(bank::PaletteId, *Palette());
  package.Add("Sample.Effects.Spark", Spark());
  package.Finish();
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeBank); }
