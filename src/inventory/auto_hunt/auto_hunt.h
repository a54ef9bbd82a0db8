#pragma once

#include <array>

#include "inventory/auto_hunt/auto_hunt_rules.h"

namespace orvessa {

// The server hunts; this shows and changes how. A request for the settings waits for the server to send them back, and
// meanwhile no other starts. Main thread.
class AutoHunt final : public MainTasks {
 public:
  static constexpr double AcknowledgementSeconds = 8;
  static constexpr int BasicAttackAction = 2, TargetModeCount = 5;
  static constexpr std::array AutoFarmRadii{600, 900, 1500, 2000, 3000};
  static constexpr std::array AutoFarmShapes{"CIRCLE", "SQUARE", "RECTANGLE"};

  // The player's copy of what the window edits.
  struct Options {
    bool pickup = false, shortRange = false, respectful = true;
    int targetMode = 1;

    static Options Of(const MainAutoPlaySettings& settings) {
      return {settings.pickup, settings.shortRange, settings.respectfulHunting, settings.targetMode};
    }
  };

  AutoHunt(ClientState& client, AutoHuntRules& rules) : client(client), rules(rules) {}
  ~AutoHunt() { StopTasks(); }

  // Once a frame, while the session is in the world.
  void Observe();
  void Reset();

  const MainAutomationState& Server() const { return client.stores.automation; }
  bool Active() const { return Server().HasSettings() && Server().Settings().active; }
  bool Sending() const { return sending; }
  bool Editable() const { return CanRequestAutomation(client) && Server().HasSettings() && !sending && !awaitingSince; }
  // With the player's copy. Nothing unless it is editable.
  void SendAutomationSettings(bool active);
  // The same for other options. While a request is out, they wait for its answer.
  void ChangeOptions(const Options& next);
  void DropEdits() { options = Options::Of(Server().Settings()); }
  // InvalidOperationError unless it is editable.
  Task<bool> SaveSupplyHpPercent(int percent);

  // Places in their tables. The client remembers them, and tells the server of each change.
  int Radius() const;
  int Shape() const;
  void SetRadius(int place);
  void SetShape(int place);

  bool HasAutomaticBasicAttack() const;
  Task<> AssignAutomaticBasicAttack();

  Options options;  // whatever the server sends replaces it
  std::string notice;

 private:
  void TakeSettings();
  void SendUnsentOptions();
  void SynchronizeAutomationForWorld();
  // `failure` becomes the notice.
  Task<bool> Send(MainAutoPlaySettings settings, std::string failure);
  std::string PreferenceKey(std::string_view name) const;

  ClientState& client;
  AutoHuntRules& rules;
  std::int64_t seenRevision = -1;
  std::optional<double> awaitingSince, inWorldSince;
  std::optional<Options> unsent;
  bool sending = false, synchronized = false;
};

}  // namespace orvessa
