#pragma once

#include "community/boards/tracked_board.h"
#include "state/clan_search/clan_recruit_requests.h"
#include "state/clan_search/clan_recruit_store.h"
#include "windows/shared/pager.h"

namespace orvessa {

enum class ClanSearchTab { Clans, Status, Advert, Applicants, Waiters };

// The request whose outcome the window waits for.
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

// The window for finding clans that look for members, and characters that look for a clan.
class ClanSearchWindow final : public TrackedBoard<ClanSearchAction> {
 public:
  using TrackedBoard::TrackedBoard;

  ClanRecruitStore store;

  void OpenAt(ClanSearchTab tab);

 private:
  using Parent = ToolkitUI::Parent;
  using Tab = ClanSearchTab;
  using Action = ClanSearchAction;

  // Time within which the clan's name should follow the answer to an application.
  static constexpr double AppliedSeconds = 2;
  static constexpr int LockMinutes = 5;

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Observe() override;
  void Open() override;
  void Close() override { press = {ConfirmSeconds}; }
  void Reset() override;
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;
  std::string_view Tag() const override { return "[ClanSearch] "; }

  bool IsOpen() const { return slot.IsOpen(GameWindowKind::ClanSearch); }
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

  Tab tab = Tab::Clans, startTab = Tab::Clans;
  bool askApplied = false, askAdvert = false, askApplicants = false;
  std::optional<double> appliedAskedAt;
  std::optional<bool> waiting;  // whether the character is on the waiting list; empty: unknown

  ClanBoardFilter filter;
  std::string query;
  std::int32_t selectedClan = 0;
  std::string applyMessage;
  std::int32_t style = 0;  // the style that the character looks for

  std::int32_t selectedApplicant = 0, answered = 0;
  bool accepted = false;

  ClanRecruitDetail advert;   // as the player edits it
  bool advertLoaded = false;  // the saved one has been copied into it

  ClanDraftFilter draft;
  std::string draftQuery, draftMinimum = "1", draftMaximum = "99";
  Paging waiters{.size = 20};
};

}  // namespace orvessa
