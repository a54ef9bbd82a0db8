// make_materials FOLDER: the role "material" of the sample game. Two captured textures, each with its graph.
#include "modelling/json.h"
#include "modelling/output.h"
#include "modelling/palette.h"
#include "sample_world/props.h"

namespace modelling {
namespace {

constexpr const char *Encoding = "ASTC-6x6-sRGB", *TextureClass = "Engine.Texture", *Package = "Textures/harbour.utx";

// Writes the levels of each texture as it is added and keeps the records, which Finish turns into
// the three files that describe the whole set. Finish has to come after the last Add, because a
// later texture would be missing from those files.
class Bank {
 public:
  explicit Bank(std::filesystem::path folder) : folder(std::move(folder)) {}

  void Add(const std::string& object, const Raster& picture) {
    // Read before this texture is pushed, so numbers start at 1: the awning gets 1 and the palette
    // 2. The texture record, its node and the root of its graph all carry this number, which ties
    // them together.
    const int number = int(textures.size()) + 1;
    const std::string stem = "textures/" + object;
    std::vector<Json> mips;
    for (const Raster& level : MipChain(picture)) {
      // The list has not grown yet, so the first level is mip-0 and the level number below agrees
      // with the file name.
      const std::string path = stem + "/mip-" + std::to_string(mips.size()) + ".astc";
      SaveFile(folder / path, AstcFile(level));
      // The reference repeats the path that the file was saved under, relative to the folder.
      mips.push_back(Json::Object({{"level", mips.size()}, {"blob", "@blob:" + path}}));
    }
    SaveFile(folder / (stem + ".json"), Json::Object({{"object", object}}).Text());
    // The hashes here are taken from the package and object names, not from the pixels, so
    // repainting a texture leaves them as they are.
    textures.push_back(Json::Object({{"package", Package},
                                     {"source_sha256", Sha256(Package)},
                                     {"object", object},
                                     {"class", TextureClass},
                                     {"serialized_sha256", Sha256(object)},
                                     {"texture_encoding", Encoding},
                                     {"export_index", number},
                                     {"width", picture.width},
                                     {"height", picture.height},
                                     {"astc_mips", Json::List(mips)},
                                     {"source_descriptor", "@blob:" + stem + ".json"}}));
    const Json node = Json::Object({{"export_index", number},
                                    {"object", object},
                                    {"class", TextureClass},
                                    {"serialized_sha256", Sha256(object)},
                                    {"properties", Json::Raw("[]")},
                                    {"references", Json::Raw("[]")}});
    // A graph of a single node without references: the texture is its own root.
    graphs.push_back(Json::Object({{"package", Package},
                                   {"object", object},
                                   {"source_sha256", Sha256(Package)},
                                   {"root_export_index", number},
                                   {"nodes", Json::List({node})},
                                   {"external_references", Json::Raw("[]")}}));
  }

  void Finish() const {
    // Kept as text, so that the bytes hashed for the manifest are the very bytes saved.
    const std::string set = Json::Object({{"graphs", Json::List(graphs)}}).Text();
    const std::string coverage = Json::Object({{"textures", textures.size()}, {"complete", true}}).Text();
    SaveFile(folder / "graphs.json", set);
    SaveFile(folder / "coverage.json", coverage);
    SaveFile(folder / "manifest.json", Json::Object({{"schema_version", 1},
                                                     {"version", "@version"},
                                                     {"source_manifest_sha256", Sha256(Package)},
                                                     {"graphs_sha256", Sha256(set)},
                                                     {"coverage_sha256", Sha256(coverage)},
                                                     {"texture_encoding", Encoding},
                                                     {"coordinate_origin", "top-left"},
                                                     {"graphs", "@blob:graphs.json"},
                                                     {"coverage", "@blob:coverage.json"},
                                                     {"textures", Json::List(textures)},
                                                     {"blobs", "@blobs"},
                                                     {"bytes", "@bytes"}})
                                           .Text());
  }

 private:
  const std::filesystem::path folder;
  // Both grow by one in each Add, so equal positions describe the same texture.
  std::vector<Json> textures, graphs;
};

void MakeMaterials(const std::filesystem::path& folder) {
  Bank bank(folder);
  // The order of these calls decides the export numbers.
  bank.Add("awning", *AwningTexture());
  bank.Add("palette", *Palette());
  bank.Finish();
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeMaterials); }
