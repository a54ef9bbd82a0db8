#pragma once

#include "community/clan/clan_relations.h"
#include "state/clan/clan_invitation_store.h"
#include "state/friends/social_store.h"

namespace orvessa {

class UiPass;
struct UiState;

// The questions whether the player joins a clan, and whether his clan joins an alliance. They are modal, and cover any
// other window. The second waits until the first is answered, while its time runs.
class ClanInvitations final : public WindowFeature {
 public:
  ClanInvitations(WindowSlot& slot, UiState& ui, ClanRelations& relations)
      : WindowFeature(slot), ui(ui), relations(relations) {}

  void Join(UiPass& uiPass);

 private:
  ClanInvitationStore& Invitations() const { return Stores().social.clanInvitation; }
  const Snapshot<AllyInvitation>& AllyPrompt() const { return relations.store.Invitation(); }
  bool Visible() const { return Invitations().Visible() || AllyPrompt(); }
  void Observe() override;
  void Reset() override;
  void Build(ToolkitUI::Parent layer);
  void BuildClanPrompt(const ToolkitWindow& window, const Snapshot<ClanInvitation>& prompt);
  void BuildAllyPrompt(ToolkitUI::Parent layer, const Snapshot<AllyInvitation>& prompt);
  Task<> AnswerClanInvitation(Snapshot<ClanInvitation> expected, bool accepted);
  Task<> AnswerAllyInvitation(Snapshot<AllyInvitation> expected, bool accepted);
  Task<> SendAllyAnswer(bool accepted);

  UiState& ui;
  ClanRelations& relations;
};

}  // namespace orvessa
