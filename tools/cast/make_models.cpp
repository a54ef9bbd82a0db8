// make_models FOLDER: the role "models" of the sample game.
#include <stdexcept>

#include "cast/ferry.h"
#include "cast/head.h"
#include "cast/scenes.h"
#include "modelling/models_role.h"
#include "modelling/output.h"
#include "sample_game/items.h"

namespace modelling::cast {
namespace {

/// Models that take the palette from the texture bank have one texture between them, and merge into one draw.
Scene FromBank(Scene scene) {
  scene.paletteInBank = true;
  return scene;
}

void AddLooks(ModelsRole& role, const Figure& figure) {
  const std::string look = "look-" + std::string(figure.body.profile) + "-";
  // A woman gets 7 * 4 - 1 = 27 heads of hair and a man 5 * 4 - 1 = 19, each as two models, and
  // both get two more faces.
  for (int style = 0; style < HairStyles(figure.body); ++style) {
    // The body has the first hair and the first face itself.
    for (int color = style == 0 ? 1 : 0; color < HairColors; ++color) {
      // Style 2 in color 1 ends in "h2c1"; the suffix "a" marks the part that headgear covers and
      // "b" the part that stays visible.
      const std::string job = look + "h" + std::to_string(style) + "c" + std::to_string(color);
      const Hair hair = HairOf(figure.body, style, color);
      role.AddModel(job + "a", FromBank(SkinScene(figure, "Hair", hair.covered)));
      role.AddModel(job + "b", FromBank(SkinScene(figure, "Fringe", hair.showing)));
    }
  }
  for (int face = 1; face < Faces; ++face)
    role.AddModel(look + "f" + std::to_string(face), FromBank(SkinScene(figure, "Face", Face(figure.body, face))));
}

// Adds a model for each garment as cut for this figure. The job that the role returns is kept with
// the garment's mesh and letter, in the order of the list, for BindArmor.
std::vector<ArmorPiece> AddGarments(ModelsRole& role, const Figure& figure, const std::vector<Garment>& garments) {
  std::vector<ArmorPiece> pieces;
  for (const Garment& garment : garments)
    pieces.push_back({role.AddArmorModel(GarmentName(figure, garment), FromBank(GarmentScene(figure, garment))),
                      garment.mesh, garment.letter});
  return pieces;
}

void AddGoods(ModelsRole& role) {
  for (const sample::Item& item : sample::Items()) {
    // An item may have a held shape, garments, both or neither. An empty shape adds no model and
    // no binding.
    if (const Shape held = WeaponOf(item.id); !held.empty()) {
      const std::string job = WeaponJob(item.id);
      role.AddModel(job, FromBank(RigidScene(job, held)));
      // A held shape that can't be worn is bound as an item on the ground.
      if (item.IsWorn()) {
        role.BindWeapon(item.id, job, std::string(item.family));
      } else {
        role.BindGroundItem(item.id, job);
      }
    }
    const std::vector<Garment> garments = ArmorOf(item.id);
    if (garments.empty()) continue;
    std::vector<std::string> hidden;
    // Only these two slots hide something; armor for the others passes an empty list.
    if (item.slot == sample::Slot::Head || item.slot == sample::Slot::Hair) hidden.push_back("h");
    for (const Figure& figure : Figures())
      role.BindArmor(item.id, int(item.slot), std::string(figure.body.profile), AddGarments(role, figure, garments),
                     hidden);
  }
}

void AddNpcs(ModelsRole& role) {
  for (const sample::NpcTemplate& npc : sample::NpcTemplates()) {
    // The great gull comes with the program.
    if (npc.id == sample::npcs::GreatGull) continue;
    // Templates that borrow a model skip this block and are only bound below, so their Job() has
    // to name a model that is added for another template.
    if (npc.modelOf == 0 || npc.modelOf == npc.id) {
      Creature creature;
      // A template with a body is a person. Otherwise MakeBeast has to know the id; if it doesn't,
      // the exception ends the run before Finish.
      if (npc.body)
        MakePerson(npc, creature);
      else if (!MakeBeast(npc.id, creature))
        throw std::logic_error(std::string(npc.name.en) + " has no shape in tools/cast/beasts.cpp");
      role.AddNpcModel(npc.Job(), CreatureScene(npc.Job(), creature));
    }
    role.BindNpc({.npcId = npc.id,
                  .job = npc.Job(),
                  .name = std::string(npc.name.ru),
                  .title = std::string(npc.title.ru),
                  .scale = npc.drawScale,
                  .runSpeed = float(npc.runSpeed),
                  .walkSpeed = float(npc.walkSpeed)});
  }
}

// Everything goes into one role, and Finish comes after the last addition. The bodies come first,
// each followed by its other hair and faces.
void MakeModels(const std::filesystem::path& folder) {
  ModelsRole role(folder);
  for (const Figure& figure : Figures()) {
    role.AddModel(figure.body.Job(), FromBank(BodyScene(figure)));
    AddLooks(role, figure);
  }
  AddGoods(role);
  AddNpcs(role);
  // The ferry's two parts aren't passed through FromBank, so they don't share the bank's texture.
  role.AddModel("vehicle-boat-base", RigidScene("Hull", FerryHull(), 1));
  role.AddModel("vehicle-boat-mast", RigidScene("Mast", FerryMast(), 1));
  role.Finish();
}

}  // namespace
}  // namespace modelling::cast

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::cast::MakeModels); }
