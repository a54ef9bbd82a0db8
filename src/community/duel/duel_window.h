#pragma once

#include "state/duel/duel_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class FriendsWindow;

// The challenge to a duel, which waits until it may replace the open window; and the card of a running duel.
class DuelWindow final : public GameWindow {
 public:
  // `friends` receives the relation packets that are not about duels.
  DuelWindow(WindowSlot& slot, FriendsWindow& friends) : GameWindow(slot), friends(friends) {}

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
  WindowFrame Frame() const override;
  std::string Notice() const override { return {}; }
  void Key(ViewKey& key) const override { key.Add(store.RequestGeneration(), store.Requester()); }
  void Build(const ToolkitWindow& window) override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;

  void Ask();
  Task<> Answer(std::int64_t generation, bool accepted);
  // Seconds until the fight ends or, before it, begins. Empty when the server has not told.
  std::optional<double> SecondsLeft() const;

  FriendsWindow& friends;
  DuelStore store;
  double askDeadline = 0;
  bool asked = false;  // the player has seen the challenge
  std::optional<double> startedAt, countdownUntil;
};

}  // namespace orvessa
