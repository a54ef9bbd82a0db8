#pragma once

#include <array>

#include "inventory/auto_hunt/auto_hunt_rules.h"

namespace orvessa {

// The hunt itself runs on the server; this class shows and changes its settings. A request for a change waits until the
// server returns the settings, and meanwhile no other one can start. Main thread.
class AutoHunt final : public MainTasks {
 public:
  static constexpr double AcknowledgementSeconds = 8;
  static constexpr int BasicAttackAction = 2, TargetModeCount = 5;
  static constexpr std::array AutoFarmRadii{600, 900, 1500, 2000, 3000};
  static constexpr std::array AutoFarmShapes{"CIRCLE", "SQUARE", "RECTANGLE"};

  // The player's copy of the settings that the window edits.
  struct Options {
    bool pickup = false, shortRange = false, respectful = true;
    int targetMode = 1;

    static Options Of(const AutoPlaySettings& settings) {
      return {settings.pickup, settings.shortRange, settings.respectfulHunting, settings.targetMode};
    }
  };

  AutoHunt(ClientState& client, AutoHuntRules& rules) : client(client), rules(rules) {}
  ~AutoHunt() { StopTasks(); }

  // Once a frame, while the session is in the world.
  void Observe();
  void Reset();

  const AutomationStore& Server() const { return client.stores.automation; }
  bool Active() const { return Server().HasSettings() && Server().Settings().active; }
  bool Sending() const { return sending; }
  bool Editable() const { return CanRequestAutomation(client) && Server().HasSettings() && !sending && !awaitingSince; }
  // Sends the player's copy. Does nothing unless it is editable.
  void SendAutomationSettings(bool active);
  // Sends other options. If a request is pending, they are sent after its answer.
  void ChangeOptions(const Options& next);
  // Throws InvalidOperationError unless the settings are editable.
  Task<bool> SaveSupplyHpPercent(int percent);

  // Indices in their tables. The client stores them, and sends each change to the server.
  int Radius() const;
  int Shape() const;
  void SetRadius(int place);
  void SetShape(int place);

  bool HasAutomaticBasicAttack() const;
  Task<> AssignAutomaticBasicAttack();

  Options options;          // replaced whenever the server sends settings
  bool windowOpen = false;  // of the window that edits the options, even while the window of the rules covers it
  std::string notice;

 private:
  void TakeSettings();
  void SendUnsentOptions();
  void SynchronizeAutomationForWorld();
  // `failure` becomes the notice if the request was not sent.
  Task<bool> Send(AutoPlaySettings settings, std::string failure);
  std::string PreferenceKey(std::string_view name) const;

  ClientState& client;
  AutoHuntRules& rules;
  std::int64_t seenRevision = -1;
  std::optional<double> awaitingSince, inWorldSince;
  std::optional<Options> unsent;
  bool sending = false, synchronized = false;
};

}  // namespace orvessa
