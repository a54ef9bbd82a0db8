#pragma once

#include "runtime/task.h"
#include "settings/base.h"
#include "state/combat/social_action_request.h"

namespace orvessa {

class CombatInteraction;
struct Movement;

// Asks once more for a gesture that the server has not played back, after telling it that the player stands.
class SocialRetry final : public MainTasks {
 public:
  SocialRetry(Movement& movement, const CombatInteraction& combat) : m(movement), combat(combat) {}
  ~SocialRetry() { StopTasks(); }

  void Sent(int actionId);
  // Once a frame.
  void UpdateSocialRequest();
  void Cancel() { request.Cancel(); }

 private:
  bool Standing() const;
  Task<> ResendSocialAction();

  Movement& m;
  const CombatInteraction& combat;
  SocialActionRequest request;
};

}  // namespace orvessa
