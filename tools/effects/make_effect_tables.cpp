// make_effect_tables FOLDER: which components the skills, states, shots, weapons and chimneys of the sample game show.
#include "effects/forms.h"
#include "game_data/tables.h"
#include "land/buildings.h"
#include "sample_game/abnormal_states.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "sample_game/scenery.h"
#include "sample_game/skills.h"

namespace modelling::effects {
namespace {

namespace sample = orvessa::sample;
namespace skill = sample::skill;

// The numbers go into the catalog as they are, so the order is part of its format.
enum Phase { Cast, Release, Impact };
// The order must match the list Attachments in Stage, which is indexed by it.
enum Place { Middle, Feet, RightHand, LeftHand, Overhead };
enum Whose { Caster, Target, Flying };

// `whose` becomes three flags. Caster sets none, Target sets "target" and "multi", and Flying sets
// "multi" and "projectile".
Json Stage(Phase phase, const char* component, Place place = Middle, Whose whose = Caster) {
  // Middle and Feet share attachment 0. Only the bone "foot" tells them apart.
  constexpr int Attachments[] = {0, 0, 2, 3, 8};
  return Json::Object({{"phase", int(phase)},
                       {"component", ComponentPath(component)},
                       {"attach", Attachments[place]},
                       {"bone", place == Feet ? "foot" : ""},
                       {"target", whose == Target},
                       {"multi", whose != Caster},
                       {"projectile", whose == Flying},
                       {"scale", 1}});
}

Json Lands(const char* component, Place place = Middle) { return Stage(Impact, component, place, Target); }
Json Gathers(const char* component) { return Stage(Cast, component, RightHand); }

Json State(int id, const char* component, const char* bone, float scale = 1) {
  return Json::Object({{"id", id}, {"component", ComponentPath(component)}, {"bone", bone}, {"scale", scale}});
}

// Builds two lists from one table of looks: the skills with their levels, and the visuals with
// their stages. A visual has the id of its skill, which is how a skill finds it.
Json::Members Catalog() {
  struct Look {
    int skill;
    std::vector<Json> stages;
    // Set just for the two looks that have a Flying stage, Arrow and Bolt. The others keep 0.
    float flight = 0;
  };
  const Look looks[] = {
      {skill::Strike, {Stage(Release, "arc"), Lands("hit-ember")}},
      {skill::Whirl, {Stage(Release, "whirl")}},
      {skill::Arrow, {Stage(Release, "dart", LeftHand, Flying), Lands("hit-gold")}, 0.3f},
      {skill::Bolt,
       {Gathers("gather-violet"), Stage(Cast, "ground-violet", Feet), Stage(Release, "bolt", RightHand, Flying),
        Lands("hit-violet")},
       0.4f},
      {skill::Guard, {Lands("guard", Feet)}},
      {skill::Heal, {Gathers("gather-moss"), Stage(Cast, "ground-moss", Feet), Lands("heal", Feet)}},
      {skill::Vigil, {Lands("vigil", Overhead)}},
      {skill::Stun, {Lands("hit-gold")}},
      {skill::GroundFire, {Gathers("gather-ember"), Stage(Cast, "ground-ember", Feet), Lands("fire", Feet)}},
      {skill::Summon, {Stage(Cast, "ground-violet", Feet), Lands("summon", Feet)}},
      {skill::Tailwind, {Gathers("gather-sea"), Lands("wind", Feet)}},
      {skill::Blessing, {Gathers("gather-gold"), Lands("blessing", Feet)}},
      {skill::Bite, {Lands("hit-ember")}},
      {skill::Teleport, {Stage(Cast, "ground-violet", Feet), Stage(Cast, "summon", Feet)}},
  };
  std::vector<Json> skills, visuals;
  for (const Look& look : looks) {
    // The result of FindSkill is used at once, so a look may only name a skill that the sample
    // game has.
    skills.push_back(Json::Object({{"id", look.skill},
                                   {"minLevel", 1},
                                   {"maxLevel", sample::FindSkill(look.skill)->levels},
                                   {"visuals", Json::List({look.skill})}}));
    visuals.push_back(Json::Object({{"id", look.skill},
                                    {"source", "OrvessaSkillEffect.ov_" + std::to_string(look.skill) + "_skill"},
                                    {"flight", look.flight},
                                    {"stages", Json::List(look.stages)}}));
  }
  return {{"schema", 1},
          {"skills", Json::List(skills)},
          {"visuals", Json::List(visuals)},
          {"abnormals", Json::List({State(sample::abnormal::Burning, "burning", "foot"),
                                    State(sample::abnormal::Spoiled, "spoil", "", 1.9f),
                                    State(sample::abnormal::Stunned, "stars", "e_bone")})}};
}

/// The glow of enchanted weapons: blue from +4, with a flow from +7; red from +16.
Json Enchant() {
  constexpr int RadianceFrom = 4, FlowFrom = 7, RedFrom = 16, Levels = 30, RowLength = 21;
  // A flat list with seven numbers for each level: two colours of three numbers, then the opacity.
  // Level 1 comes first, so the row of a level starts at 7 * (level - 1). Levels below
  // RadianceFrom have rows too, which keeps that rule simple.
  std::vector<float> colors;
  for (int level = 1; level <= Levels; ++level) {
    // Level 4 gets 0.46. The limit of 0.9 is reached at level 15, so the red levels share one
    // opacity.
    const float opacity = std::min(0.3f + 0.04f * level, 0.9f);
    if (level < RedFrom) colors.insert(colors.end(), {40, 110, 240, 120, 210, 255, opacity});
    if (level >= RedFrom) colors.insert(colors.end(), {230, 50, 30, 255, 160, 70, opacity});
  }
  // Only twin blades have a flow in the left hand, because other characters may hold a lantern there.
  const auto group = [=](bool twin) {
    std::vector<Json> levels;
    // The entries rise by "min": steel from 7 and ember from 16. The variation is violet in both.
    for (const auto& [from, flow] : {std::pair(FlowFrom, "flow-steel"), std::pair(RedFrom, "flow-ember")}) {
      const std::string plain = ComponentPath(flow), augmented = ComponentPath("flow-violet");
      levels.push_back(Json::Object({{"min", from},
                                     {"rh", plain},
                                     {"rhVariation", augmented},
                                     {"lh", twin ? plain : ""},
                                     {"lhVariation", twin ? augmented : ""}}));
    }
    return Json::Object({{"levels", Json::List(levels)}});
  };
  Numbers weapons;
  std::vector<float> parameters;
  for (const sample::Item& item : sample::Items()) {
    // Fishing rods are held in the right hand as well, but get no glow.
    if (item.slot != sample::Slot::RightHand || item.family == "FishingRod") continue;
    // The list holds whole rows, so its length gives the number of the next one. For the third
    // weapon it is 42 long, which gives row 2. This has to be read before the list grows.
    const int row = int(parameters.size()) / RowLength;
    // The second number is an index into "groups" below, where the group for twin blades must stay
    // second.
    weapons.Add({item.id, item.family == "Dual" ? 1 : 0, row, row, 0});
    // Growing the list fills the new row with zeros. Just two of its 21 numbers are then set, here
    // at 49 and 51 for row 2.
    parameters.resize((row + 1) * RowLength);
    parameters[row * RowLength + 7] = item.family == "Pole" ? 10 : item.family == "Bow" ? -12 : 0;
    parameters[row * RowLength + 9] = item.family == "2HS" ? 1.25f : item.family == "Fist" ? 0.4f : 1;
  }
  return Json::Object({{"groups", Json::List({group(false), group(true)})},
                       {"weapons", weapons},
                       {"paramsFlat", Json::List(parameters)},
                       {"grades", Json::List({Json::Object({{"radianceMin", RadianceFrom},
                                                            {"flowMin", FlowFrom},
                                                            {"radianceColors", Json::List(colors)}})})}});
}

Json::Members Items() {
  const std::string soul = ComponentPath("charge-soul"), spirit = ComponentPath("charge-spirit");
  Json::Members shots;
  // The grades differ in name only and share the same components.
  for (const char* grade : {"N", "D", "C", "B", "A", "S", "R"}) {
    shots.emplace_back(grade, Json::Object({{"soulStick", soul},
                                            {"soulBook", soul},
                                            {"spiritStick", spirit},
                                            {"spiritBook", spirit},
                                            {"atk", ComponentPath("shot-hit")},
                                            {"atkCr", ComponentPath("shot-critical")}}));
  }
  std::vector<Json> cubics;
  // The id is taken before the list grows, so ids run from 1 in the order of the names: steel is
  // 1, ember 2 and moss 3. A new name belongs at the end, or the later ids shift.
  for (const char* name : {"cubic-steel", "cubic-ember", "cubic-moss"})
    cubics.push_back(Json::Object({{"id", cubics.size() + 1}, {"component", ComponentPath(name)}}));
  return {{"schema", 1},
          {"shots", Json::Object(shots)},
          {"npcShots", Json::Object({{"soul", soul}, {"spirit", spirit}})},
          {"enchant", Enchant()},
          {"cubics", Json::List(cubics)},
          {"levelUp", ComponentPath("level")},
          {"hero", ComponentPath("hero")}};
}

/// Every third house has its fire lit.
Json Chimneys() {
  std::vector<Json> placements;
  int houses = 0;
  for (const sample::Thing& thing : sample::Things()) {
    // The counter moves only for houses, because the kind is tested first. Its old value is
    // compared, so the first, fourth and seventh house pass.
    if (thing.kind != sample::ThingKind::House || houses++ % 3 != 0) continue;
    const auto metre = float(sample::UnitsInModelMetre);
    // The size goes into ChimneyTop in metres, and the placing scales the result back to server
    // units. The facing is counted from South.
    const Vec3 top = At({}, float(thing.facing - sample::South),
                        metre)(land::ChimneyTop(Vec3(thing.width, thing.height, thing.depth) / metre, thing.seed));
    // The counter has already moved on, so the names are "Chimney 1", "Chimney 4" and so on.
    // Models have y up and the server has z up, hence the swap: a house at (100, 200, 0) with its
    // top at (10, 50, 4) smokes at (90, 204, 50).
    placements.push_back(Json::Object({{"object", "Chimney " + std::to_string(houses)},
                                       {"component", ComponentPath("smoke")},
                                       {"location", Vector({thing.x - top.x, thing.y + top.z, thing.z + top.y})}}));
  }
  return Json::List(placements);
}

// Writes five tables into the folder "SkillEffects". They refer to components by path alone, so a
// name used here must match a component file of the effects.
void MakeTables(const std::filesystem::path& folder) {
  const Tables tables{folder / "SkillEffects"};
  tables.Save("catalog", Catalog());
  tables.Save("items", Items());
  // The two lists run in parallel: a key and its id have the same position.
  tables.Save("texture-bank", {{"keys", Json::List({"spark"})}, {"ids", Json::List({"Sample.Effects.Spark"})}});
  tables.Save("world-emitters", {{"schema", 1}, {"placements", Chimneys()}});
  tables.Save(
      "npc-emitters",
      {{"schema", 1},
       {"npcs", Json::List({Json::Object(
                    {{"npc", sample::npcs::WhiteWolf}, {"component", ComponentPath("frost")}, {"height", 45}})})}});
}

}  // namespace
}  // namespace modelling::effects

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::effects::MakeTables); }
