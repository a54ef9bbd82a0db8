#pragma once

#include <memory>
#include <mutex>
#include <optional>

#include "engine/device/connection_notice.h"
#include "runtime/thread.h"
#include "session/game_session.h"

namespace orvessa {

// Tells a player who has switched to another app how the character is doing. No frames run meanwhile, so a separate
// thread reads the session and calls the service. Call from the main thread.
class BackgroundStatusNotice {
 public:
  BackgroundStatusNotice(std::shared_ptr<engine::ConnectionNotice> service, Clock& clock);

  void Pause(std::shared_ptr<GameSession> session);
  // Withdraws status and alert, as the destructor does too.
  void Resume();

 private:
  struct Reading {
    BackgroundCharacterStatus status;
    bool offline;
    double pausedAt;
    int pause;
  };

  void Run(Thread& self);
  std::optional<Reading> Read();

  const std::shared_ptr<engine::ConnectionNotice> service;
  Clock& clock;

  std::mutex gate;
  std::shared_ptr<GameSession> pausedSession;
  double pausedAt = 0;
  int pauses = 0;

  // Declared in this order, so that both are destroyed before what they use.
  Thread thread;
  Subscription statusChanged;
};

}  // namespace orvessa
