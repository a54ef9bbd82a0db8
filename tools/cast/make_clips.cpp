// make_clips FOLDER: the release "skillclips" of the sample game, a file for each body and clip.
#include "cast/motions.h"
#include "cast/scenes.h"
#include "modelling/glb_writer.h"
#include "modelling/output.h"

namespace modelling::cast {
namespace {

// The body's scene is built once and lends its scale and skeleton to each clip file, which sets no
// mesh of its own. Motion names end in an underscore, so the body's name can follow directly.
Json WriteClipsOf(const Figure& figure, const std::filesystem::path& folder) {
  const std::string body(figure.body.name);
  const Scene model = BodyScene(figure);
  std::vector<Json> entries;
  for (const Motion& motion : BankMotions()) {
    const std::string name = motion.name + body, path = body + "/" + name + ".glb";
    SaveFile(folder / path, WriteGlb(Scene{.name = name,
                                           .scale = model.scale,
                                           .skeleton = model.skeleton,
                                           .clips = {Performed(figure, motion, name)},
                                           .otherClips = model.clips}));
    // Refers to the file by the same relative path under which it was just saved.
    entries.push_back(Json::Object({{"name", name}, {"blob", "@blob:" + path}}));
  }
  return Json::Object({{"body", body}, {"model", figure.body.Job()}, {"clips", Json::List(entries)}});
}

void MakeClips(const std::filesystem::path& folder) {
  std::vector<Json> bodies;
  for (const Figure& figure : Figures()) bodies.push_back(WriteClipsOf(figure, folder));
  // The manifest comes last, when the files it lists have been written and their entries
  // collected.
  SaveFile(folder / "manifest.json",
           Json::Object({{"schema_version", 1}, {"version", "@version"}, {"bodies", Json::List(bodies)}}).Text());
}

}  // namespace
}  // namespace modelling::cast

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::cast::MakeClips); }
