#pragma once

#include "windows/shared/invitation_view.h"

namespace orvessa {

class ChatLines;

// A question of another player with a time limit. It is shown instead of the open window, which returns afterwards, and
// is refused automatically when the time is over, whether it is shown or not. If the player is busy when it arrives, he
// is only told of it, and sees it when he presses that text.
class IncomingInvitation : public GameWindow {
 public:
  static constexpr double InvitationDuration = 15;

  IncomingInvitation(WindowSlot& slot, GameWindowKind kind, ChatLines& chat)
      : GameWindow(slot), chat(chat), kind(kind) {}

  // Call when the store has processed the packet. Replaces the previous invitation without answering it.
  virtual void Begin(double packetAge);

 protected:
  // Whether the time is over, and the player has never seen the invitation.
  bool LapsesUnseen() const { return deadline && place == GameWindowKind::Closed && Now() >= *deadline; }
  // Whether the store still holds the invitation that Begin found there.
  virtual bool Current() const = 0;
  // If no window was open, the invitation has opened the window of its feature. Returns whether that has nothing to
  // show once the invitation has lapsed.
  virtual bool LeavesNothing() const = 0;
  virtual std::string Title() const = 0;
  // Returns the view without its times.
  virtual InvitationView View() const = 0;
  // Updates the store, and sends the answer.
  virtual Task<bool> Answer(bool accepted) = 0;

  void Observe() override;
  void Reset() override;

 private:
  bool Held() const { return deadline && actorId == Stores().world.PlayerId() && Current(); }
  Task<> Reply(int answered, bool accepted);

  // Shows the invitation, or tells a busy player of it.
  void Ask();
  void Appear();
  void Disappear();
  void ForgetNews();

  bool StandsInFor(GameWindowKind open) const final { return open == place && Held(); }
  void Dismiss() final { Held() ? Reply(number, false).Detach() : slot.Close(); }
  WindowFrame Frame() const final;
  void Key(ViewKey& key) const final { key.Add(number); }
  void Build(const ToolkitWindow& window) final;

  ChatLines& chat;
  const GameWindowKind kind;
  // The window that the invitation is shown instead of; Closed while the player does not see it.
  GameWindowKind place = GameWindowKind::Closed;
  bool opened = false;  // true if the invitation itself has opened the window
  std::string news;     // what the player was told of the invitation; empty once he sees it
  std::optional<double> deadline;
  std::int32_t actorId = 0;
  int number = 0;  // counts the invitations: a button answers only the one that it was built for
};

}  // namespace orvessa
