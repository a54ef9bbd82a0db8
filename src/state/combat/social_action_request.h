#pragma once

#include "state/world/world_entity.h"

namespace orvessa {

// Follows a gesture until the server plays it back. A server that believes the character to be still on its way sends
// no echo: the move is then settled, and the gesture requested once more.
class SocialActionRequest {
 public:
  static constexpr double AnswerSeconds = 0.7, SettleSeconds = 1.2;

  enum class Step { Wait, Settle, Resend, Refused };

  void Sent(int actionId, const WorldEntity* player, double now);
  // `standing`: the character does nothing that would prevent a gesture.
  Step Tick(const WorldEntity* player, bool standing, double now);
  void Cancel() { stage = Stage::Idle; }

  bool Active() const { return stage != Stage::Idle; }
  int Action() const { return action; }
  // The server's number for the gesture of an action; 0 for other actions.
  static int SocialId(int action);

 private:
  enum class Stage { Idle, Sent, Settling, Resent };

  Stage stage = Stage::Idle;
  int action = 0, echoes = 0, positionRevision = 0;
  double deadline = 0;
};

}  // namespace orvessa
