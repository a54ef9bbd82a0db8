/*
 * Plays the fighting HUD in a sandbox world: choosing and attacking targets, the combat ring,
 * shortcuts, loot, nameplates, observation, and what remains without a stylesheet. FightRig adds
 * short ways to the HUD and the combat controls. A test changes the world by a command, by writing
 * into the stores or by replacing a hook, then calls Look so that the HUD catches up, and reads
 * the screen or the packets. Reading Sent also empties it, which is why it is called without using
 * the result before the step that is measured.
 */
#include "controls/control_features.h"
#include "hud/others_hud.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "settings/controls/control_settings.h"
#include "state/messages/chat.h"
#include "support/client/careful_player.h"
#include "support/client/damaged_resources.h"
#include "support/client/window_rig.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct FightRig : WindowRig {
  // AutoTargetNext is static and so not part of a single rig. It is switched off at each
  // construction, because the tests take TargetId() as the result of their own taps.
  explicit FightRig(int inhabitants = 0) : WindowRig({}, inhabitants) { CombatInteraction::AutoTargetNext.Set(false); }

  // Waits until the timers of the HUD's blocks have fired.
  void Look() {
    player.Wait(0.6);
    Settle();
  }
  // Needs a rig with inhabitants, since it waits for the first row of the nearby targets to appear
  // after the teleport. The single tap only chooses; Look must follow before TargetId() is read.
  void ChooseInThePasture() {
    Command("teleport pasture");
    Until([&] { return Sees("#hud-nearby-target-0"); });
    Tap("#hud-nearby-target-0");
    Look();
  }
  int OwnId() const { return client.stores.world.PlayerId(); }

  // Both references are bound after the WindowRig base has been built, so the features they point
  // into exist already.
  OthersHud& hud = *features.othersHud;
  CombatInteraction& combat = features.controls->combat;
};

TEST(NearbyTargets, OneTapChoosesAndASecondAttacksOnceTheChoiceIsConfirmed) {
  FightRig rig(SandboxOptions::AllInhabitants);
  rig.ChooseInThePasture();
  const int chosen = rig.combat.TargetId();
  ASSERT_NE(chosen, 0);
  EXPECT_FALSE(rig.combat.Engaged(chosen));

  // Starts over without a target, so that the two taps below have to do both the choosing and the
  // attacking.
  rig.Tap("#hud-cancel-action");
  rig.Advance(1);
  // Nothing settles between these two taps, so the second may come before the choice is confirmed.
  // It must not be lost: Until waits for the attack that it asked for.
  rig.player.Tap("#hud-nearby-target-0");
  rig.player.Tap("#hud-nearby-target-0");
  rig.Until([&] { return rig.combat.Engaged(rig.combat.TargetId()); });
}

// The cross that closes a dialogue lies where a nearby target is attacked. A second press is still meant for the cross,
// but the next one for the target.
TEST(NearbyTargets, AreNotAttackedWithACrossThatIsPressedTwiceButWithTheNextPress) {
  FightRig rig(SandboxOptions::AllInhabitants);
  rig.ChooseInThePasture();
  rig.Command("talk Ивона");
  // The position is taken while the cross is still there. The first tap closes the dialogue, and
  // the later ones need the same place on the screen.
  const Vec2 finger = rig.player.Get("#hud-dialogue-close")->PanelRect().Center();
  LookAtScreen(rig.player);
  // The presses start at 0, 0.45 and 0.9 s. The first closes the dialogue, the second is
  // swallowed, and only the third attacks.
  for (const bool attacks : {false, false, true}) {
    rig.player.Tap(finger);
    // Settles without letting time pass, because the test depends on the distance between the
    // presses. The clock and the player are then moved by the same 0.45 s.
    rig.SettleInNoTime();
    rig.clock.Advance(0.45);
    rig.player.Wait(0.45);
    EXPECT_FALSE(rig.windows.IsOpen());
    EXPECT_EQ(rig.combat.Engaged(rig.combat.TargetId()), attacks);
  }
}

