#pragma once

#include "hud/hud_context.h"
#include "state/party/party_records.h"

namespace orvessa {

class ScreenMessages;

// Decides what a basic action does: most are the server's, some the client carries out itself. What cannot be done now
// gives a hint, and is no failure.
class BasicActions final : public MainTasks {
 public:
  BasicActions(const HudContext& context, ScreenMessages& messages) : c(context), messages(messages) {}
  ~BasicActions() { StopTasks(); }

  // InvalidOperationError for an action that nobody supports, and when its request did not leave.
  Task<> ExecuteBasicAction(int id);
  bool IsActionSupported(int id) const;
  // The server takes it as a plain request.
  static bool HasQuorrelActionHandler(int id);
  // The monster that follows the target in the order of distance, round and round; 0 when none is within the radius.
  int ActionTarget(bool previous, double radius) const;

  // Once a frame: Ctrl+C shows the actions, Alt+T the character's figures.
  void UpdateActionHotkeys();

  // The windows of other features. While one is unset, its actions are not supported.
  std::function<Task<>(int playerId)> inviteTrade;
  std::function<Task<>(PartyMemberActionKind, int targetId)> confirmPartyAction;
  std::function<Task<>(int actionId)> openPrivateStore;
  std::function<Task<>(std::string name, bool party)> challengeDuel;
  std::function<std::optional<Task<>>()> surrenderDuel;  // nothing: there is no duel
  std::function<Task<>(std::string name)> inviteFriend;
  // Without it the invitation is simply sent.
  std::function<Task<>(std::string name, int lootRule)> inviteParty;
  // For whoever sees to it that a gesture is played. May be empty.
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
