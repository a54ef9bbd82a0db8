/*
 * Covers the combat ring, the actions, the mark for automatic use and the hero's words, driving
 * each through taps on a test client. The ring tests change the stored layout or open its page at
 * a slot, act with the finger, then compare the layout with the packets sent. Where a test is
 * about a missing answer, it mutes the server for that packet first and then lets time pass.
 */
#include "panel_rig.h"

namespace orvessa {
namespace {

using enum CombatRingKind;

struct Ring : PanelTest {
  CombatRingButtons& ring = panel.ring;
};

TEST_F(Ring, AddedButtonsStandOnTheOuterArc) {
  ring.skin = RingSkin{.angles = {200, 240, 280}};
  EXPECT_EQ(ring.FirstHiddenRingSlot(), 4);
  // Slot 3 takes the third angle of the skin, so slots 1 to 3 use it up and slot 4 is the first
  // hidden one. Slot 5 has no angle there and is placed further out, at reach 1.9.
  EXPECT_EQ(std::tuple(ring.RingAngle(3).degrees, ring.RingAngle(3).reach), std::tuple(280, 1));
  EXPECT_EQ(std::tuple(ring.RingAngle(5).degrees, ring.RingAngle(5).reach), std::tuple(155, 1.9f));
  ring.skin.reset();
  EXPECT_EQ(ring.RingAngle(2).degrees, 137);
}

TEST_F(Ring, IsFilledOnItsPageAndUsed) {
  rig.Command("give 1539 2");
  ring.OpenCombatRing(0);
  rig.Settle();
  rig.Tap("#combat-ring-add");
  // Read at once, because the tap on preview 0 below selects another slot.
  const int added = ring.ringSelected;
  rig.Tap("Предметы");
  rig.Tap("#combat-ring-choice-1539");
  rig.Tap("#combat-ring-preview-0");
  rig.Tap("Действия");
  EXPECT_FALSE(rig.Sees("#combat-ring-choice-38") || rig.Sees("#combat-ring-choice-16"));
  rig.Tap("#combat-ring-choice-0");
  rig.Sent();

  // Two potions were given, so the second use of the added slot is held back by the reuse time and
  // not by an empty bag. That leaves one packet for the item and one for the action.
  for (const int index : {added, added, 0}) {
    ring.UseRingSlot(index);
    rig.Settle();
  }
  EXPECT_THAT(rig.Sent(), ElementsAre(StartsWith("19"), StartsWith("5600000000")));
  EXPECT_GT(ring.RingReuse(added).Fraction(), 0.9);
}

TEST_F(Ring, HoldingTheActionButtonOpensItsPageAndUsesNothing) {
  ring.Ring()->Set(CombatRingLayout::Primary, {Action, 0});
  rig.Settle();
  rig.Sent();
  rig.player.Press("#hud-primary-action");
  rig.player.Wait(0.7);
  rig.player.Release();
  rig.Settle();
  EXPECT_EQ(panel.Tab(), PanelTab::CombatRing);
  EXPECT_EQ(ring.ringSelected, CombatRingLayout::Primary);
  panel.Close();
  rig.Settle();
  // Neither the long press nor its release may use the action. The short tap below shows that the
  // same button does send it.
  EXPECT_THAT(rig.Sent(), IsEmpty());
  rig.Tap("#hud-primary-action");
  EXPECT_THAT(rig.Sent(), ElementsAre(StartsWith("5600000000")));
}

TEST_F(Ring, ADragIsStoredWhenTheFingerIsLifted) {
  ring.Ring()->SetPresence(1, CombatRingPresence::Added);
  ring.OpenCombatRing(1);
  rig.Settle();
  const Vec2 start = rig.player.Get("#combat-ring-preview-1")->PanelRect().Center();
  // A move of 4 is too short to count as a drag. The move of 30 below does count, but is stored
  // only at the release.
  rig.player.Drag(start, start + Vec2(4, 0));
  EXPECT_FALSE(ring.Ring()->Customized(1));
  rig.player.Press(start);
  rig.player.Move(start + Vec2(0, -30));
  rig.player.Frame();
  EXPECT_FALSE(ring.Ring()->Customized(1));
  rig.player.Release();
  rig.Settle();
  EXPECT_LT(ring.RingOffset(1).y, -5);
  rig.Until([&] { return rig.player.Get("#combat-ring-reset")->IsEnabledInTree(); });
  rig.Tap("#combat-ring-reset");
  EXPECT_FALSE(ring.Ring()->Customized(1));
}

TEST_F(Ring, WhoRemovesAButtonAndPressesAgainClearsNoOther) {
  ring.Ring()->Set(0, {Skill, 7001});
  ring.Ring()->SetPresence(1, CombatRingPresence::Added);
  ring.Ring()->Set(1, {Skill, 7001});
  ring.OpenCombatRing(1);
  rig.Settle();
  // Taken once, before the first press: the later presses must land on the same spot, whatever the
  // page shows there by then. Slot 0 holds the same skill and must keep it.
  const Vec2 finger = rig.player.Get("#combat-ring-remove")->PanelRect().Center();
  for (int press = 0; press < 3; ++press) {
    rig.player.Tap(finger);
    rig.Advance(1);
  }
  EXPECT_FALSE(ring.RingSlotVisible(1));
  EXPECT_FALSE(ring.Ring()->Item(0).Empty());
}

using Actions = PanelTest;

TEST_F(Actions, ARefusalIsShownAsItStandsAndASecondUseIsDropped) {
  int performed = 0;
  panel.actions.actionRequested = [&](int) {
    if (++performed == 1) throw InvalidOperationError("Нужна цель");
    return Delay(1, {}, rig.clock);
  };
  Show(PanelTab::Actions);
  rig.Tap("#action-0");
  rig.Tap("#action-perform");
  Shown("Нужна цель");
  // The refused tap counted as the first call and must not block later ones. Of these three only
  // one gets through, since its delay of 1 s never ends while the clock stands still; that makes
  // two.
  for (const int id : {99999, 0, 0}) panel.actions.UsePanelAction(id).Detach();
  EXPECT_EQ(performed, 2);
}

TEST_F(Actions, OneThatNeedsAnotherPlayerSaysSo) {
  Show(PanelTab::Actions);
  rig.Tap("Группа");
  rig.Tap("#action-7");
  rig.Tap("#action-perform");
  ASSERT_NE(panel.slot.notice, "");
  Shown(panel.slot.notice);
}

using AutoUseMark = PanelTest;

TEST_F(AutoUseMark, FallsBackWhenTheServerDoesNotConfirmIt) {
  const auto mark = [&] { return rig.player.Get("#shortcut-auto-use")->Find<Toggle>()->Value(); };
  rig.Mute("d07101");
  rig.player.Press("#shortcut-cell-0");
  Shown("#shortcut-auto-use");
  rig.player.Release();
  rig.Tap("#shortcut-auto-use");
  EXPECT_TRUE(mark());
  // The mark changes before an answer comes, and touching it must not cast what is in the cell.
  EXPECT_THAT(rig.Sent(),
              testing::AllOf(testing::Contains("d07101000001"), testing::Not(testing::Contains(StartsWith("39")))));
  rig.Advance(3.5);
  rig.Until([&] { return !mark(); });
}

using HeroWords = PanelTest;

TEST_F(HeroWords, AreOfferedToHeroesOnly) {
  Show(PanelTab::CharacterStats);
  EXPECT_FALSE(rig.Sees("#hero-words-save"));
  Player().hero = true;
  rig.Mute("d00500");
  Shown("#hero-words-save");
  rig.Type("#hero-words", " Свет ");
  // A reset during a reconnection keeps the typed words, which are then sent without the blanks
  // around them.
  rig.client.reconnecting = true;
  panel.Reset();
  rig.client.reconnecting = false;
  rig.Settle();
  Show(PanelTab::CharacterStats);
  rig.Tap("#hero-words-save");
  EXPECT_THAT(rig.Sent("d00500"), ElementsAre(Wire("d00500 'Свет'")));
  Shown("Слово героя отправлено.");

  rig.Type("#hero-words", "Мрак");
  panel.Reset();  // for another character
  rig.Settle();
  Show(PanelTab::CharacterStats);
  EXPECT_EQ(rig.player.Get<ui::TextField>("#hero-words")->Value(), "");
}

}  // namespace
}  // namespace orvessa