TEST(NearbyTargets, ADragThatBeginsOnThemTurnsTheCameraAndChoosesNobody) {
  FightRig rig(SandboxOptions::AllInhabitants);
  rig.Command("teleport pasture");
  rig.Until([&] { return rig.Sees("#hud-nearby-target-0"); });
  rig.Look();
  const GameCamera& camera = rig.hud.combat.Context().camera;
  // A copy of the angle, while the camera above is a reference and shows the value after the drag.
  const float yaw = camera.Yaw();
  const Rect slot = rig.player.Get("#hud-nearby-target-0")->PanelRect();
  // The stroke is 100 long and has the centre of the slot in its middle.
  rig.player.Drag(slot.Center() + Vec2(50, 0), slot.Center() - Vec2(50, 0));
  rig.Look();
  EXPECT_NE(camera.Yaw(), yaw);
  EXPECT_EQ(rig.combat.TargetId(), 0);

  // The slot must still take a plain tap after the drag.
  rig.Tap("#hud-nearby-target-0");
  EXPECT_NE(rig.combat.TargetId(), 0);
}

TEST(NearbyTargets, APressChoosesWhoWasThereWhenItBegan) {
  FightRig rig(SandboxOptions::AllInhabitants);
  rig.Command("teleport pasture");
  rig.Until([&] { return rig.Sees("#hud-nearby-target-1"); });
  const auto choose = [&rig](const char* row) {
    rig.Tap(row);
    rig.Look();
    return rig.combat.TargetId();
  };
  // Learns who stands in which row by choosing both once. The last choice is the nearest one.
  const int next = choose("#hud-nearby-target-1"), nearest = choose("#hud-nearby-target-0");
  ASSERT_TRUE(next != 0 && nearest != 0 && next != nearest);
  // Without this the nearest would still be the target from the line above, and the last
  // expectation would hold even if the press did nothing.
  rig.Tap("#hud-cancel-action");
  rig.Advance(1);
  rig.player.Press("#hud-nearby-target-0");
  const WorldState& world = rig.client.stores.world;
  // Puts the other one on the player's own position while the finger is down, so that the rows
  // change places under it. The release must still choose whoever was in the row at the press.
  world.Find(next)->position = world.Player()->position;
  rig.player.Wait(0.3);  // the other one is the nearest now
  rig.player.Release();
  rig.Look();
  EXPECT_EQ(rig.combat.TargetId(), nearest);
}

TEST(SwimButtons, StepAtOnceAndAgainForAsLongAsTheyAreHeld) {
  FightRig rig;
  rig.Look();
  EXPECT_FALSE(rig.Sees("#hud-swim-up"));
  // Written straight into the store, as the button is shown only to a player in the water.
  rig.client.stores.world.Player()->movementMedium = WorldEntity::WaterMedium;
  rig.Mute("0f");
  rig.Look();
  rig.Sent();
  rig.player.Press("#hud-swim-up");
  rig.player.Wait(1);
  rig.player.Release();
  rig.Look();
  // One step comes at the press and two more within the second for which the button is held.
  EXPECT_THAT(rig.Sent("0f"), SizeIs(3));
}

// The ring is changed through its layout, and Look lets the buttons follow. Slot 1 sends the use
// of its item once; the empty slot 2 opens the panel instead, with that slot already selected
// there.
TEST(CombatRing, UsesWhatASlotHoldsAndOffersToFillAnEmptyOne) {
  FightRig rig;
  rig.Command("give 1539 5");
  rig.Command("hurt 50");
  CombatRingLayout& ring = *rig.features.panel->ring.Ring();
  ring.Set(1, {CombatRingKind::Item, 1539});
  ring.Set(2, {});
  rig.Look();
  rig.Tap("#hud-ring-slot-1");
  EXPECT_THAT(rig.Sent("19"), SizeIs(1));

  rig.Tap("#hud-ring-slot-2");
  EXPECT_TRUE(rig.features.panel->IsOpen());
  EXPECT_EQ(rig.features.panel->ring.ringSelected, 2);
}

