/*
 * Declares the clan window, which owns its three pages and borrows the shared clan state and the
 * two neighbouring windows by reference, so those must outlive it. Opening, leaving and closing
 * reset only the view; Reset also stops management tasks and renews the trace allowance.
 */
#pragma once

#include "community/boards/clan_board.h"
#include "community/clan/clan_management_page.h"
#include "community/clan/clan_members_page.h"
#include "community/clan/clan_relations_page.h"

namespace orvessa {

// Held only by reference here, so forward declarations are enough for this header.
class ClanDevelopmentWindow;
class ClanSearchWindow;
class SocialRecords;

// The window of the player's clan: its data, its members, and his rights in it.
class ClanWindow final : public ClanBoard {
 public:
  ClanWindow(WindowSlot& slot, SocialRecords& records, ClanManagement& management, ClanRelations& relations,
             ClanSearchWindow& search, ClanDevelopmentWindow& development);

  // Opens the editor of the clan's crest, or of the alliance's.
  std::function<void(bool ofAlliance)> editCrest;

 private:
  using Parent = ToolkitUI::Parent;
  // The order matters: values are cast to and from tab indices, and Alliance has to stay last
  // because the loop that names the tab headers ends there.
  enum class Tab { Details, Members, Management, Wars, Alliance };

  static constexpr int LongestTrace = 12;  // in lines, for each sign-in

  void Open() override;
  void Leaving() override { ResetView(); }
  void Close() override { ResetView(); }
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override;
  bool Busy() const override;
  void Unanswered() override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  const SocialStore& Social() const { return Stores().social; }
  // False until the membership is known, so an id of 0 before the first answer is not taken for
  // having no clan.
  bool Clanless() const { return Social().ClanMembershipKnown() && Social().ClanId() == 0; }
  void ResetView();
  void Choose(Tab next);
  Task<> Refresh();
  Task<> RequestOverview();
  void Trace(std::string_view phase, int opcode, std::size_t bytes);

  void BuildClanless(Parent body);
  void BuildDetails(Parent body);
  void BuildCrests(Parent pane);
  void BuildBoards(Parent pane);

  SocialRecords& records;
  ClanManagement& management;
  ClanRelations& relations;
  ClanSearchWindow& search;
  ClanDevelopmentWindow& development;
  ClanMembersPage members;
  ClanManagementPage managementPage;
  ClanRelationsPage relationsPage;
  Subscription received, membership;
  Tab tab = Tab::Details;
  int traced = 0;
};

}  // namespace orvessa
