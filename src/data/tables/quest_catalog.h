#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace orvessa {

struct QuestStageDefinition {
  int condition = 0;  // the progress for which this stage applies
  int x = 0, y = 0, z = 0;
  std::string title, description, target;
  bool located = false, teleport = false;  // its place is known; a teleport there is offered
};
void Fields(auto& json, QuestStageDefinition& stage) {
  json("condition", stage.condition);
  json("x", stage.x);
  json("y", stage.y);
  json("z", stage.z);
  json("title", stage.title);
  json("description", stage.description);
  json("target", stage.target);
  json("located", stage.located);
  json("teleport", stage.teleport);
}

struct QuestDefinition {
  int id = 0, minLevel = 0;
  int maxLevel = 0, clearedQuest = 0;  // below 1: none
  int startNpc = 0, startX = 0, startY = 0, startZ = 0;
  std::vector<int> classLimit;  // empty: every class
  std::string title, intro, requirement, startName;
  std::optional<std::vector<QuestStageDefinition>> stages;

  const QuestStageDefinition* Stage(int condition) const;
};
void Fields(auto& json, QuestDefinition& quest) {
  json("id", quest.id);
  json("min_level", quest.minLevel);
  json("max_level", quest.maxLevel);
  json("cleared_quest", quest.clearedQuest);
  json("start_npc", quest.startNpc);
  json("start_x", quest.startX);
  json("start_y", quest.startY);
  json("start_z", quest.startZ);
  json("class_limit", quest.classLimit);
  json("title", quest.title);
  json("intro", quest.intro);
  json("requirement", quest.requirement);
  json("start_name", quest.startName);
  json("stages", quest.stages);
}

struct QuestCatalogData {
  int schemaVersion = 0;
  std::optional<std::vector<QuestDefinition>> quests;
};
void Fields(auto& json, QuestCatalogData& data) {
  json("schema_version", data.schemaVersion);
  json("quests", data.quests);
}

// The texts and places of quests. It accepts both the server's and the client's ids.
class QuestCatalog {
 public:
  // Throws ArgumentError when the data break a rule.
  explicit QuestCatalog(QuestCatalogData data);
  // Returns the built-in one or, when it is invalid, logs a warning and returns nothing.
  static std::optional<QuestCatalog> Load();

  // The client adds 10000 to the server's ids 1 to 9999.
  static int ServerId(int clientId) { return clientId > 10'000 && clientId < 20'000 ? clientId - 10'000 : clientId; }
  const QuestDefinition* Find(int clientId) const;
  const QuestStageDefinition* Stage(int clientId, int condition) const;
  std::string Title(int clientId) const;
  const std::vector<QuestDefinition>& All() const { return quests; }

 private:
  std::vector<QuestDefinition> quests;
  std::unordered_map<int, std::size_t> places;
};

}  // namespace orvessa