TEST(FirstShortcuts, EndWithABlowThatNeedsNoMana) {
  FightRig rig(SandboxOptions::AllInhabitants);
  rig.ChooseInThePasture();
  const WorldState& world = rig.client.stores.world;
  const int foe = rig.combat.TargetId();
  // The blow is recognised below by hp under maxHp, so the foe must be unhurt at the start.
  ASSERT_EQ(world.Find(foe)->hp, world.Find(foe)->maxHp);
  int last = 0;
  // The shortcuts are searched for the highest index, whatever order they are kept in.
  for (const auto& [index, cell] : *rig.client.stores.inventorySkills.Shortcuts()) last = std::max(last, index);
  rig.Sent();
  rig.Tap(Concat("#shortcut-cell-", last));
  // The comma operator moves the clock by 0.2 s at each poll and then yields the comparison. Only
  // once the foe has lost health does the absence of a cast say anything.
  rig.Until([&] { return rig.clock.Advance(0.2), world.Find(foe)->hp < world.Find(foe)->maxHp; });
  EXPECT_THAT(rig.Sent("39"), IsEmpty()) << "a skill was cast";
}

TEST(CombatRing, TheActionButtonUsesItsOwnSlotAndProfilesChangeIt) {
  FightRig rig;
  rig.Command("give 1539 5");
  CombatRingLayout& ring = *rig.features.panel->ring.Ring();
  ring.Set(0, {CombatRingKind::Item, 1539});
  // The new profile is in use at once and its slots are empty, so the first tap on the action
  // button sends nothing. Going back to profile 0 brings the item in slot 0 back.
  ring.AddProfile("Пустой", false);
  rig.Look();
  rig.Tap("#hud-primary-action");
  EXPECT_THAT(rig.Sent("19"), IsEmpty());

  rig.Tap("#hud-ring-profile-0");
  rig.Until([&] { return rig.Sees("#hud-ring-primary"); });
  rig.Tap("#hud-primary-action");
  EXPECT_THAT(rig.Sent("19"), SizeIs(1));
}

TEST(CombatRing, IsMirroredForTheLeftHandAndStaysOnTheScreen) {
  FightRig rig;
  // Measures from the action button to the slot, so that the place of the whole ring on the screen
  // cancels out and only the direction and the distance remain.
  const auto fromButton = [&] {
    rig.Look();
    return rig.player.Get("#hud-ring-slot-2")->PanelRect().Center() -
           rig.player.Get("#hud-primary-action")->PanelRect().Center();
  };
  const Vec2 right = fromButton();
  EXPECT_NEAR(glm::length(right), 48 + 22 + 28, 1.5);
  ControlSettings::leftHanded.Set(true);
  // Only x changes its sign. The height stays the same.
  EXPECT_LT(glm::distance(fromButton(), Vec2(-right.x, right.y)), 1.5);

  // The left hand is still set, so the offset to the right leads off the left side. The slot is
  // held 4 inside the left and the lower edge of the layer.
  rig.features.panel->ring.Ring()->SetOffset(2, {600, 600});
  rig.Look();
  const Rect slot = rig.player.Get("#hud-ring-slot-2")->PanelRect(), layer = rig.features.document.hud->PanelRect();
  EXPECT_NEAR(slot.x, layer.x + 4, 1);
  EXPECT_NEAR(slot.MaxY(), layer.MaxY() - 4, 1);
}

TEST(CombatRing, AButtonThatIsPutOnTheMenuLeavesItWithinReach) {
  FightRig rig;
  const auto place = [&](std::string_view name) { return rig.player.Get(name)->PanelRect().Center(); };
  // The offset is the way from the slot's centre to that of the menu, which puts one on the other.
  rig.features.panel->ring.Ring()->SetOffset(2, place("#hud-global-menu") - place("#hud-ring-slot-2"));
  rig.Look();
  // If the two did not overlap, the tap below would reach the menu anyway and prove nothing.
  ASSERT_LT(glm::distance(place("#hud-global-menu"), place("#hud-ring-slot-2")), 5);
  rig.player.Tap(place("#hud-global-menu"));
  rig.Until([&] { return rig.Sees("#hud-exit"); });
}

