#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/engine.h"
#include "ui/menu/global_menu_bar.h"
#include "ui/shell/display_lookup_watch.h"
#include "windows/shared/view_key.h"

namespace orvessa {

class InterfaceDocument;
struct ClientState;
struct UiState;

// Where a block may put its elements.
struct HudPlaces {
  Ref<Element> layer;    // the whole safe area
  Ref<Element> column;   // at the upper left, one under the other
  Ref<Element> toolbar;  // a button's name decides on its place in the menu
};

// What changes often is written into the elements by their own timers; `key` is for what changes the tree.
struct HudBlock {
  std::string_view name;  // for the log
  std::function<void(const HudPlaces&)> build;
  std::function<void(ViewKey&)> key{};
};

// What lies over the world. It outlives the rebuilds of the screens, is hidden while something covers the world, and
// is built anew only when it is seen and its key has changed. A block that fails takes no neighbour with it.
class HudLayer {
 public:
  HudLayer(Engine& engine, ClientState& client, UiState& ui, InterfaceDocument& document);

  // Built in this order.
  std::vector<HudBlock> blocks;

  // Once a frame.
  void Update();
  bool Shown() const;
  int BuildCount() const { return builds; }

 private:
  std::int64_t Key();
  void Build();

  ClientState& client;
  UiState& ui;
  InterfaceDocument& document;
  GlobalMenuBar menu;
  DisplayLookupWatch display;
  ViewKey key;
  std::optional<std::int64_t> builtFor;
  bool hidden = false;
  int builds = 0;
  Subscription presses;
};

}  // namespace orvessa
