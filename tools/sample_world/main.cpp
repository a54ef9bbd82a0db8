// make_sample_world FOLDER: writes the models to FOLDER/resources and the sample content to FOLDER/packaged.
#include "modelling/glb_writer.h"
#include "modelling/output.h"
#include "sample_world/figure.h"
#include "sample_world/figure_motion.h"
#include "sample_world/houses.h"
#include "sample_world/props.h"
#include "sample_world/trees.h"

namespace modelling {
namespace {

std::string Manifest(const std::string& jobs) { return R"({"schema_version": 1, "jobs": [)" + jobs + "]}\n"; }

/// Every race and sex has its body job; all of them show the one character.
std::string BodyJobs(const std::string& path, const std::string& file) {
  const std::string output = R"({"path": ")" + path + R"(", "sha256": ")" + Sha256(file) + R"(", "bytes": )" +
                             std::to_string(file.size()) + "}";
  std::string jobs;
  for (const std::string kind : {"fighter", "magic", "elf", "darkelf", "orc", "shaman", "dwarf"}) {
    for (const char* sex : {"m", "f"}) {
      jobs += jobs.empty() ? "\n" : ",\n";
      jobs += R"(  {"id": "character-)" + (sex + kind) + R"(", "kind": "models", "status": "converted", "outputs": [)" +
              output + "]}";
    }
  }
  return jobs;
}

void MakeSampleWorld(const std::filesystem::path& folder) {
  const std::filesystem::path models = folder / "resources/SampleWorld", packaged = folder / "packaged";
  const Model scenery[] = {{"house", House({.seed = 11})},
                           {"tall-house", House({.floors = 3, .wall = 0xe2d6bc, .roof = 0x55666b, .seed = 12})},
                           {"spruce", Spruce(8, 3)},
                           {"broad-tree", BroadTree(7, 4)},
                           {"lamp-post", LampPost()},
                           {.name = "stall", .shape = Stall(), .texture = AwningTexture()},
                           {"barrel", Barrel()},
                           {"paving", Paving(16, 16, 77)},
                           {"ship", Ship()}};
  for (const Model& model : scenery) SaveFile(models / (model.name + ".glb"), WriteGlb(model));

  const std::string name = "character.glb",
                    character = WriteGlb({"character", Figure(), FigureSkeleton(), FigureClips()});
  SaveFile(models / name, character);
  SaveFile(packaged / "SampleContent" / name, character);
  SaveFile(packaged / "SampleContent/manifest.json", Manifest(BodyJobs(name, character)));
  SaveFile(packaged / "CollisionContent/manifest.json", Manifest(""));
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeSampleWorld); }