TEST(TargetCard, OffersOnlyWhatCanBeDoneWithThatPlayer) {
  FightRig rig(SandboxOptions::AllInhabitants);
  std::string blocked;
  TargetSocialHooks& social = rig.hud.combat.Context().social;
  // Local functions take the place of the social hooks. The list of the blocked is a single name
  // here: blocking sets it, and unblocking clears it.
  social.challengeDuel = [](std::string, bool) { return Task<>::Done(); };
  social.isBlocked = [&](std::string_view name) { return name == blocked; };
  social.setBlocked = [&](std::string name, bool on) {
    blocked = on ? name : "";
    return Task<>::Done();
  };
  rig.Command("target Эйра");
  rig.Tap("#hud-target-menu");
  rig.Look();
  EXPECT_TRUE(rig.Sees("#hud-target-duel") && !rig.Sees("#hud-target-party-duel"));
  rig.Tap("#hud-target-duel");

  rig.Mute("77");
  // The request is not answered, and a second tap in the meantime must not send another.
  rig.Tap("#hud-target-friend");
  rig.Tap("#hud-target-friend");
  EXPECT_THAT(rig.Sent("77"), ElementsAre("772d043904400430040000"));
  rig.Tap("#hud-target-block");
  rig.Look();
  EXPECT_TRUE(rig.Sees("Из чёрного списка"));

  rig.Command("target Страж");
  EXPECT_FALSE(rig.Sees("#hud-target-social"));
}

TEST(Gestures, OneThatIsNotPlayedBackIsAskedForExactlyOnceMore) {
  FightRig rig;
  rig.Mute("56");
  rig.hud.combat.gestures.Sent(12);
  // Six steps of a second give a repeated request several chances to go out. Exactly one may, for
  // gesture 12.
  for (int second = 0; second < 6; ++second) rig.Advance(1);
  EXPECT_THAT(rig.Sent("56"), ElementsAre("560c0000000000000000"));
}

TEST(NearbyLoot, ListsThreeThingsAndEachTapBringsOneIntoTheBag) {
  FightRig rig;
  for (int i = 0; i < 4; ++i) rig.Command("drop 57 1250");
  rig.Look();
  EXPECT_THAT(rig.player.Root()->FindAll(".loot-entry"), SizeIs(3));
  const auto& drops = rig.client.stores.world.lifecycle.Drops();
  // Moves the clock and the player by the same time after the packets have settled.
  const auto pass = [&](double seconds) {
    rig.SettleInNoTime();
    rig.clock.Advance(seconds);
    rig.player.Wait(seconds);
  };
  const Vec2 finger = rig.player.Get(".loot-entry")->PanelRect().Center();
  // Four things lie on the ground and the finger stays where it is. The three taps leave 3, 2 and
  // then 1, so the list must move up under the finger.
  for (std::size_t left = 3; left > 0; --left) {
    rig.player.Tap(finger);
    rig.Until([&] {
      pass(0.05);
      return drops.size() == left;
    });
    pass(0.3);  // until the list is up to date
  }
  rig.Command("teleport pasture");
  // One thing is still lying there, but the player is now elsewhere and the list has to go.
  rig.Look();
  EXPECT_FALSE(rig.Sees("#hud-loot"));
}

TEST(Nameplates, ArePlainTrianglesUntilThereIsMoreToShowAndHideBehindDoors) {
  FightRig rig;
  rig.Until([&] { return rig.hud.nameplates.ShownFace(rig.OwnId()); });
  const auto mesh = rig.player.Get<NameplateMeshRenderer>("#nameplate-mesh");
  EXPECT_EQ(mesh->FaceOf(rig.OwnId())->name, rig.client.stores.world.Player()->name);
  EXPECT_GT(mesh->Quads(), 0);
  // The name is drawn by the mesh alone, without an element of its own in the interface.
  EXPECT_FALSE(rig.Sees(".nameplate"));

  bool speaks = true;
  // Somebody who speaks needs more than the mesh can draw, so his plate moves into the interface
  // and the mesh has none. In silence it moves back. The rig has no inhabitants, so the only plate
  // is the player's own.
  rig.hud.nameplates.hooks.voiceAudible = [&](int) { return speaks; };
  rig.Look();
  EXPECT_TRUE(rig.Sees(".voice-speaker") && rig.Sees(".nameplate-name"));
  EXPECT_EQ(mesh->Plates(), 0);
  speaks = false;
  rig.Look();
  EXPECT_FALSE(rig.Sees(".nameplate-name"));
  EXPECT_EQ(mesh->Plates(), 1);

  // The hook calls every line of sight blocked, and even the player's own plate must go.
  rig.hud.nameplates.hooks.closedDoorBlocks = [](Vec3, Vec3, int) { return true; };
  rig.Advance(0.5);
  EXPECT_FALSE(rig.hud.nameplates.ShownFace(rig.OwnId()));
}

