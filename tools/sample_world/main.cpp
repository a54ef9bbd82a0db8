// make_sample_world FOLDER: writes the models to FOLDER/resources and the sample content to FOLDER/packaged.
#include "cast/scenes.h"
#include "cast/traveller.h"
#include "modelling/glb_writer.h"
#include "modelling/job_folder.h"
#include "modelling/output.h"
#include "sample_game/items.h"
#include "sample_world/houses.h"
#include "sample_world/props.h"
#include "sample_world/trees.h"

namespace modelling {
namespace {

// An empty list still gives a complete manifest, with no jobs in it.
std::string Manifest(const std::vector<Json>& jobs) {
  return Json::Object({{"schema_version", 1}, {"jobs", Json::List(jobs)}}).Text();
}

/// All that a player needs to stand, walk, fight with bare hands and fall.
Scene PackagedBody() {
  const cast::Figure& figure = cast::TravellerFigure();
  Scene scene{.name = "character", .scale = GameScale, .skeleton = figure.skeleton};
  scene.Add(scene.name, cast::Traveller({.lantern = false}));
  for (const cast::Motion& motion : cast::BodyMotions()) {
    // The names kept here end in an underscore or are extended after one, so the suffix completes
    // them: "Death_" becomes "Death_Traveller".
    if (motion.name.ends_with("_Hand_") || motion.name.starts_with("Wait_") || motion.name == "Death_")
      scene.clips.push_back(cast::Performed(figure, motion, motion.name + "Traveller"));
  }
  return scene;
}

/// Writes the models that the program shows without a release: one body for every race and sex, and the weapons.
void PackageModels(const std::filesystem::path& folder) {
  std::vector<Json> jobs;
  const auto save = [&](const Scene& scene) {
    // The same bytes are saved and recorded, so the record matches the file on disk.
    const std::string file = WriteGlb(scene);
    SaveFile(folder / (scene.name + ".glb"), file);
    return FileRecord::Of(scene.name + ".glb", file);
  };
  const auto add = [&](const std::string& id, const FileRecord& file) {
    jobs.push_back(
        Json::Object({{"id", id}, {"kind", "models"}, {"status", "converted"}, {"outputs", Json::List({Json(file)})}}));
  };
  const FileRecord character = save(PackagedBody());
  // The character is written once, and the job of each body points to that one record.
  for (const orvessa::sample::Body& body : orvessa::sample::Bodies()) add(body.Job(), character);
  for (const orvessa::sample::Item& item : orvessa::sample::Items()) {
    const std::string job = cast::WeaponJob(item.id);
    // Items without a family get neither a model nor a job.
    if (!item.family.empty()) add(job, save(cast::RigidScene(job, cast::WeaponOf(item.id))));
  }
  SaveFile(folder / "manifest.json", Manifest(jobs));
}

// Fills two separate trees under the folder: loose models for the scenery of the world, and
// packaged content with a manifest. The fixed seeds and sizes make up the look of the sample
// world, so changing one changes its model.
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
  // This character has the default clothes and the full set of clips, whereas the packaged one
  // goes without the lantern and gets only a selection of motions.
  SaveFile(models / "character.glb",
           WriteGlb({"character", cast::Traveller(), cast::TravellerFigure().skeleton, cast::TravellerClips()}));

  PackageModels(packaged / "SampleContent");
  // The collision content has no jobs, but its manifest is written all the same.
  SaveFile(packaged / "CollisionContent/manifest.json", Manifest({}));
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeSampleWorld); }
