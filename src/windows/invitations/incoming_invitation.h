#pragma once

#include "windows/shared/invitation_view.h"

namespace orvessa {

// A question of another player with a time limit. It is shown in place of its feature's window, and is refused
// automatically when the time is over, whether it is shown or not.
class IncomingInvitation : public GameWindow {
 public:
  static constexpr double InvitationDuration = 15;

  IncomingInvitation(WindowSlot& slot, GameWindowKind kind) : GameWindow(slot), kind(kind) {}

  // Call when the store has processed the packet. Replaces the previous invitation without answering it.
  virtual void Begin(double packetAge);

 protected:
  bool Held() const { return deadline && actorId == Stores().world.PlayerId() && Current(); }
  bool HasBeenSeen() const { return seen; }
  // Whether the time is over, and the player has never seen the invitation.
  bool LapsesUnseen() const { return deadline && !seen && Now() >= *deadline; }
  void Refuse() { Reply(number, false).Detach(); }
  // Whether the invitation can replace the open window.
  virtual bool MayOpen() const { return true; }
  // Whether the store still holds the invitation that Begin found there.
  virtual bool Current() const = 0;
  // Returns whether the feature's window has nothing to show once the invitation has lapsed.
  virtual bool LeavesNothing() const = 0;
  virtual std::string Title() const = 0;
  // Returns the view without its times.
  virtual InvitationView View() const = 0;
  // Updates the store, and sends the answer.
  virtual Task<bool> Answer(bool accepted) = 0;

  void Observe() override;
  void Reset() override { deadline.reset(); }

 private:
  Task<> Reply(int answered, bool accepted);

  bool StandsInFor(GameWindowKind open) const final { return open == kind && Held(); }
  void Dismiss() final { Held() ? Refuse() : slot.Close(); }
  WindowFrame Frame() const final;
  void Key(ViewKey& key) const final { key.Add(number); }
  void Build(const ToolkitWindow& window) final;

  const GameWindowKind kind;
  std::optional<double> deadline;
  std::int32_t actorId = 0;
  bool seen = false;
  int number = 0;  // counts the invitations: a button answers only the one that it was built for
};

}  // namespace orvessa