// The number of nameplates is limited, however large the crowd is.
TEST(Nameplates, AreForTheNearestOfACrowd) {
  FightRig rig;
  rig.Command("crowd 160");
  // The limit takes effect only with more visible actors than MaximumCandidates.
  rig.Until([&] { return rig.features.actors.visible.size() > Nameplates::MaximumCandidates; });
  const auto has48 = [&] { return rig.hud.nameplates.NameplateMeshStats().find("views=48") != std::string::npos; };
  rig.Until(has48);
  rig.Settle();
  // Asked again after settling, so that 48 is a lasting number and not one passed on the way.
  EXPECT_TRUE(has48());
}

TEST(Observation, FreesTheCameraHidesTheBodyAndSaysHowToLeave) {
  FightRig rig;
  ObservationStatus status{.kind = ObservationStatus::Kind::Olympiad, .arena = 0};
  status.fighters = {{{7, 0, 150, 100, 0, 0, "Торвин"}, {rig.OwnId(), 0, 1, 1, 1, 1, "Я сам"}}};
  // Returns the local status by reference, so each change to it below reaches the HUD at the next
  // Look.
  rig.hud.observation.status = [&]() -> const ObservationStatus& { return status; };
  rig.hud.observation.bar.leaveObservation = [&] { status.exit = ObservationStatus::Exit::Pending; };
  const Renderer& body = *rig.features.actors.Avatar(rig.OwnId())->FindBelow<Renderer>(Include::Everything);
  rig.Look();
  // Arena 0 is shown as 1, and the player's own entry is left out of the fighters.
  EXPECT_TRUE(rig.Sees("Наблюдение · арена 1") && rig.Sees("Торвин") && !rig.Sees("Я сам"));
  EXPECT_TRUE(rig.features.controls->movement.state.spectating && body.HiddenFor() != 0);
  EXPECT_FALSE(rig.hud.nameplates.ShownFace(rig.OwnId()));

  // The camera's anchor follows this offset from the body: with 2 it stands at own.x + 2, while
  // the body stays.
  rig.features.controls->movement.state.spectatorOffset = {2, 0, 0};
  rig.Look();
  const Vec3 own = rig.features.actors.Avatar(rig.OwnId())->Position();
  EXPECT_NEAR(rig.features.actors.cameraAnchor->Position().x, own.x + 2, 0.01);

  rig.Tap("#observation-leave");
  EXPECT_TRUE(rig.Sees("Возвращаемся…") && !rig.Enabled("#observation-leave") && !rig.Sees("#observation-dismiss"));
  // While the request to leave is pending, the button is locked and there is no way to dismiss the
  // bar. Only a failure offers that.
  status.exit = ObservationStatus::Exit::Failed;
  rig.Look();
  EXPECT_TRUE(rig.Sees("#observation-dismiss"));

  // The new value is built completely before it replaces the old one, so the fighters can be taken
  // over from status itself. The fields that are not named return to their defaults, the failed
  // exit among them.
  status = {.inMatch = true, .fighters = status.fighters, .revision = 1};
  rig.Look();
  EXPECT_TRUE(rig.Sees("Бой Олимпиады") && !rig.Sees("#observation-leave"));
  EXPECT_FALSE(rig.features.controls->movement.state.spectating || body.HiddenFor() != 0);
}

TEST(Fallbacks, WithoutTheirSheetOneStillActsAndRises) {
  // Declared before the rig, so that the sheet is already damaged when the rig is built and stays
  // so until the rig is gone.
  const DamagedResources damaged{"MobileInterface/Combat.css"};
  FightRig rig;
  rig.expectsErrors = true;
  rig.Look();
  // The button is reached by its place and not by its selector: 18 in from the right and upper
  // edge of the combat area.
  const Rect cluster = rig.features.ui.interfaceAreas.all[InterfaceAreas::Combat];
  rig.player.Tap({cluster.MaxX() - 18, cluster.y + 18});
  rig.Settle();
  EXPECT_FALSE(rig.client.stores.world.Player()->running);

  rig.Command("die");
  rig.Look();
  rig.Sent();
  // A fixed point on the screen, since this checks that a finger still finds the way to rise.
  rig.player.Tap({640, 275});
  EXPECT_THAT(rig.Sent("7d"), ElementsAre("7d000000000000000000000000"));
}

}  // namespace
}  // namespace orvessa
