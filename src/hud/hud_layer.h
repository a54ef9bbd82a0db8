#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string_view>

#include "hud/hud_context.h"
#include "ui/menu/global_menu_bar.h"
#include "ui/shell/display_lookup_watch.h"
#include "windows/shared/view_key.h"

namespace orvessa {

// Order in which the blocks are built; a later one lies above. Buttons of the menu are added before QuickRow.
enum class HudOrder {
  Hero,
  Supplies,
  Party,
  Toolbar,
  Shortcuts,
  Windows,
  QuickRow,
  Status,
  Radar,
  Zone,
  Combat,
  ActionPanel,
  Loot,
  GroundItems,
  Fishing
};

// Where a block may put its elements.
struct HudPlaces {
  Ref<Element> layer;          // the whole safe area; the arrangement finds a block in it by its name or class
  Ref<GlobalMenuBar> toolbar;  // a button's name decides on its place in the menu; null before HudOrder::Toolbar
};

// A block of the HUD. `key` covers whatever changes its tree of elements; frequent changes are written into the
// elements by their own timers.
struct HudBlock {
  std::string_view name;  // for the log
  std::function<void(const HudPlaces&)> build;
  std::function<void(ViewKey&)> key{};
};

// The layer of HUD blocks over the world. It is built in the rebuilds of the interface, but is only hidden under a game
// window, and shown again unchanged if its key is still the same. A block that fails does not affect the others.
class HudLayer {
 public:
  explicit HudLayer(const HudContext& context);

  // Blocks of the same order are built as they were added.
  void Add(HudOrder order, HudBlock block) { blocks.emplace(order, std::move(block)); }

  // The HUD's part of the interface's state key. It does not change while the HUD is covered.
  std::int64_t Key();
  // `plainDirty`: this rebuild was requested by something other than a widget. Returns whether the blocks were built
  // anew.
  bool Rebuild(bool plainDirty);

  int BuildCount() const { return builds; }
  // Why the last rebuild kept the layer, or did not.
  std::string_view Decision() const { return decision; }

 private:
  // Revisions of the four keys that the layer was built from.
  struct Scope {
    // They only grow, so their sum changes with any of them.
    std::int64_t Sum() const { return owners + skin + state + blocks; }

    std::int64_t owners = 0, skin = 0, state = 0, blocks = 0;
  };

  bool Wanted() const;
  bool HudLayerReusable(bool plainDirty);
  void Build();

  const HudContext& c;
  std::multimap<HudOrder, HudBlock> blocks;
  GlobalMenuBar::State menuState;
  Ref<GlobalMenuBar> menu;
  DisplayLookupWatch display;
  ViewKey ownersKey, skinKey, stateKey, blocksKey;
  Scope scope, builtScope;
  bool built = false, hidden = false;
  int builds = 0;
  std::string_view decision;
  Subscription presses, backs;
};

}  // namespace orvessa
