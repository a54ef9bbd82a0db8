// Writes the built-in tables of the sample game.
#include "game_data/tables.h"
#include "sample_game/actions.h"
#include "sample_game/cast.h"
#include "sample_game/places.h"

namespace modelling {
namespace {

using namespace sample;

// Goes through the skills once and sorts each into the lists it fits. The lists overlap: a harmful
// skill aimed at the ground, for instance, is both a debuff and an aimed skill.
void WriteSkillTables(const Tables& tables) {
  constexpr int Buff = 1, BuffOnPlayer = 2, Toggle = 3;
  Numbers automatic, automaticActions, repeated, kinds, debuffs, aimed;
  std::vector<Json> costs;
  for (const Skill& skill : Skills()) {
    // A toggle counts as lasting whatever its duration is. Any other skill needs a duration and
    // must not be harmful.
    const bool lasts = skill.use == SkillUse::Toggle || (skill.seconds > 0 && !skill.harmful);
    // Leaves out skills that cost no MP, that need a spot on the ground or that consume an item.
    if (skill.mp > 0 && skill.target != SkillTarget::Ground && !skill.itemId) automatic.Add({skill.id});
    if (lasts) repeated.Add({skill.id});
    // Must keep the same condition as the line above: the two lists are matched by position, so
    // the third kind belongs to the third skill. A toggle is recognised before its target is
    // looked at.
    if (lasts)
      kinds.Add({skill.use == SkillUse::Toggle ? Toggle : skill.target == SkillTarget::Self ? Buff : BuffOnPlayer});
    if (skill.harmful) debuffs.Add({skill.id});
    if (skill.target == SkillTarget::Ground) aimed.Add({skill.id, skill.range, skill.radius});
    // Skills without an item leave the loop here, so a list that concerns all skills has to be
    // filled above this line.
    if (!skill.itemId) continue;
    // One entry with level 0 stands for all levels of the skill, since the item and its count
    // don't vary with the level.
    const Json everyLevel = Json::Object({{"level", 0}, {"item", skill.itemId}, {"count", skill.itemCount}});
    costs.push_back(Json::Object({{"id", skill.id}, {"levels", Json::List({everyLevel})}}));
  }
  for (const BasicAction& action : BasicActions())
    if (action.automatic) automaticActions.Add({action.id});
  tables.Save("Mobile/AutoUse/catalog", {{"schema", 1}, {"skills", automatic}, {"actions", automaticActions}});
  tables.Save("Mobile/AutoUse/outside-use", {{"schema", 1}, {"skills", repeated}, {"kinds", kinds}});
  enum Preset {
    WhenHurt = 1,
    WhenBadlyHurtAndUnguarded = 2,
    WhileTargetIsFreshAndUnmarked = 5,
    WhileTargetIsFresh = 6
  };
  Numbers advised, presets;
  // Matched by position with the presets below: Whirl gets 6, Guard 2, Heal 1 and Stun 5. The two
  // lists have to change together.
  advised.Add({skill::Whirl, skill::Guard, skill::Heal, skill::Stun});
  presets.Add({WhileTargetIsFresh, WhenBadlyHurtAndUnguarded, WhenHurt, WhileTargetIsFreshAndUnmarked});
  tables.Save("Mobile/AutoUse/rule-presets", {{"schema", 1}, {"skills", advised}, {"kinds", presets}});
  tables.Save("Mobile/Effects/debuff-skills", {{"schema", 1}, {"skills", debuffs}});
  tables.Save("Mobile/Items/ground-skills", {{"schema", 1}, {"skills", aimed}});
  tables.Save("Mobile/SkillItems/catalog", {{"schema", 1}, {"skills", Json::List(costs)}});
}

void WriteSummonActions(const Tables& tables) {
  std::vector<Json> casts;
  Numbers ofTheCub;
  for (const BasicAction& action : BasicActions()) {
    // Only actions that cast a skill are of interest here. All of them are assigned to the cub,
    // while the tame gull is merely listed as passive.
    if (!action.skill) continue;
    casts.push_back(Json::Object({{"id", action.id}, {"skill", action.skill}}));
    ofTheCub.Add({action.id});
  }
  const Json cub = Json::Object({{"id", npcs::Cub}, {"actions", ofTheCub}});
  tables.Save(
      "Mobile/Actions/summon-actions",
      {{"actions", Json::List(casts)}, {"passive", Json::List({npcs::TameGull})}, {"templates", Json::List({cub})}});
}

void WriteNpcSpeeds(const Tables& tables) {
  std::string text;
  // Appends one row divided by tabs, with the fourth column only if a name is given: add(4314,
  // 120, 30) makes a row of three columns. Nothing is escaped, so a name may contain neither a tab
  // nor a line break.
  const auto add = [&](int id, int run, int walk, const std::string& name = "") {
    text += std::to_string(id) + "\t" + std::to_string(run) + "\t" + std::to_string(walk);
    text += (name.empty() ? "" : "\t" + name) + "\n";
  };
  text += "# Base speeds of NPC templates in units per second: template id, run, walk, divided by tabs.\n";
  text += "# With a fourth column a row holds only for NPCs of exactly that name.\n";
  text += "# Templates without a row run at 120 and walk at 60.\n";
  add(4314, 120, 30);
  add(20001, 49, 19);
  add(30001, 118, 49);
  text += "\n# The sample game.\n";
  // These rows follow the cast, so a new NPC template gets its speeds here without further work.
  for (const NpcTemplate& npc : NpcTemplates()) add(npc.id, npc.runSpeed, npc.walkSpeed);
  text += "\n# Templates that stand for more than one kind of creature.\n";
  text += "# Ids and names are examples: a deployment puts its own here.\n";
  add(50001, 0, 0, "Учебный манекен");
  add(50002, 1, 50, "Часовой");
  add(50003, 118, 79, "Гонец");
  add(50004, 120, 48, "Смотритель");
  add(50005, 120, 48, "Наставник");
  add(50006, 118, 79, "Разведчик");
  SaveFile(tables.folder / "Mobile/NpcSpeeds.txt", text);
}

void WriteSeats(const Tables& tables) {
  const auto& [at, facing] = places::Seat;
  // The heading divides a full turn into 65536 parts instead of 360 degrees, so a facing of 90 is
  // written as 16384.
  const Json seat =
      Json::Object({{"id", places::SeatId}, {"x", at.x}, {"y", at.y}, {"z", at.z}, {"heading", facing * 65536 / 360}});
  tables.Save("WorldSeats", {{"schema", 1}, {"seats", Json::List({seat})}});
}

void MakeTables(const std::filesystem::path& folder) {
  const Tables tables{folder};
  WriteItemTables(tables);
  WriteJourneyTables(tables);
  WriteSkillTables(tables);
  WriteSummonActions(tables);
  WriteTextTables(tables);
  // The sidebar writer handles one language per call, so the loop stands here. The journey and
  // text writers go through the languages themselves.
  for (const Language& language : Languages) WriteSidebarTables(tables, language);
  WriteNpcSpeeds(tables);
  WriteSeats(tables);
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeTables); }
