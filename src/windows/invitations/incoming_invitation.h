#pragma once

#include "windows/shared/invitation_view.h"

namespace orvessa {

// A timed question of another player. It stands before the window that it finds open, which is there again afterwards,
// and refuses by itself when its time is over, shown or not.
class IncomingInvitation : public GameWindow {
 public:
  static constexpr double InvitationDuration = 15;

  IncomingInvitation(WindowSlot& slot, GameWindowKind kind) : GameWindow(slot), kind(kind) {}

  // When its store has taken the packet. It replaces the one before, unanswered.
  virtual void Begin(double packetAge);

 protected:
  // Whether the store still holds what Begin found there.
  virtual bool Current() const = 0;
  // Whether its feature's window, which it has opened for want of another, has nothing to show once it has lapsed.
  virtual bool LeavesNothing() const = 0;
  virtual std::string Title() const = 0;
  // Without its times.
  virtual InvitationView View() const = 0;
  // Tells the store, and sends.
  virtual Task<bool> Answer(bool accepted) = 0;

 private:
  bool Held() const { return deadline && actorId == Stores().world.PlayerId() && Current(); }
  Task<> Reply(int answered, bool accepted);

  void Appear();
  void Disappear();

  bool StandsInFor(GameWindowKind open) const final { return open == place && Held(); }
  void Observe() final;
  void Reset() final {
    deadline.reset();
    opened = false;
  }
  void Dismiss() final { Reply(number, false).Detach(); }
  WindowFrame Frame() const final;
  void Key(ViewKey& key) const final { key.Add(number); }
  void Build(const ToolkitWindow& window) final;

  const GameWindowKind kind;
  GameWindowKind place = GameWindowKind::Closed;  // the window that it stands before
  bool opened = false;                            // by the invitation itself
  std::optional<double> deadline;
  std::int32_t actorId = 0;
  int number = 0;  // a button answers only the invitation that it was built for
};

}  // namespace orvessa
