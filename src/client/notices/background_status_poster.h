#pragma once

#include <optional>
#include <string>

#include "engine/device/connection_notice.h"
#include "session/queue/background_character_status.h"

namespace orvessa {

// Composes the notification about the player's character, and decides when a change is worth a post or an alert. For
// use by one thread.
class BackgroundStatusPoster {
 public:
  static constexpr double SecondsBetweenPosts = 2;

  struct Notification {
    std::string title, line, details;
    int perMille = engine::ConnectionNotice::NoBar;
    engine::ConnectionNotice::State state = engine::ConnectionNotice::State::Alive;

    bool operator==(const Notification&) const = default;
  };
  static Notification Compose(const BackgroundCharacterStatus& status, bool offline, double secondsAway);

  explicit BackgroundStatusPoster(engine::ConnectionNotice& service) : service(service) {}

  // A death, a revival and a lost connection are posted at once. The first reading raises no alert.
  void Show(const BackgroundCharacterStatus& status, bool offline, double pausedAt, double now);
  // True when a change came too soon after the last post; the next Show that is late enough posts it.
  bool HoldsBack() const { return heldBack; }
  void Withdraw();

 private:
  void Alert(const std::string& title, bool dead, bool offline);

  engine::ConnectionNotice& service;
  std::optional<Notification> shown;
  double postedAt = 0;
  bool heldBack = false, wasDead = false, wasOffline = false;
};

}  // namespace orvessa
