#pragma once

#include "community/clan/clan_management.h"
#include "community/clan/clan_relations.h"
#include "windows/shared/pager.h"

namespace orvessa {

// The page for managing the clan: actions for each member, invitations, and the rights of the ranks. It only offers
// what the player's own rights allow.
class ClanManagementPage : public MainTasks {
 public:
  ClanManagementPage(WindowSlot& slot, ClanManagement& management, ClanRelations& relations)
      : slot(slot), management(management), relations(relations) {}
  ~ClanManagementPage() { StopTasks(); }

  void Key(ViewKey& key) const;
  void Build(ToolkitUI::Parent body);

 private:
  using Parent = ToolkitUI::Parent;
  using Privilege = ClanPrivilege;

  // The player's choices, which are valid for one epoch of the store.
  struct Inputs {
    std::string member;
    std::int32_t targetId = 0, unit = ClanUnitNumber::Main;
    std::string title, titleMember;
    bool titleEdited = false;
    std::string sponsor;
    Paging paging{.size = 32};
    std::int64_t epoch = -1;
  };
  // The edited rights of a rank, and what they were when the editing began.
  struct Draft {
    std::int32_t rank = -1, before = 0, privileges = 0;
    std::int64_t epoch = -1;
  };

  const ClanManagementStore& Store() const { return management.store; }
  const SocialStore& Social() const { return slot.client.stores.social; }
  bool Allows(std::int32_t privilege) const { return Store().Allows(privilege); }
  bool IsLeader(std::string_view name) const;
  // The chosen member, or null. When two members have the same name, neither can be managed.
  const ClanMember* Chosen() const;
  std::int32_t ClanLevel() const;
  bool CanChange() const { return relations.CanSend() && management.CanSend(); }

  void BuildReview(Parent body);
  void BuildMembers(Parent pane);
  void BuildMember(Parent pane, const ClanMember& member);
  void BuildMemberDetails(Parent pane, const ClanMember& member);
  void BuildMemberPower(Parent pane, const ClanMember& member) const;
  void BuildInvitation(Parent pane);
  void BuildRanks(Parent pane);
  void BuildRankPrivileges(Parent pane, std::int32_t privileges);
  void BuildLeaving(Parent pane);
  Ref<ui::Button> AskButton(Parent parent, std::string_view text, std::string_view name, ClanQueryKind kind,
                            std::string member = {}, std::int32_t rank = 0);
  Ref<ui::Button> ReviewButton(Parent parent, std::string_view text, std::string_view name,
                               std::function<ClanReview()> prepare, bool enabled = true);

  // clan_member_actions.cpp: actions that are sent without a review.
  void BuildMemberActions(Parent pane, const ClanMember& member);
  void BuildTitle(Parent pane, const ClanMember& member, const ClanMemberDetails* details);
  void BuildUnit(Parent pane, const ClanMemberDetails& details);
  void BuildAcademy(Parent pane, const ClanMemberDetails& details);
  std::vector<std::string> SponsorCandidates(std::string_view apprentice) const;
  Ref<ui::Button> ChangeButton(Parent parent, std::string_view text, ButtonOptions options, AsyncAction send,
                               std::string member);
  Task<> SendChange(AsyncAction send, std::string member);

  WindowSlot& slot;
  ClanManagement& management;
  ClanRelations& relations;
  Inputs inputs;
  Draft draft;
  std::int32_t requestedRank = 6, permissionRank = 6;
};

}  // namespace orvessa
