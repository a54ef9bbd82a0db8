#pragma once

#include "community/boards/tracked_board.h"
#include "community/clan_search/clan_search_window.h"
#include "state/clan_development/clan_development_requests.h"
#include "state/clan_development/clan_development_store.h"
#include "windows/shared/basket.h"
#include "windows/shared/pager.h"

namespace orvessa {

enum class ClanDevelopmentTab { Overview, Missions, Contribution, Mastery, Shop, Ranking, Enemies };

// The request whose outcome the board waits for. Purchases have their own wait.
enum class ClanDevAction {
  None,
  Query,
  LevelUp,
  MissionClaim,
  ContributionClaim,
  MasteryLearn,
  MasteryReset,
  SkillToggle,
  Notice,
  EnemyAdd,
  EnemyRemove,
};

// The clan's development, its offers to members, and its standing among other clans.
class ClanDevelopmentWindow final : public TrackedBoard<ClanDevAction> {
 public:
  ClanDevelopmentWindow(WindowSlot& slot, ClanSearchWindow& search) : TrackedBoard(slot), search(search) {}

  ClanDevelopmentStore store;

  void OpenAt(ClanDevelopmentTab tab);

 private:
  using Parent = ToolkitUI::Parent;
  using Tab = ClanDevelopmentTab;
  using Action = ClanDevAction;
  using Requests = ClanDevelopmentRequests;

  // The price of a purchase.
  struct Price {
    std::int64_t ostra = 0, fame = 0;
  };
  // The line of the basket whose result is outstanding.
  struct Purchase {
    std::int32_t itemId = 0;
    double sentAt = 0;
  };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  bool Busy() const override { return TrackedBoard::Busy() || purchase; }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;
  std::string_view Tag() const override { return "[ClanDevelopment] "; }
  bool ClearsNotice(Action action) const override { return action != Action::Query; }

  const ClanDevelopmentRecords& Records() const { return store.Records(); }
  bool IsOpen() const { return slot.IsOpen(GameWindowKind::ClanDevelopment); }
  std::int32_t Level() const;  // -1 until it is known
  std::int64_t Reputation() const;
  std::int64_t Fame() const;

  void Enter(Tab next);
  // Both send a finished request. `target` and `before` are compared with the answer.
  Task<> Send(Action action, std::function<Bytes()> request, std::int32_t target = 0, std::int32_t before = 0);
  Task<> Query(Bytes request);
  void Ask(Bytes request);
  Task<> ShowContribution(bool ofThisWeek);
  void Decide(int opcode);
  void Succeed(bool success, std::string text, std::string failure);
  std::string SilentEnd() const;

  // clan_shop.cpp
  bool Buying() const { return basket.running || purchase; }
  std::optional<Price> Cost() const;  // empty while a line is invalid
  bool CanAfford(const Price& price) const;
  Task<> StartPurchase();
  Task<> BuyNext();
  void PurchaseSettled();
  void ObservePurchase();
  void BuildShop(Parent page);
  void BuildProduct(Parent list, const ClanShopProduct& product);
  void BuildDeal(Parent pane);
  void BuildDealLine(Parent list, const ClanShopProduct& product);
  void BuildDealFooter(Parent pane);

  // clan_development_view.cpp
  void BuildOverview(Parent page);
  void BuildLevel(Parent pane);
  void BuildNotice(Parent pane);
  void BuildContribution(Parent page);
  void BuildRanking(Parent page);
  void BuildEnemies(Parent page);

  // clan_growth_view.cpp
  void BuildMissions(Parent page);
  void BuildMission(Parent list, std::int32_t id, const ClanMissionProgress& mission);
  void BuildMastery(Parent page);
  void BuildMasteryCards(Parent list, int freePoints);
  void BuildTimedSkills(Parent list);
  void SkillIcon(Parent parent, std::int32_t skillId, std::int32_t level);

  ClanSearchWindow& search;
  Tab tab = Tab::Overview, startTab = Tab::Overview;
  std::int32_t asked = 0;  // the clan whose records were requested since the window has opened; 0: none
  std::int32_t target = 0, before = 0;
  bool levelAnswered = false;  // the server has answered, but the clan's record has not arrived yet
  std::string serverText;

  bool thisWeek = true;
  ClanNotice draft;           // as the player edits it
  bool noticeLoaded = false;  // the saved one has been copied into it
  std::string enemyName;
  Paging ranking{.size = 30};

  Basket basket{.amounts = {1, Requests::MaximumAmount}};
  std::optional<Purchase> purchase;
  int bought = 0, toBuy = 0;
};

}  // namespace orvessa
