// make_astc_profile FOLDER: a release "world" of its own, with a stall whose textures show how ASTC treats them.
#include <fstream>
#include <iterator>

#include "modelling/job_folder.h"
#include "modelling/output.h"
#include "sample_world/props.h"

namespace modelling {
namespace {

Scene StallUnderItsAwning() {
  Shape wood, cloth;
  for (const Facet& facet : Stall()) (facet.surface == Surface::Textured ? cloth : wood).push_back(facet);
  SceneMesh mesh = PaintedMesh("stall", wood);
  mesh.primitives.push_back({cloth, {.name = "awning", .color = Finish::Color::Picture, .picture = AwningTexture()}});
  return {.name = "stall", .scale = GameScale, .meshes = {mesh}, .nodes = {{.name = "stall", .mesh = 0}}};
}

void MakeProfile(const std::filesystem::path& folder) {
  JobFolder role(folder);
  Job& job = role.AddJob("dunmar-astc-profile", "maps");
  role.AddModel(job, "geometry.glb", StallUnderItsAwning());
  // A profile has the companions under names of its own.
  for (const auto& [companion, name] :
       {std::pair("geometry.glb.profile.json", "profile.json"), {"geometry.glb.astc.json", "astc-manifest.json"}}) {
    std::ifstream file(folder / companion, std::ios::binary);
    role.AddFile(job, name, std::string(std::istreambuf_iterator(file), {}));
  }
  role.Finish();
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeProfile); }
