/*
 * Checks the whole quest catalog once, in the constructor, and indexes it by server id. Lookups
 * convert the id with ServerId, find the quest's position in places and then search its stages, so
 * they need no further checks.
 */
#include "data/tables/quest_catalog.h"

#include <algorithm>

#include "data/tables/validated_catalog.h"
#include "protocol/localization.h"

namespace orvessa {

// Returns the first stage with exactly this condition. The constructor relies on that to detect
// duplicates.
const QuestStageDefinition* QuestDefinition::Stage(int condition) const {
  if (!stages) return nullptr;
  const auto found = std::ranges::find(*stages, condition, &QuestStageDefinition::condition);
  return found == stages->end() ? nullptr : &*found;
}

QuestCatalog::QuestCatalog(QuestCatalogData data) {
  constexpr int Farthest = 999'999;
  CatalogRule(data.schemaVersion == 1 && data.quests, "Quest catalog schema");
  quests = std::move(*data.quests);
  for (const QuestDefinition& quest : quests) {
    // The size before insertion is the quest's position in the list. This holds because a repeated
    // id fails the rule instead of being skipped.
    CatalogRule(
        quest.id >= 1 && !IsBlank(quest.title) && quest.stages && places.emplace(quest.id, places.size()).second,
        "Quest catalog identity");
    for (const QuestStageDefinition& stage : *quest.stages) {
      const auto [least, most] = std::minmax({stage.x, stage.y, stage.z});
      // A second stage with the same condition fails, because Stage returns the first one's
      // address.
      CatalogRule(
          stage.condition >= 1 && quest.Stage(stage.condition) == &stage && least >= -Farthest && most <= Farthest,
          "Quest catalog stage");
    }
  }
}

std::optional<QuestCatalog> QuestCatalog::Load() {
  return LoadCatalog<QuestCatalog, QuestCatalogData>("MobileQuests/catalog", "Quest descriptions: ");
}

const QuestDefinition* QuestCatalog::Find(int clientId) const {
  const std::size_t* place = FindRow(places, ServerId(clientId));
  return place ? &quests[*place] : nullptr;
}

const QuestStageDefinition* QuestCatalog::Stage(int clientId, int condition) const {
  const QuestDefinition* quest = Find(clientId);
  return quest ? quest->Stage(condition) : nullptr;
}

std::string QuestCatalog::Title(int clientId) const {
  const QuestDefinition* quest = Find(clientId);
  return quest ? quest->title : Concat(L::T("Квест #"), ServerId(clientId));
}

}  // namespace orvessa
