#pragma once

#include <functional>
#include <string>

#include "client/lobby/character_lobby_panel.h"
#include "client/lobby/lobby_gestures.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// The lobby made of elements. Between two builds, timers update the portrait and the countdowns.
class LobbyScreen {
 public:
  using Parent = ToolkitUI::Parent;

  LobbyScreen(Engine& engine, ClientState& client, ToolkitUI& toolkit, CharacterLobbyPanel& panel,
              CharacterPreview& preview)
      : client(client), toolkit(toolkit), panel(panel), preview(preview), gestures(engine, panel, preview) {}

  // Other features add these below the list: help for a message that a bad network explains, and for missing content.
  std::function<void(Parent list, const std::string& message)> buildNetworkCard;
  std::function<void(Parent list, bool ready)> buildContentRecovery;

  // Call while the panel is showing.
  void Build(Parent layer);

 private:
  using Lobby = Snapshot<CharacterLobby>;
  using Slots = Snapshot<std::vector<CharacterSlot>>;

  void BuildPrompt(Parent layer, const Snapshot<CharacterSelectionPrompt>& prompt);
  void BuildDeletion(Parent layer, const Lobby& lobby);
  void BuildCreation(Parent layer, const Lobby& lobby);
  void BuildList(Parent layer, const Lobby& lobby);

  ToolkitWindow Window(Parent layer, std::string_view title, std::string_view classes);
  ToolkitWindow Stage(Parent layer, std::string_view title);
  void HeaderActions(Parent header, const Lobby& lobby);
  Ref<Element> ContentLoadingIndicator(Parent header);
  void RevealNews(const Ref<ScrollView>& list, const Slots& slots);
  void NameField(Parent form);
  void CharacterRow(Parent list, const Lobby& lobby, const CharacterSlot& character);
  Ref<Element> Portrait(Parent body);
  void ActionZone(Parent portrait, const Lobby& lobby);
  std::string StatusText() const;
  void Status(Parent parent, std::string_view classes) const;

  ClientState& client;
  ToolkitUI& toolkit;
  CharacterLobbyPanel& panel;
  CharacterPreview& preview;
  LobbyGestures gestures;
  std::pair<Slots, std::string> revealedRow;  // with the server's list that it belongs to
  std::string revealedStatus;
  Vec2 listOffset{0, 0};     // how far the list was scrolled when it was last on the screen
  bool listWasLeft = false;  // for a question or for a new character
  Subscription listLeaves;
};

}  // namespace orvessa
