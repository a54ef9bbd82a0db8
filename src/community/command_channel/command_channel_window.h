#pragma once

#include "state/command_channel/command_channel_requests.h"
#include "state/command_channel/command_channel_store.h"
#include "ui/presses/second_press.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// The window of the party's command channel: its parties and their members, and an invitation to a channel.
class CommandChannelWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

 private:
  bool Apply(const WorldPacket& packet) override;
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  bool InWorld() const { return Online() && Stores().world.Player(); }
  bool LeadsParty() const;
  bool LeadsChannel() const;

  Task<> Answer(std::int64_t generation, bool accepted);
  // Requests the roster, at most once in two seconds; with `mustBe` at most once in half a second.
  Task<> AskRoster(bool mustBe);
  Task<> Command(CommandChannelRequests::Command command);
  Task<> Invite(std::string name);
  Task<> Oust(std::string leader);
  Task<> ToggleParty(std::int32_t leaderId);
  // For destructive actions, which take two presses. Returns the task of the second press.
  Task<> Armed(std::string key, AsyncAction action);
  void Say(std::string text);

  void BuildInvitationBlock(ToolkitUI::Parent list);
  void BuildRoster(ToolkitUI::Parent list);
  void BuildParty(ToolkitUI::Parent list, const CommandChannelParty& party);
  void BuildActions(ToolkitUI::Parent list);
  void BuildInviteForm(ToolkitUI::Parent list);
  void DangerButton(ToolkitUI::Parent row, std::string name, std::string_view text, std::string_view question,
                    AsyncAction action);

  CommandChannelStore store;
  SecondPress destroying;
  std::string inviteName, notice;
  std::int32_t expanded = 0;  // leader's id of the party whose members are shown
  bool inviting = false;
  std::optional<double> rosterAskedAt;
  std::int64_t changes = 0;  // number of changes of the view
};

}  // namespace orvessa
