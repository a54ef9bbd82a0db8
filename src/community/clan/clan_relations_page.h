#pragma once

#include "community/clan/clan_management.h"
#include "community/clan/clan_relations.h"

namespace orvessa {

// The wars and the alliance of the clan, as pages of the clan window.
class ClanRelationsPage {
 public:
  static constexpr int InviteCandidates = 24;

  ClanRelationsPage(WindowSlot& slot, const ClanManagement& management, ClanRelations& relations)
      : slot(slot), management(management), relations(relations) {}

  void Key(ViewKey& key) const;
  void BuildWars(ToolkitUI::Parent body);
  void BuildAlliance(ToolkitUI::Parent body);
  void Reset();

 private:
  using Parent = ToolkitUI::Parent;

  // Returns true when a question is shown instead of the page.
  bool BuildQuestion(Parent body);
  void BuildDeclaration(Parent body);
  void BuildWar(Parent list, const ClanWar& war, bool manages);
  void BuildInvitation(Parent list);
  void BuildClans(Parent list, const AllianceInfo& alliance, bool heads);
  void BuildAllianceEnd(Parent list, const AllianceInfo& alliance, bool heads);
  std::vector<const WorldEntity*> Candidates() const;
  bool IsCandidate(const WorldEntity& actor) const;
  void AskDeclareWar(std::string clan);
  void AskDismiss(std::string clan);
  // Returns an action that calls the sender with this name.
  template <class Sender>
  AsyncAction With(Sender sender, std::string name) const {
    return [this, sender, name = std::move(name)] { return sender(*slot.client.session, name); };
  }

  WindowSlot& slot;
  const ClanManagement& management;
  ClanRelations& relations;
  std::string warDraft;
  std::int32_t inviteTarget = 0;
};

}  // namespace orvessa
