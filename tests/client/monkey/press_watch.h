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

// Checks that no hasty press buys, answers or destroys anything. A press is hasty when it begins before its button has
// stood still for as long as it takes to read it.
class PressWatch {
 public:
  // Listens to the requests to these servers from now on. The player must be in their world.
  PressWatch(ClientRig& rig, SandboxServers& servers);
  ~PressWatch();

  // Must be called after each frame.
  void Look();
  // Describes each request of a hasty press by its first bytes and the button.
  std::vector<std::string> Faults() const;

 private:
  // The text and the place of each button at a certain time.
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
