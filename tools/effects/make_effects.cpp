// make_effects FOLDER: the release "effects" of the sample game, as an index and one pack.
#include "effects/forms.h"
#include "modelling/gzip.h"
#include "modelling/output.h"

namespace modelling::effects {
namespace {

// Only the packed bytes are saved, while size and hash describe the raw ones, so they can be
// compared after unpacking.
Json SavePack(const std::filesystem::path& folder, const std::string& name, const std::string& raw) {
  SaveFile(folder / name, Gzip(raw));
  return Json::Object({{"blob", "@blob:" + name}, {"raw_bytes", raw.size()}, {"raw_sha256", Sha256(raw)}});
}

void MakeEffects(const std::filesystem::path& folder) {
  Files files;
  AddTextures(files);
  AddMeshes(files);
  AddComponents(files);
  std::string index, pack;
  for (const auto& [name, bytes] : files) {
    // The offset is the length of the pack before this file is added, so this line must come
    // before the next. Files of 100 and 50 bytes get the offsets 0 and 100. The order is that of
    // the names in the map.
    index +=
        "SkillEffects/" + name + "\t0\t" + std::to_string(pack.size()) + "\t" + std::to_string(bytes.size()) + "\n";
    pack += bytes;
  }
  // Index and pack are saved while the manifest is put together, so the manifest reaches the disk
  // last.
  SaveFile(folder / "manifest.json", Json::Object({{"schema_version", 1},
                                                   {"version", "@version"},
                                                   {"files", files.size()},
                                                   {"index", SavePack(folder, "index.gz", index)},
                                                   {"packs", Json::List({SavePack(folder, "pack-0.gz", pack)})}})
                                         .Text());
}

}  // namespace
}  // namespace modelling::effects

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::effects::MakeEffects); }
