// make_cast_tables FOLDER: writes the built-in tables about the cast into the program's folder of resources.
#include <algorithm>

#include "cast/motions.h"
#include "cast/scenes.h"
#include "modelling/glb_writer.h"
#include "modelling/models_role.h"
#include "modelling/output.h"
#include "sample_game/items.h"
#include "sample_game/skills.h"

namespace modelling::cast {
namespace {

// Items without a family get no entry. The job comes from WeaponJob, as it does in make_models, so
// the binding names the model that is made there.
Json EquipmentModels() {
  std::vector<Json> weapons;
  for (const sample::Item& item : sample::Items())
    if (!item.family.empty())
      weapons.push_back(ModelsRole::WeaponBinding(item.id, WeaponJob(item.id), std::string(item.family)));
  return Json::Object({{"schema_version", 3}, {"weapons", Json::List(weapons)}});
}

void WriteStarterArmor(const std::filesystem::path& folder) {
  // Item 0 stands for what a body wears without armor. Its list must not be empty, as only the
  // first garment is taken.
  const Garment trousers = ArmorOf(0).front();
  std::vector<Json> armor;
  for (const Figure& figure : Figures()) {
    // The same job names the file and goes into the binding, so the two can't drift apart.
    const ArmorPiece piece{ModelsRole::ArmorJob(GarmentName(figure, trousers)), trousers.mesh, trousers.letter};
    SaveFile(folder / (piece.job + ".glb"), WriteGlb(GarmentScene(figure, trousers)));
    armor.push_back(ModelsRole::ArmorBinding(0, int(sample::Slot::Legs), std::string(figure.body.profile), {piece}));
  }
  SaveFile(folder / "bindings.json", Json::Object({{"armor", Json::List(armor)}}).Text());
}

// After the mesh come three numbers for the position, four for the rotation and three for the
// scale: 0 0 0, then 0 0 0 1, then 1 1 1. They leave the mesh as it was modelled.
std::string HeadGearPlacements() {
  return "# A mesh, then its position, rotation and scale as the head bone sees them.\n" +
         ArmorOf(sample::item::Mask).front().mesh + " 0 0 0 0 0 0 1 1 1 1\n";
}

void WriteBuiltInMount(const std::filesystem::path& folder) {
  const std::string job = sample::FindNpc(sample::npcs::GreatGull)->Job();
  Creature gull;
  MakeBeast(sample::npcs::GreatGull, gull);
  // The bytes are kept in one string, so that the hash below is taken from exactly what is saved.
  // The make_models tool skips this creature.
  const std::string file = WriteGlb(CreatureScene(job, gull));
  SaveFile(folder / (job + ".glb"), file);
  const Json model = Json::Object({{"id", job}, {"sha256", Sha256(file)}});
  SaveFile(folder / "native-mounts.json", Json::Object({{"models", Json::List({model})}}).Text());
}

/// A phase of a skill. Its number is its slot in the catalog.
enum Phase { Blow, Spin, Spell, Gather, Throw };
struct PhaseClip {
  std::string prefix;
  float shot;  // -1: nothing leaves the hands
};
// Indexed by Phase, so the order must match it. The prefixes have to equal names in BodyMotions or
// BankMotions; for Blow a weapon family follows.
const PhaseClip PhaseClips[] = {
    {"Atk01_", StrikeShot}, {"SpAtk01_", StrikeShot}, {"Magic01_", CastShot}, {"Gather_", -1}, {"Throw_", ThrowShot}};
// Written to the catalog as a number that picks from `combos` in SkillAnimations, so both must
// keep one order.
enum Combo { OneBlow, OneSpin, ShortSpell, LongSpell };

// Cast time is tested first, so even a skill that isn't magic gathers and throws above 1500 ms,
// while exactly 1500 still counts as short. Skills without magic that aim neither around the
// caster nor at an enemy use the spell.
Combo ComboOf(const sample::Skill& skill) {
  constexpr int LongestShortSpell = 1500;
  if (skill.castMilliseconds > LongestShortSpell) return LongSpell;
  if (skill.magic) return ShortSpell;
  if (skill.target == sample::SkillTarget::AroundSelf) return OneSpin;
  return skill.target == sample::SkillTarget::Enemy ? OneBlow : ShortSpell;
}

// Collects each clip once in parallel lists, and the other tables refer to it by index. Every body
// adds ten clips: six blows and one for each of the other four phases.
Json SkillAnimations() {
  const std::vector<std::string> families{"Hand", "1HS", "2HS", "Dual", "Pole", "Bow", "Fist"};
  std::vector<Motion> motions = BodyMotions();
  std::ranges::copy(BankMotions(), std::back_inserter(motions));
  std::vector<std::string> bodies, clips;
  std::vector<float> seconds, shots;
  std::vector<Json> pawns, skills;
  for (const sample::Body& body : sample::Bodies()) {
    for (int phase = 0; phase < std::ssize(PhaseClips); ++phase) {
      std::vector<size_t> byFamily;
      for (const std::string& family : families) {
        // Only the blow depends on the family, and Fist borrows the one of Hand. For the first
        // body the blows become 0, 1, 2, 3, 4, 5, 0, and all seven families share clip 6 for the
        // spin.
        const std::string motion =
            PhaseClips[phase].prefix + (phase != Blow ? "" : (family == "Fist" ? "Hand" : family) + "_");
        const std::string clip = motion + std::string(body.name);
        // For a new clip the search ends at clips.size(), which is the index it gets when it is
        // appended below.
        byFamily.push_back(std::ranges::find(clips, clip) - clips.begin());
        if (byFamily.back() < clips.size()) continue;
        clips.push_back(clip);
        // The motion must exist in one of the two lists, as the result of the search is used
        // directly.
        seconds.push_back(std::ranges::find(motions, motion, &Motion::name)->seconds);
        shots.push_back(PhaseClips[phase].shot);
      }
      // bodies.size() is the index of this body only because its name is appended after the loop.
      pawns.push_back(Json::Object({{"body", bodies.size()}, {"slot", phase}, {"clips", Json::List(byFamily)}}));
    }
    bodies.emplace_back(body.name);
  }
  for (const sample::Skill& skill : sample::Skills()) {
    // Skills without a cast time get no entry.
    if (skill.castMilliseconds == 0) continue;
    skills.push_back(Json::Object(
        {{"id", skill.id}, {"min", 1}, {"max", skill.levels}, {"combo", int(ComboOf(skill))}, {"cool", 0}}));
  }
  const auto combo = [](const char* code, const std::vector<int>& phases) {
    // The first slot loops only in the combo that starts with gathering; the long spell becomes
    // slots 3 and 4 with loop 1.
    return Json::Object({{"code", code}, {"slots", Json::List(phases)}, {"loop", phases.front() == Gather ? 1 : 0}});
  };
  const Json combos = Json::List(
      {combo("blow", {Blow}), combo("spin", {Spin}), combo("spell", {Spell}), combo("long spell", {Gather, Throw})});
  return Json::Object({{"schema", 1},
                       {"families", Json::List(families)},
                       {"bodies", Json::List(bodies)},
                       {"clips", Json::List(clips)},
                       {"clipSeconds", Json::List(seconds)},
                       {"clipShots", Json::List(shots)},
                       {"combos", combos},
                       {"skills", Json::List(skills)},
                       {"pawns", Json::List(pawns)}});
}

void MakeTables(const std::filesystem::path& folder) {
  SaveFile(folder / "equipment-models.json", EquipmentModels().Text());
  WriteStarterArmor(folder / "StarterArmor");
  SaveFile(folder / "HeadGear/placement.txt", HeadGearPlacements());
  SaveFile(folder / "SkillAnimations/catalog.json", SkillAnimations().Text());
  WriteBuiltInMount(folder / "ActorAttachments");
}

}  // namespace
}  // namespace modelling::cast

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::cast::MakeTables); }
