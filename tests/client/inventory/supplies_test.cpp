/*
 * Tests which packets the client sends for the player's supplies: healing is handed over to the
 * server, mana potions are drunk by the client itself, and shots are asked for once a weapon is
 * worn. The fixture chooses an item through the panel's own elements, and the tests then compare
 * the recorded packets, picked out by their leading bytes. Muting a packet keeps a need open, so
 * that repeated attempts can be counted.
 */
#include "panel_rig.h"
#include "runtime/preferences.h"

namespace orvessa {
namespace {

struct Supplies : PanelTest {
  void Choose(SupplyMode mode, int itemId) {
    rig.Command(Concat("give ", itemId, " 3"));
    panel.supplies.OpenSupply(mode);
    rig.Settle();
    rig.Tap(Concat("#supply-choose-", itemId));
  }
  void Toggle() {
    rig.Until([&] { return rig.Enabled("#supply-auto-toggle"); });
    rig.Tap("#supply-auto-toggle");
  }
  // Halves the mana. The server hears of no potion, and so never fills it up again.
  void RunOutOfMana() {
    Choose(SupplyMode::Mp, item::ManaPotion);
    Toggle();
    rig.Mute("19");
    Player().mp = Player().maxMp / 2;
  }
};

TEST_F(Supplies, HpIsLeftToTheServer) {
  Choose(SupplyMode::Hp, item::HealingPotion);
  EXPECT_THAT(rig.Sent("3d"), ElementsAre(StartsWith("3d010000001501000000")));
  Toggle();
  EXPECT_THAT(rig.Sent("d0"),
              ElementsAre(Wire("d07701 0000 00 00 0100 00 50000000 00000000 01 00"), Wire("d07101 1501 01")));
  rig.Command(Concat("hurt ", int(Player().maxHp / 2)));
  EXPECT_THAT(SentWithin(1, "19"), IsEmpty());
  // Three potions were given and two are left although the client sent no 19, so the server drank
  // one by itself.
  EXPECT_EQ(panel.supplies.SupplyItem(SupplyMode::Hp)->count, 2);
}

TEST_F(Supplies, ManaIsDrunkAtItsThresholdOnceASecondAtMost) {
  rig.Sent();
  RunOutOfMana();
  // The two commands differ in one figure: 0 after the choice, 1 after the toggle.
  EXPECT_THAT(rig.Sent("23"), ElementsAre(Wire("23 'resource_potions 1 728 50 0 0 80 0'"),
                                          Wire("23 'resource_potions 1 728 50 1 0 80 0'")));
  EXPECT_THAT(SentWithin(2, "19"), SizeIs(2));
  // Half the maximum still counts as low; one point more ends the drinking.
  Player().mp += 1;
  EXPECT_THAT(SentWithin(2, "19"), IsEmpty());
}

TEST_F(Supplies, RestWhileTheAppIsPausedOrThePlayerDead) {
  RunOutOfMana();
  rig.Sent();
  Pause(true);
  for (int step = 0; step < 4; ++step) {
    rig.clock.Advance(0.5);
    rig.player.Frame();
  }
  // Death must come before the pause ends, or a frame could find the player alive with low mana.
  Player().dead = true;
  Pause(false);
  EXPECT_THAT(SentWithin(1, "19"), IsEmpty());
  Player().dead = false;
  Player().mp = 0;
  EXPECT_THAT(SentWithin(0.5, "19"), SizeIs(1));
  rig.Disconnect();
  EXPECT_FALSE(panel.supplies.SupplyOnline());
}

TEST_F(Supplies, ShotsFollowTheWeaponUntilTheyAreSwitchedOff) {
  rig.Command("give 1467 10");
  rig.Command("give 3952 10");
  rig.Command(Concat("wear ", item::TideBlade));
  // The item id goes low byte first: 1467 is 0x5bb, hence bb050000, and 3952 is 0xf70, hence
  // 700f0000. The next field is 1 to switch on and 0 to switch off.
  EXPECT_THAT(SentWithin(0.5, "d00d00"), ElementsAre(Wire("d00d00 bb050000 01000000 00000000")));
  EXPECT_THAT(SentWithin(1, "d00d00"), ElementsAre(Wire("d00d00 700f0000 01000000 01000000")));
  panel.supplies.ToggleSupply(SupplyMode::Soulshots, false);
  EXPECT_THAT(SentWithin(1, "d00d00"), ElementsAre(Wire("d00d00 bb050000 00000000 00000000")));
  panel.supplies.ResetSupplies();
  EXPECT_THAT(SentWithin(1, "d00d00"), IsEmpty());
  // The refusal is stored under the player's own id and outlives the reset, which is why no new
  // request went out.
  EXPECT_EQ(Prefs().GetInt(Concat("mobile.supplies.", Player().objectId, ".shot0.off")), 1);
}

TEST_F(Supplies, ASpellUsesUpASpiritshot) {
  rig.Command("give 3952 10");
  rig.Command(Concat("wear ", item::TideBlade));
  EXPECT_THAT(SentWithin(1, "d00d00"), SizeIs(1));
  rig.Command(Concat("cast ", skill::Heal));
  AdvanceUntil([&] { return panel.supplies.SupplyItem(SupplyMode::Spiritshots)->count == 9; });
}

TEST_F(Supplies, AShotThatIsNotConfirmedIsAskedForThreeTimes) {
  rig.Mute("d00d00");
  rig.Command("give 1467 10");
  rig.Command(Concat("wear ", item::TideBlade));
  EXPECT_THAT(SentWithin(3, "d00d00", 0.5), SizeIs(1));
  std::size_t asked = 1;
  for (int second = 0; second < 14; ++second) {
    // Currency packets keep arriving each second, and still they must not bring the total above
    // three requests.
    rig.Receive(packets::Currency(second, 1));
    asked += SentWithin(1, "d00d00", 1).size();
  }
  EXPECT_EQ(asked, 3u);
  EXPECT_THAT(panel.supplies.notice, StartsWith("Сервер не подтвердил заряды"));
}

}  // namespace
}  // namespace orvessa
