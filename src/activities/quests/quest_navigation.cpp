/*
 * Keeps marks on the map for the goals of started quests and for one quest giver, and passes taps
 * on them to questChosen and offerChosen. Observe compares the journal's revision and the catalog
 * with those of the last marking and has MarkQuests rebuild the goals when either differs.
 * ShowQuest and ShowOffer place the mark first and then open the map at it. The id of a mark
 * carries the quest's id, so a tap needs no separate table.
 */
#include "activities/quests/quest_navigation.h"

#include <algorithm>

#include "activities/quests/quest_offers.h"
#include "data/tables/validated_catalog.h"
#include "windows/map/world_mini_map.h"

namespace orvessa {
namespace {

using Status = QuestJournalStatus;

// Behind "quest:" stands the client's id, behind "questnpc:" the server's. The colon keeps the two
// apart: "questnpc:7" does not start with "quest:".
constexpr std::string_view QuestPrefix = "quest:", OfferPrefix = "questnpc:";

std::string MarkerTitle(std::string_view title, std::string_view place) {
  const std::string whole = place.empty() ? std::string(title) : Concat(title, " · ", place);
  // Cut after joining, so an overlong text loses the place at its end before the title.
  return std::string(Cut16(whole, WorldMapObjectives::LongestTitle));
}

std::optional<int> IdBehind(std::string_view prefix, std::string_view marker) {
  return marker.starts_with(prefix) ? ParseInteger<int>(marker.substr(prefix.size())) : std::nullopt;
}

}  // namespace

QuestNavigation::QuestNavigation(WindowSlot& slot, WorldMiniMap& map)
    : WindowFeature(slot),
      map(map),
      selections(
          map.ObjectiveSelected.Subscribe([this](const WorldMapObjective& objective) { MarkerSelected(objective); })) {}

// Marks the quests again when marks are missing: the map drops them when the character changes.
void QuestNavigation::Observe() {
  const bool complete =
      std::ranges::all_of(markers, [this](const std::string& id) { return map.objectives.Find(id) != nullptr; });
  if (!Stores().world.Player()) return;
  if (markedRevision != journal.SnapshotRevision() || markedWith != CurrentCatalog<QuestCatalog>() || !complete)
    MarkQuests();
}

void QuestNavigation::MarkQuests() {
  ClearQuestMarkers();
  markedRevision = journal.SnapshotRevision();
  markedWith = CurrentCatalog<QuestCatalog>();
  // A quest that has entered the journal is no longer an offer. An empty offerMarker lacks the
  // prefix and yields no id.
  if (const auto offer = IdBehind(OfferPrefix, offerMarker); offer && QuestOfferIsTaken(journal, *offer))
    RemoveOfferMarker();

  std::vector<QuestJournalEntry> started;
  std::ranges::copy_if(journal.Entries(), std::back_inserter(started),
                       [](const QuestJournalEntry& quest) { return quest.status == Status::Started; });
  // False sorts before true, so the tracked quest leads and survives the cut to MaximumMarkers.
  // With 30 tracked, the ids 10, 20, 30 become 30, 10, 20.
  std::ranges::sort(started, {}, [this](const QuestJournalEntry& quest) {
    return std::pair(quest.clientQuestId != tracked, quest.clientQuestId);
  });
  if (started.empty() || started.front().clientQuestId != tracked) tracked = 0;
  if (started.size() > MaximumMarkers) started.resize(MaximumMarkers);
  for (const QuestJournalEntry& quest : started) {
    const QuestStageDefinition* stage = markedWith ? markedWith->Stage(quest.clientQuestId, quest.stage) : nullptr;
    if (!stage || !stage->located) continue;
    std::string id = Concat(QuestPrefix, quest.clientQuestId);
    // An id that the map refused is not remembered: Observe would miss its mark and rebuild the
    // goals on each call.
    if (map.objectives.Put({.id = id,
                            .title = MarkerTitle(markedWith->Title(quest.clientQuestId), stage->target),
                            .point = {double(stage->x), double(stage->y)},
                            .z = double(stage->z),
                            .kind = WorldMapObjectiveKind::Quest}))
      markers.push_back(std::move(id));
  }
}

void QuestNavigation::ClearQuestMarkers() {
  for (const std::string& id : markers) map.objectives.Remove(id);
  markers.clear();
}

void QuestNavigation::RemoveOfferMarker() {
  if (!offerMarker.empty()) map.objectives.Remove(offerMarker);
  offerMarker.clear();
}

void QuestNavigation::ShowQuest(std::int32_t clientQuestId) {
  const QuestJournalEntry* quest = journal.Find(clientQuestId);
  if (!quest || quest->status != Status::Started) return;
  tracked = clientQuestId;
  // Observe does not react to a change of tracked alone, so the marks are put in order here. A
  // stage without a known place gets no mark, and then the map is not opened.
  MarkQuests();
  if (const WorldMapObjective* goal = map.objectives.Find(Concat(QuestPrefix, clientQuestId))) ShowOnMap(*goal);
}

bool QuestNavigation::ShowOffer(const QuestDefinition& quest, std::string_view giver) {
  // Removing the old mark first frees its room for the new one. After a refusal no offer is
  // marked.
  RemoveOfferMarker();
  const WorldMapObjective mark{.id = Concat(OfferPrefix, quest.id),
                               .title = MarkerTitle(quest.title, giver),
                               .point = {double(quest.startX), double(quest.startY)},
                               .z = double(quest.startZ),
                               .kind = WorldMapObjectiveKind::Npc};
  if (!map.objectives.Put(mark)) return false;
  offerMarker = mark.id;
  ShowOnMap(mark);
  return true;
}

void QuestNavigation::ShowOnMap(const WorldMapObjective& objective) {
  const WorldMapObjective shown = objective;  // a copy, as opening may replace the map's marks
  slot.Open(GameWindowKind::Map);
  map.FocusObjective(shown);
}

void QuestNavigation::MarkerSelected(const WorldMapObjective& objective) {
  if (const auto offer = IdBehind(OfferPrefix, objective.id)) {
    const QuestCatalog* catalog = CurrentCatalog<QuestCatalog>();
    // Looked up anew, as the catalog may have changed since the mark was set. A tap on a quest
    // that is gone does nothing.
    const QuestDefinition* quest = catalog ? catalog->Find(*offer) : nullptr;
    if (quest && offerChosen) offerChosen(*quest);
  } else if (const auto quest = IdBehind(QuestPrefix, objective.id); quest && journal.Find(*quest) && questChosen) {
    questChosen(*quest);
  }
}

void QuestNavigation::Reset() {
  RemoveOfferMarker();
  ClearQuestMarkers();
  markedRevision = -1;
  tracked = 0;
  journal.Reset();
}

}  // namespace orvessa
