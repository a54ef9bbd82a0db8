/*
 * Writes the catalogs of quests, teleport destinations and raids, one file of each for every
 * language. WriteJourneyTables goes through the languages and calls the three writers, which take
 * their texts from language.Of and put the language's suffix at the end of the path to keep the
 * files apart. Ids, places, levels and prices don't depend on the language and are repeated in
 * each file. The writers share no state, so they could run in any order.
 */
#include "game_data/tables.h"
#include "sample_game/cast.h"
#include "sample_game/journeys.h"

namespace modelling {
namespace {

using namespace sample;

// The game data gives respawn times in hours and the table holds seconds, so 12 hours are written
// as 43200.
constexpr int SecondsInHour = 3600;

void WriteQuests(const Tables& tables, const Language& language) {
  std::vector<Json> quests;
  for (const Quest& quest : TownQuests()) {
    std::vector<Json> stages;
    // The condition is read from the size of the list before the stage is added to it, so the
    // stages of a quest are numbered 1, 2, 3 in their order.
    for (const QuestStage& stage : quest.stages)
      stages.push_back(Json::Object({{"condition", stages.size() + 1},
                                     {"x", stage.at.x},
                                     {"y", stage.at.y},
                                     {"z", stage.at.z},
                                     {"title", language.Of(stage.title)},
                                     {"description", language.Of(stage.description)},
                                     {"target", language.Of(stage.target)},
                                     {"located", true},
                                     {"teleport", stage.teleport}}));
    // The giver must exist among the NPC templates, because the result is dereferenced without a
    // check. A quest has no starting point of its own: its place and the start name come from this
    // template.
    const NpcTemplate& giver = *FindNpc(quest.giver);
    quests.push_back(Json::Object({{"id", quest.id},
                                   {"min_level", quest.minLevel},
                                   {"max_level", quest.maxLevel},
                                   {"cleared_quest", quest.after},
                                   {"start_npc", quest.giver},
                                   {"start_x", giver.place.at.x},
                                   {"start_y", giver.place.at.y},
                                   {"start_z", giver.place.at.z},
                                   {"title", language.Of(quest.title)},
                                   {"intro", language.Of(quest.intro)},
                                   {"requirement", language.Of(quest.requirement)},
                                   {"start_name", language.Of(giver.name)},
                                   {"stages", Json::List(stages)}}));
  }
  // The literal has to become a std::string first: the suffix is a plain character pointer, and
  // two pointers can't be added.
  tables.Save(std::string("MobileQuests/catalog") + language.suffix,
              {{"schema_version", 1}, {"quests", Json::List(quests)}});
}

void WriteDestinations(const Tables& tables, const Language& language) {
  std::vector<Json> groups;
  for (const DestinationGroup& group : DestinationGroups()) {
    std::vector<Json> entries;
    // A destination is written with x and y only, unlike quest stages and raid bosses, which carry
    // a z as well.
    for (const Destination& place : group.places)
      entries.push_back(Json::Object({{"id", place.id},
                                      {"price", place.price},
                                      {"min_level", place.minLevel},
                                      {"max_level", place.maxLevel},
                                      {"x", place.at.x},
                                      {"y", place.at.y},
                                      {"name", language.Of(place.name)},
                                      {"town", place.town}}));
    groups.push_back(
        Json::Object({{"id", group.id}, {"name", language.Of(group.name)}, {"entries", Json::List(entries)}}));
  }
  // The free level is stated once for the whole catalog, while the price and the range of levels
  // belong to each destination.
  tables.Save(std::string("MobileTeleports/catalog") + language.suffix,
              {{"schema_version", 1}, {"free_level", FreeTeleportLevel}, {"groups", Json::List(groups)}});
}

void WriteRaids(const Tables& tables, const Language& language) {
  std::vector<Json> bosses, zones;
  // Both times are converted from hours: the respawn itself and the spread, which is written as
  // "random". A spread of 2 hours becomes 7200.
  for (const RaidBoss& boss : RaidBosses())
    bosses.push_back(Json::Object({{"id", boss.id},
                                   {"level", boss.level},
                                   {"respawn", boss.respawnHours * SecondsInHour},
                                   {"random", boss.spreadHours * SecondsInHour},
                                   {"x", boss.at.x},
                                   {"y", boss.at.y},
                                   {"z", boss.at.z},
                                   {"teleport", boss.destination},
                                   {"name", language.Of(boss.name)},
                                   {"place", language.Of(boss.place)}}));
  // Timed grounds share the file with the bosses but are reduced to an id and a name, which is
  // stored under "place" as it is for a boss.
  for (const TimedGround& ground : TimedGrounds())
    zones.push_back(Json::Object({{"id", ground.id}, {"place", language.Of(ground.name)}}));
  tables.Save(std::string("MobileRaids/catalog") + language.suffix,
              {{"schema_version", 1}, {"bosses", Json::List(bosses)}, {"zones", Json::List(zones)}});
}

}  // namespace

void WriteJourneyTables(const Tables& tables) {
  for (const Language& language : Languages) {
    WriteQuests(tables, language);
    WriteDestinations(tables, language);
    WriteRaids(tables, language);
  }
}

}  // namespace modelling
