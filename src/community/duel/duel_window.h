#pragma once

#include "state/duel/duel_store.h"
#include "windows/invitations/incoming_invitation.h"

namespace orvessa {

class FriendsWindow;

// The challenge to a duel, and the card of a running one.
class DuelWindow final : public IncomingInvitation {
 public:
  // `friends` receives the relation packets that are not about duels.
  DuelWindow(WindowSlot& slot, FriendsWindow& friends)
      : IncomingInvitation(slot, GameWindowKind::Duel), friends(friends) {}

  // Throws InvalidOperationError, with a message for the player, when it is not possible now.
  Task<> ChallengeDuel(std::string target, bool party);
  // Returns nothing without a duel.
  std::optional<Task<>> SurrenderDuel();

 private:
  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Observe() override;
  void Close() override;
  void Reset() override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;

  void Begin(double packetAge) override;
  bool MayOpen() const override;
  bool Current() const override { return store.Requester() && store.RequestGeneration() == asked; }
  bool LeavesNothing() const override { return true; }
  std::string Title() const override;
  InvitationView View() const override;
  Task<bool> Answer(bool accepted) override;
  // Seconds until the fight ends or, before it, begins. Empty when the server has not told.
  std::optional<double> SecondsLeft() const;

  FriendsWindow& friends;
  DuelStore store;
  std::int64_t asked = 0;  // generation of the challenge
  std::optional<double> startedAt, countdownUntil;
};

}  // namespace orvessa
