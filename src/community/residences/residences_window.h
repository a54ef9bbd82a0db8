#pragma once

#include <set>

#include "community/boards/clan_board.h"
#include "engine/render/texture.h"
#include "state/friends/social_store.h"
#include "state/residences/residence_store.h"

namespace orvessa {

// Castles, fortresses and clan halls, and the lists of the clans that are to fight for them.
class ResidencesWindow final : public ClanBoard {
 public:
  static constexpr double ReplySeconds = 8, VerdictSeconds = 5;
  static constexpr std::int32_t RegistrationLeadSeconds = 24 * 60 * 60;
  static constexpr int MinimumClanLevel = 4, MaximumClansPerSide = 10;

  using ClanBoard::ClanBoard;

  // Returns a crest, or null while it is being loaded. When empty, no crests are shown.
  std::function<Ref<Texture>(bool ofAlliance, const SiegeClanEntry& clan)> crest;
  // The server's clock, which decides when sieges begin. The clock of a PC may be wrong.
  std::function<UtcTicks()> serverClock = [this] { return slot.client.clock.Utc(); };

  ResidenceStore store;

 private:
  using Parent = ToolkitUI::Parent;
  enum class Tab { Castles, Fortresses, Halls };
  enum class Side { Attack, Defence };

  // The outstanding requests. Ids are those of the clan lists.
  struct Waits {
    bool Any() const { return castles || halls || fortresses || attackers != 0 || defenders != 0; }

    bool castles = false, halls = false, fortresses = false;
    std::int32_t attackers = 0, defenders = 0;
    double askedAt = 0;
  };
  struct Action {
    std::int32_t residence = 0;
    double sentAt = 0;
  };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  std::string Notice() const override { return notice; }
  bool Busy() const override { return waits.Any() || ActionPending(); }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  bool IsOpen() const { return slot.IsOpen(GameWindowKind::Residences); }
  bool ActionPending() const { return action && Now() - action->sentAt <= ReplySeconds; }
  std::int32_t HallType(std::int32_t id) const;
  void RequestTab(bool force);
  void RequestLists(std::int32_t id);
  void Refresh();
  void ChooseTab(Tab next);
  void ChooseCastle(std::int32_t id);
  void ChooseHall(std::int32_t id);
  void SelectResidence(std::int32_t id);
  void ReceiveSiegeInfo(std::int32_t id);
  Task<> Ask(AsyncAction send);
  Task<> Act(std::int32_t residence, AsyncAction send);
  template <class Sender, class... A>
  AsyncAction With(Sender sender, A... arguments) {
    return [this, sender, arguments...] { return sender(Session(), arguments...); };
  }

  void BuildCastles(Parent page);
  void BuildFortresses(Parent page);
  void BuildHalls(Parent page);
  std::vector<const ResidenceHallInfo*> OrderedHalls() const;
  // Shows, while there are no data, that they are on their way or that they can be requested.
  void BuildMissing(Parent parent, bool awaited, std::string_view text, std::string_view glyph) const;

  // residence_details.cpp
  std::int32_t OwnClan() const { return Authority() ? Authority()->clanId : 0; }
  const std::optional<ClanOverview>& Overview() const { return Stores().social.ClanOverview(); }
  const SiegeInfoSnapshot* InfoOf(std::int32_t id) const;
  bool Owns(const ResidenceCastleInfo& castle) const;
  std::int32_t SiegeDateOf(const ResidenceCastleInfo& castle) const;
  void BuildCastleDetail(Parent pane, const ResidenceCastleInfo& castle);
  void BuildHallDetail(Parent pane, const ResidenceHallInfo& hall);
  void BuildSides(Parent pane, const ResidenceCastleInfo& castle, bool manages);
  void BuildClans(Parent pane, std::int32_t residence, const SiegeClanList* clans, Side side, bool manages);
  void BuildClan(Parent list, std::int32_t residence, const SiegeClanEntry& clan, Side side, bool manages);
  void BuildCrest(Parent parent, bool ofAlliance, const SiegeClanEntry& clan) const;
  void BuildTimeChoice(Parent pane, const SiegeInfoSnapshot& info);
  // Both return the hint below the buttons.
  std::string BuildCastleActions(Parent row, const ResidenceCastleInfo& castle, bool ownerLeads);
  std::string BuildHallActions(Parent row, const ResidenceHallInfo& hall);
  std::string CastleObstacle(const ResidenceCastleInfo& castle) const;
  void BuildEmblemLink(Parent row);
  void BuildDate(Parent pane, std::int32_t date, bool inProgress);
  void BuildRules(Parent row, std::string title, std::vector<std::string> lines);

  Tab tab = Tab::Castles;
  Side side = Side::Attack;
  std::int32_t castleId = 0, hallId = 0, focusId = 0;
  Waits waits;
  std::set<std::int32_t> asked;  // residences whose clan lists were requested since the window was opened
  std::optional<Action> action;
  double verdictUntil = 0;
  std::string notice;
};

}  // namespace orvessa
