#pragma once

#include "inventory/panel/inventory_skills_panel.h"
#include "sample_game/items.h"
#include "sample_game/skills.h"
#include "sandbox/packets/inventory_packets.h"
#include "support/client/window_rig.h"
#include "support/hex.h"

namespace orvessa {

using support::Wire;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;
namespace item = sample::item;
namespace skill = sample::skill;

struct PanelTest : testing::Test {
  explicit PanelTest(int inhabitants = 0) : rig({}, inhabitants) {}

  void Show(PanelTab tab) {
    panel.Show(tab);
    rig.Settle();
  }
  void Pause(bool paused) {
    rig.engine.SetPaused(paused);
    rig.player.Frame();
  }
  // Advances the clock in steps so short that no two waits of the client end in the same one. Returns what was sent
  // meanwhile.
  std::vector<std::string> SentWithin(double seconds, std::string_view beginning = {}, double step = 0.25) {
    for (int left = int(std::lround(seconds / step)); left > 0; --left) rig.Advance(step);
    return rig.Sent(beginning);
  }
  // Advances the clock in such steps until `done` holds.
  void AdvanceUntil(const std::function<bool()>& done, double step = 0.25) {
    for (int left = 400; left > 0 && !done(); --left) rig.Advance(step);
    ASSERT_TRUE(done());
  }
  void Shown(std::string_view what) {
    rig.Until([&] { return rig.Sees(what); });
  }
  const InventorySkillsStore& Bag() const { return rig.client.stores.inventorySkills; }
  WorldEntity& Player() const { return *rig.client.stores.world.Player(); }

  WindowRig rig;
  InventorySkillsPanel& panel = *rig.features.panel;
};

}  // namespace orvessa
