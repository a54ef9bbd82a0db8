#pragma once

#include "community/clan/clan_relations.h"
#include "state/clan/clan_invitation_store.h"
#include "state/friends/social_store.h"

namespace orvessa {

class ChatLines;
class UiPass;
struct UiState;

// The questions whether the player joins a clan, and whether his clan joins an alliance. They are modal, and cover any
// other window. The second waits until the first is answered, while its time runs. A player who is busy when they
// arrive is only told of them: he sees them when he presses that text or opens the clan's window.
class ClanInvitations final : public WindowFeature {
 public:
  ClanInvitations(WindowSlot& slot, UiState& ui, ClanRelations& relations, ChatLines& chat)
      : WindowFeature(slot), ui(ui), relations(relations), chat(chat) {}

  void Join(UiPass& uiPass);

 private:
  ClanInvitationStore& Invitations() const { return Stores().social.clanInvitation; }
  const Snapshot<AllyInvitation>& AllyPrompt() const { return relations.store.Invitation(); }
  bool Asks() const { return Invitations().Prompt() || AllyPrompt(); }
  bool Visible() const { return Asks() ? shown : Invitations().Visible(); }
  void Observe() override;
  void Reset() override;
  // Shows the question, or tells a busy player of it.
  void Ask();
  void Show();
  std::string News() const;
  void Build(ToolkitUI::Parent layer);
  void BuildClanPrompt(const ToolkitWindow& window, const Snapshot<ClanInvitation>& prompt);
  void BuildAllyPrompt(ToolkitUI::Parent layer, const Snapshot<AllyInvitation>& prompt);
  Task<> AnswerClanInvitation(Snapshot<ClanInvitation> expected, bool accepted);
  Task<> AnswerAllyInvitation(Snapshot<AllyInvitation> expected, bool accepted);
  Task<> SendAllyAnswer(bool accepted);

  UiState& ui;
  ClanRelations& relations;
  ChatLines& chat;
  // The question that waits for its answer, what the player was told of it, and whether he sees it.
  Snapshot<void> asked;
  std::string told;
  bool shown = false;
  bool clanWasOpen = false;  // whether the clan's window was open in the last frame
};

}  // namespace orvessa
