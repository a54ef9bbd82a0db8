#pragma once

#include "activities/quests/quest_offers.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class QuestNavigation;
class SocialRecords;
class TeleportWindow;

// The journal: started quests, completed ones, and those that the character could take.
class QuestJournalWindow final : public GameWindow {
 public:
  static constexpr double FollowUpDelaySeconds = 0.6, AutoRequestSeconds = 10, TeleportSeconds = 8;

  QuestJournalWindow(WindowSlot& slot, QuestNavigation& navigation, TeleportWindow& teleports, SocialRecords& social);

 private:
  enum class Tab { Active, Completed, Offers };

  bool Apply(const WorldPacket& packet) override;
  void Rejected() override;
  void Teleported() override;
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;
  WindowFrame Frame() const override;
  std::string Notice() const override;
  bool Busy() const override { return journal.RefreshPending() || journal.PendingAbort() != 0 || teleport.Pending(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  void SelectQuest(std::int32_t clientQuestId);
  void SelectOffer(int questId);
  QuestTaker Taker() const;
  void ObserveNotification();
  bool CanTeleport(const QuestJournalEntry& quest) const;
  Task<> Refresh();
  Task<> ConfirmAbort(std::int32_t clientQuestId);
  Task<> ConfirmTeleport(std::int32_t clientQuestId);
  Task<> AskForOffers();

  void BuildTabs(const ToolkitWindow& window, int offers);
  void BuildEntries(ToolkitUI::Parent view);
  void BuildDetails(ToolkitUI::Parent view, const QuestJournalEntry& quest);
  void BuildGoal(ToolkitUI::Parent view, const QuestJournalEntry& quest, const QuestStageDefinition& stage);
  void BuildAbort(ToolkitUI::Parent view, const QuestJournalEntry& quest);
  void BuildOffers(ToolkitUI::Parent view, const std::vector<const QuestDefinition*>& offers);
  void BuildOfferDetails(ToolkitUI::Parent view, const QuestDefinition& quest);
  Ref<Element> BuildHeader(ToolkitUI::Parent view, std::string_view back, std::string_view title,
                           std::string_view detail);
  Ref<Label> BuildCard(ToolkitUI::Parent list, std::string_view name, std::string_view title, std::string_view detail,
                       ToolkitUI::Press tap);
  std::string Giver(const QuestDefinition& quest, bool& loading) const;
  std::string OfferDetail(const QuestDefinition& quest, bool& loading) const;

  QuestNavigation& navigation;
  QuestJournalStore& journal;
  TeleportWindow& teleports;
  Subscription legacyList;

  Tab tab = Tab::Active;
  std::int32_t selectedQuest = 0;                       // client's id; 0: none
  int selectedOffer = 0;                                // server's id
  bool reviewsAbort = false;                            // the cancelling of the selected quest has to be confirmed
  Outstanding<std::int32_t> teleport{TeleportSeconds};  // teleport to the goal of the selected quest
  std::string navigationNotice;

  bool asked = false;           // the journal was requested since the sign-in
  bool askedForOffers = false;  // available quests were requested since the window was opened
  double askedAt = -INFINITY;   // time of the last request without an answer
  std::int64_t notificationSeen = 0;
  bool progressWanted = false, journalWanted = false;
  double followUpAt = 0;
};

}  // namespace orvessa
