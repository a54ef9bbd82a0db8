#pragma once

#include "windows/frame/game_window.h"

namespace orvessa {

class UiPass;
struct UiState;

// The question whether the player joins a clan. It is a modal: it lies over whatever else is open.
class ClanInvitation final : public WindowFeature {
 public:
  ClanInvitation(WindowSlot& slot, UiState& ui) : WindowFeature(slot), ui(ui) {}

  void Join(UiPass& uiPass);

 private:
  MainClanInvitationState& State() const { return Stores().social.clanInvitation; }
  void Observe() override;
  void Reset() override;
  void Build(ToolkitUI::Parent layer);
  void BuildPrompt(const ToolkitWindow& window, const Snapshot<MainClanInvitation>& prompt);
  Task<> AnswerClanInvitation(Snapshot<MainClanInvitation> expected, bool accepted);

  UiState& ui;
};

}  // namespace orvessa
