#pragma once

#include "hud/hud_context.h"
#include "state/party/party_records.h"

namespace orvessa {

class ScreenMessages;

// Performs the basic actions: most are sent to the server, some are carried out by the client. An action that is
// impossible at the moment shows a hint and is no failure.
class BasicActions final : public MainTasks {
 public:
  BasicActions(const HudContext& context, ScreenMessages& messages) : c(context), messages(messages) {}
  ~BasicActions() { StopTasks(); }

  // Throws InvalidOperationError for an unsupported action, and when the request was not sent.
  Task<> ExecuteBasicAction(int id);
  bool IsActionSupported(int id) const;
  // True for the actions that the server takes as a plain request.
  static bool HasQuorrelActionHandler(int id);
  // Returns the monster after the current target in the order of distance, cyclically; 0 when none is within the
  // radius.
  int ActionTarget(bool previous, double radius) const;

  // Once a frame: Ctrl+C shows the actions, Alt+T the character's figures.
  void UpdateActionHotkeys();

  // Windows of other features. An action whose function is unset is not supported.
  std::function<Task<>(int playerId)> inviteTrade;
  std::function<Task<>(PartyMemberActionKind, int targetId)> confirmPartyAction;
  std::function<Task<>(int actionId)> openPrivateStore;
  std::function<Task<>(std::string name, bool party)> challengeDuel;
  std::function<std::optional<Task<>>()> surrenderDuel;  // nullopt: there is no duel
  std::function<Task<>(std::string name)> inviteFriend;
  // While unset, the invitation is sent directly.
  std::function<Task<>(std::string name, int lootRule)> inviteParty;
  // Called with each gesture that was sent, so that its receiver can repeat it. May be empty.
  std::function<void(int actionId)> socialActionSent;

 private:
  Task<> Dispatch(int id);
  Task<> WithOtherPlayer(int id, const WorldEntity* other);
  Task<> Attack();
  Task<> CycleTarget(bool previous, double radius);
  Task<> PickUpNearest();
  Task<> InvitePartyFromAction(const std::string& name);
  Task<> ConfirmPartyAction(PartyMemberActionKind kind, int targetId);
  Task<> StandFromStore(Bytes quit);
  Task<> ActionHint(std::string message);
  bool QuestionOpen() const;
  bool IsShown(int id) const;

  const HudContext& c;
  ScreenMessages& messages;
};

}  // namespace orvessa
