#pragma once

#include <array>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/ui/element.h"
#include "engine/ui/events.h"

namespace orvessa {

class ClientRig;
class SandboxServers;

// Looks over the player's shoulder: a press that began before its button had stood still for as long as it takes to
// read it may not buy, answer or destroy anything.
class PressWatch {
 public:
  // The player is in the world of these servers, whose requests it overhears from now on.
  PressWatch(ClientRig& rig, SandboxServers& servers);
  ~PressWatch();

  // After each frame.
  void Look();
  // For each such request its first bytes, and the button.
  std::vector<std::string> Faults() const;

 private:
  // What was to be read on each button, and where it stood.
  struct Glance {
    double at;
    std::multimap<std::string, engine::Rect> buttons;
  };
  struct Wire;

  void Begin(const engine::ui::PointerDown& press);
  void Bracket(const std::string& button);

  ClientRig& rig;
  const std::shared_ptr<Wire> wire;
  std::deque<Glance> glances;
  std::array<std::string, engine::ui::PointerCount> hasty;  // the button of each press that came too early; else empty
  std::string open;
  std::vector<runtime::Subscription> events;
};

}  // namespace orvessa
