#pragma once

#include "community/boards/tracked_board.h"
#include "state/clan_search/clan_recruit_requests.h"
#include "state/clan_search/clan_recruit_state.h"
#include "windows/shared/pager.h"

namespace orvessa {

enum class ClanSearchTab { Clans, Status, Advert, Applicants, Waiters };

// What a request of the search waits for.
enum class ClanSearchAction {
  None,
  List,
  Search,
  Apply,
  OpenJoin,
  JoinWaiting,
  LeaveWaiting,
  AdvertSave,
  AdvertRemove,
  Answer,
  Invite,
};

// Clans that look for members, and characters that look for a clan.
class ClanSearchWindow final : public TrackedBoard<ClanSearchAction> {
 public:
  using TrackedBoard::TrackedBoard;

  MainClanRecruitState store;

  void OpenAt(ClanSearchTab tab);

 private:
  using Parent = ToolkitUI::Parent;
  using Tab = ClanSearchTab;
  using Action = ClanSearchAction;

  // How long the answer to an application may take to name the clan.
  static constexpr double AppliedSeconds = 2;
  static constexpr int LockMinutes = 5;

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const MainSystemMessage& message) override;
  void Observe() override;
  void Open() override;
  void Close() override { press = {ConfirmSeconds}; }
  void Reset() override;
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;
  std::string_view Tag() const override { return "[ClanSearch] "; }

  // A character that plays after another finds nothing of what that one has typed. A mended connection, which resets
  // the windows too, leaves it to him.
  void FollowCharacter();
  bool Shown() const { return slot.Window() == GameWindowKind::ClanSearch; }
  bool Available(Tab which) const;
  void Enter(Tab next);
  void StatusArrived();
  void ApplicantsArrived();
  std::string SilentEnd() const;

  Task<> SearchClans(std::int32_t page);
  Task<> AskApplicants();
  Task<> SelectClan(std::int32_t clanId);
  Task<> ApplyTo(std::int32_t clanId);
  Task<> JoinOpen(std::int32_t clanId, std::int32_t recruitType);
  Task<> SetWaiting(bool join);
  Task<> SaveAdvert(ClanAdvertAction action);
  Task<> SelectApplicant(std::int32_t playerId);
  Task<> AnswerApplicant(std::int32_t playerId, bool accept);
  Task<> SearchWaiters();

  // clan_search_view.cpp
  void BuildClans(Parent page);
  void BuildFilters(Parent list);
  void BuildClan(Parent pane, const ClanRecruitEntry& clan);
  void BuildStatus(Parent page);
  void BuildAdvert(Parent page);
  void BuildApplicants(Parent page);
  void BuildApplicant(Parent pane, const ClanRecruitPlayer& player);
  void BuildWaiters(Parent page);
  void Order(Parent parent, std::vector<std::string> choices, std::int32_t& sort, bool& descending,
             std::function<Task<>()> search);

  struct Character {
    std::string host;
    int world = 0;
    std::int32_t id = 0;
  };

  Character writer;  // of all that is typed here
  Tab tab = Tab::Clans, startTab = Tab::Clans;
  bool askApplied = false, askAdvert = false, askApplicants = false;
  std::optional<double> appliedAskedAt;
  std::optional<bool> waiting;  // on the list of those who look for a clan

  ClanBoardFilter filter;
  std::string query;
  bool filtersFolded = false;  // a phone has no room for them beside the finds
  std::int32_t selectedClan = 0;
  std::string applyMessage;
  std::int32_t style = 0;  // that the character looks for

  std::int32_t selectedApplicant = 0, answered = 0;
  bool accepted = false;

  std::string advertShort, advertLong;
  std::int32_t advertStyle = 0;
  bool advertOpenJoin = false, advertLoaded = false;
  bool advertWritten = false;  // and not saved: the server's does not replace it

  ClanDraftFilter draft;
  std::string draftQuery, draftMinimum = "1", draftMaximum = "99";
  Paging waiters{.size = 20};
};

}  // namespace orvessa
