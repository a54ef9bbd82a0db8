#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "engine/input/input.h"

union SDL_Event;
struct SDL_KeyboardEvent;

namespace engine {

class Engine;

/// Turns what the window system reports into input and into the engine's application events.
class PlatformEvents {
 public:
  explicit PlatformEvents(Engine& engine);
  PlatformEvents(const PlatformEvents&) = delete;
  PlatformEvents& operator=(const PlatformEvents&) = delete;
  ~PlatformEvents();

  void Poll();

 private:
  using FingerId = std::pair<std::int64_t, std::int64_t>;  // the device, and the system's number of the finger

  void Handle(const SDL_Event& event);
  Key KeyOf(const SDL_KeyboardEvent& event);
  void HandleWindow(const SDL_Event& event);
  void SetMinimised(bool minimised);
  void HandleMouse(const SDL_Event& event);
  void HandleFinger(const SDL_Event& event);
  void HandleGamepad(const SDL_Event& event);
  Vec2 Pixels(std::uint32_t window, int x, int y) const;
  void Send(InputEvent event);

  Engine& engine;
  std::vector<std::optional<FingerId>> fingers;  // by our number
  Vec2 mouse{}, stick{};
  bool watchesGamepads = false;
  bool inShortcut = false;          // Control was held at the last key; with Alt it types further signs
  std::map<int, Key> shortcutKeys;  // the key that a position stands for while it is held
};

}  // namespace engine
