#pragma once

#include "state/duel/duel_state.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class FriendsWindow;

// The challenge to a duel, which waits behind the windows that it may not replace; and the card of a running one.
class DuelWindow final : public GameWindow {
 public:
  // The neighbour takes the packets of the other relations.
  DuelWindow(WindowSlot& slot, FriendsWindow& friends) : GameWindow(slot), friends(friends) {}

  // InvalidOperationError, fit for the player, when it is not possible now.
  Task<> ChallengeDuel(std::string target, bool party);
  // Nothing without a duel.
  std::optional<Task<>> SurrenderDuel();

 private:
  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const MainSystemMessage& message) override;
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
  // Of the fight, or until it begins. None when nobody has said.
  std::optional<double> SecondsLeft() const;

  FriendsWindow& friends;
  MainDuelState store;
  double askDeadline = 0;
  bool asked = false;  // the player has seen the challenge
  std::optional<double> startedAt, countdownUntil;
};

}  // namespace orvessa
