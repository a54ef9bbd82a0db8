#pragma once

#include "state/quests/quest_journal_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

struct QuestDefinition;
struct WorldMapObjective;
class QuestCatalog;
class WorldMiniMap;

// Marks on the maps: the goals of the player's quests, and the giver of a quest that he looks at.
class QuestNavigation final : public WindowFeature {
 public:
  static constexpr int MaximumMarkers = 64;

  QuestNavigation(WindowSlot& slot, WorldMiniMap& map);

  // Opens the map at the goal of a started quest, if it is known.
  void ShowQuest(std::int32_t clientQuestId);
  // Opens the map at the giver of a quest. Returns false when the map has no room for another mark.
  bool ShowOffer(const QuestDefinition& quest, std::string_view giver);
  void Reset() override;

  QuestJournalStore journal;
  // Called when the player taps a mark: a quest of the journal, or one that he could take.
  std::function<void(std::int32_t clientQuestId)> questChosen;
  std::function<void(const QuestDefinition& quest)> offerChosen;

 private:
  void Observe() override;
  void MarkQuests();
  void ClearQuestMarkers();
  void RemoveOfferMarker();
  void MarkerSelected(const WorldMapObjective& objective);
  void ShowOnMap(const WorldMapObjective& objective);

  WorldMiniMap& map;
  std::vector<std::string> markers;  // ids of the marks
  std::string offerMarker;           // empty: none
  const QuestCatalog* markedWith = nullptr;
  std::int64_t markedRevision = -1;
  std::int32_t tracked = 0;  // quest for which the map was opened; its mark comes first
  Subscription selections;
};

}  // namespace orvessa
