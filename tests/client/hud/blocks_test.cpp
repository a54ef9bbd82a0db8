/*
 * Drives the HUD of a running client with sandbox commands, server packets and taps, then checks
 * what is shown and what is sent. Until, See and Gone let the rig run until a state comes about,
 * while Sees looks at the present moment. Sent hands over the packets gathered so far and a later
 * call no longer returns them, so a bare call clears the log before the step that matters. Packets
 * are compared as hex, with numbers in little-endian order.
 */
#include "controls/control_features.h"
#include "engine/device/device.h"
#include "engine/device/power.h"
#include "hud/actions/basic_actions.h"
#include "hud/hero/pet_card.h"
#include "hud/status/idle_watch.h"
#include "hud/status/status_texts.h"
#include "hud_rig.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "sandbox/packets/combat_packets.h"
#include "settings/graphics/game_graphics_settings.h"
#include "state/party/party_store.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

constexpr int Blessing = 7011, Stun = 7007;

TEST(HudBlocks, FiguresEffectsAndMembersChangeInPlaceAndAStillHudAllocatesNothing) {
  HudRig rig;
  rig.Command("party 3");
  // The baseline is read once a party of three is up, so going from three to eight members, like
  // the pet, the effect and the damage, has to update the existing layer instead of building it
  // again.
  const int builds = rig.hud.layer.BuildCount();
  for (const char* command : {"party 8", "pet", "effect 7011 600", "hurt 520"}) rig.Command(command);
  rig.Until([&] { return rig.player.Text(".hero-resource").starts_with("3000 /"); });
  rig.Until([&] { return rig.player.Get("#hud-party-grid")->Count() == 8; });
  rig.See("#hud-pet");
  rig.See(".player-effect");
  EXPECT_EQ(rig.hud.layer.BuildCount(), builds);
  // Lets the changes above come to rest first, as the count below must cover only a HUD on which
  // nothing happens.
  rig.player.Wait(3);
  EXPECT_EQ(rig.AllocationsWhileStill(140), 0);
}

TEST(EffectsStrip, CountsTheLastMinuteAndCancelsOnlyBuffs) {
  HudRig rig;
  // The debuff comes first in the packet, yet the buff has to stand to its left, so the strip
  // orders by kind and not by arrival.
  rig.Receive(packets::PlayerEffects({{.skillId = Stun, .level = 1, .durationSeconds = 600},
                                      {.skillId = Blessing, .level = 2, .durationSeconds = 61}}));
  rig.See("#player-effect-7011");
  EXPECT_LT(rig.Where("#player-effect-7011").x, rig.Where(".player-effect-debuff").x);
  const auto countdown = rig.player.Get("#player-effect-7011")->Find<Label>("#player-effect-countdown");
  // At 61 seconds the label is still empty. Two seconds later 59 remain, which is inside the last
  // minute, and the number appears.
  EXPECT_EQ(countdown->Text(), "");
  rig.Advance(2);
  rig.Until([&] { return countdown->Text() == "59"; });

  rig.Tap("#player-effect-7007");
  // Two of the 600 seconds have passed, and 598 seconds are 9 minutes 58 seconds.
  EXPECT_TRUE(rig.Sees("Дебафф · ур. 1") && rig.Sees("Осталось: 9 мин 58 сек"));
  EXPECT_FALSE(rig.Sees("#player-effect-dispel"));
  rig.features.document.toolkit.HideTooltip();
  // A muted packet is still recorded by Sent but gets no answer, so the blessing stays up after
  // the request and can run out by itself below.
  rig.Mute("D0 48 00");
  rig.Tap("#player-effect-7011");
  rig.Tap("#player-effect-dispel");
  // The packet ends with the skill id and the level as four bytes each: 7011 is 0x1B63, hence
  // 631b0000, and level 2 is 02000000.
  EXPECT_THAT(rig.Sent("D0 48 00"), ElementsAre(testing::EndsWith("631b000002000000")));

  // 61 seconds less the 2 that have already passed.
  rig.Advance(59);
  rig.Gone("#player-effect-7011");
}

TEST(EffectsStrip, ACardClosesWhenTheEffectsChange) {
  HudRig rig;
  const PlayerEffect blessed{.skillId = Blessing, .level = 2, .durationSeconds = 600};
  rig.Receive(packets::PlayerEffects({blessed}));
  rig.Tap("#player-effect-7011");
  EXPECT_TRUE(rig.Sees("#player-effect-dispel"));
  // The blessing is still in the new list, unchanged, so it is the new list itself that closes the
  // card and not the loss of the effect it describes.
  rig.Receive(packets::PlayerEffects({{.skillId = 7004, .level = 1, .durationSeconds = 60}, blessed}));
  rig.Gone("#player-effect-dispel");
}

TEST(PartyList, ARowChoosesItsMemberAndItsBadgeShowsHisEffects) {
  HudRig rig;
  rig.Command("party 2");
  const int id = rig.client.stores.party.Members()->begin()->first;
  const std::string badge = Concat("#party-effects-", id);
  rig.Receive(packets::PartyEffects(0, id,
                                    {{.skillId = Stun, .level = 1, .durationSeconds = -1},
                                     {.skillId = Blessing, .level = 1, .durationSeconds = 90}}));
  rig.See(badge);
  // One buff and one debuff, counted apart, with the second number in a colour of its own.
  EXPECT_EQ(rig.player.Text(badge), "1 <color=#ff6b5a>1</color>");
  rig.Sent();
  rig.Tap(badge);
  EXPECT_TRUE(rig.Sees("#party-effect-7011"));
  // The badge lies within reach of the row's own tap, which sends 1F as seen below. A tap on the
  // badge must open the popup without choosing the member.
  EXPECT_THAT(rig.Sent("1F"), IsEmpty());

  rig.Rebuild();
  EXPECT_TRUE(rig.Sees("#party-effect-7011"));
  rig.player.Tap(rig.player.Get(Concat("#party-member-", id))->Find(".hp"));
  EXPECT_THAT(rig.Sent("1F"), SizeIs(1));

  // Leaving the party has to take the list, the open popup and the stored effects of the member
  // with it.
  rig.Command("party 0");
  rig.Gone("#hud-party-list");
  EXPECT_FALSE(rig.Sees("#party-effects-popup"));
  EXPECT_EQ(rig.client.stores.partyEffects.TryGet(id), nullptr);
}

TEST(PetCard, ItsButtonsCommandOpenACardOrAreDraggedToTheBar) {
  HudRig rig;
  rig.Command("pet");
  rig.See("#pet-action-17");
  rig.Tap("#pet-action-16");
  EXPECT_TRUE(rig.Sees("Сначала выбери цель для питомца"));
  rig.features.document.toolkit.HideTooltip();
  rig.Tap("#pet-action-17");
  // 17 is 0x11, sent as 11000000 after the opcode. There is exactly one such packet, so action 16,
  // tapped without a target, sent none.
  EXPECT_THAT(rig.Sent("56"), ElementsAre("56110000000000000000"));

  // Holds the button until it is armed. A release before that would count as a tap and send the
  // command.
  const auto hold = [&] {
    rig.player.Press("#pet-action-17");
    rig.See(".pet-action-armed");
  };
  hold();
  rig.player.Release();
  EXPECT_TRUE(rig.Sees("#action-card-use"));
  rig.features.document.toolkit.HideTooltip();
  hold();
  rig.player.Move("#shortcut-cell-11");
  rig.See(".shortcut-drop-target");
  rig.player.Release();
  rig.Until([&] { return rig.client.stores.inventorySkills.FindShortcut(11); });
  EXPECT_EQ(rig.client.stores.inventorySkills.FindShortcut(11)->id, 17);
  // Neither the card nor the drag to the bar may run the command, although both begin with a press
  // on the button.
  EXPECT_THAT(rig.Sent("56"), IsEmpty());

  // Two fingers hold actions 16 and 17 at the same time, are dragged to different points and let
  // go one after the other. No drag image may be left behind by either.
  for (const int finger : {0, 1}) rig.player.Press(Concat("#pet-action-", 16 + finger), finger);
  rig.Until([&] { return rig.player.Root()->FindAll(".pet-action-armed").size() == 2; });
  for (const int finger : {0, 1}) rig.player.Move(Vec2(500, 300 + 100 * finger), finger);
  for (const int finger : {0, 1}) rig.player.Release(finger);
  rig.Gone("#action-drag-ghost");

  rig.Command("ride");
  rig.Gone("#hud-pet");
}

TEST(BasicActions, ASeatedShopkeeperClosesHisStoreBeforeHeStands) {
  HudRig rig;
  // Pairs an operation type with the opcode that closes that kind of store. Types 1 and 8 share
  // one.
  for (const auto& [operation, quit] : {std::pair(1, "96"), {8, "96"}, {3, "9c"}, {5, "bc"}}) {
    // Drops what the round before has sent, or its stand-up packet could satisfy this round.
    rig.Sent();
    WorldEntity& own = *rig.client.stores.world.Player();
    own.sitting = true;
    own.operationType = operation;
    const Task standing = rig.hud.Actions().ExecuteBasicAction(0);
    rig.Until([&] { return standing.IsCompleted(); });
    // Action 0 is the 56 packet with nothing but zeros behind it. Other packets may be sent as
    // well.
    EXPECT_THAT(rig.Sent(), testing::IsSupersetOf({std::string(quit), std::string("56000000000000000000")}));
  }
}

TEST(BasicActions, WhatCannotBeDoneGivesAHintAndSendsNothing) {
  HudRig rig;
  rig.Sent();
  for (const auto& [id, hint] : {std::pair(2, "Выбери доступную цель для атаки"),
                                 {4, "Рядом нет доступных целей"},
                                 {5, "Рядом нет предметов для подбора"},
                                 {7, "Выбери игрока, которого нужно пригласить в группу"}}) {
    rig.hud.Actions().ExecuteBasicAction(id).Wait();
    EXPECT_EQ(rig.features.panel->slot.notice, hint);
    rig.See(hint);
  }
  // Sent is not called inside the loop, so this one check covers all four actions.
  EXPECT_THAT(rig.Sent(), IsEmpty());
  for (const int id : {-1, 6, 18, 20, 27, 40, 49, 55, 63, 70, 77, 86, 91, 96, 1002, 1018, 1041})
    EXPECT_FALSE(rig.hud.Actions().IsActionSupported(id)) << id;
}

TEST(CoupleInvitation, IsAnsweredOnceOrLapses) {
  HudRig rig;
  // After the three bytes of the opcode come the action 0x11 and the id 7, four bytes each. The
  // answer returns both with a 1 for acceptance between them.
  rig.Receive("FE BD 00 11 00 00 00 07 00 00 00");
  EXPECT_TRUE(rig.Sees("Игрок предлагает: Дай пять"));
  rig.Tap("#couple-accept");
  EXPECT_THAT(rig.Sent("D0 78 00"), ElementsAre("d07800110000000100000007000000"));
  rig.Gone("#couple-invitation");

  rig.Receive("FE BD 00 10 00 00 00 07 00 00 00");
  // An invitation that is left alone disappears within 30 seconds and sends no refusal.
  rig.Advance(30);
  EXPECT_FALSE(rig.Sees("#couple-invitation"));
  EXPECT_THAT(rig.Sent("D0 78 00"), IsEmpty());
  // Action 0x13 is rejected as bad data, where 0x10 and 0x11 are taken. The qualified call goes to
  // ClientRig's own Receive, past any that a rig derived from it declares.
  EXPECT_THROW(rig.ClientRig::Receive("FE BD 00 13 00 00 00 07 00 00 00"), DataError);
}

TEST(ActionPanel, ASkinsButtonsRunTheirCommands) {
  HudRig rig;
  rig.UseLayout(R"("action_panel":{"direction":"row","per_line":2,
      "slots":[{"command":"action:12"},{"command":"shortcut:119"},{"command":"window:Chat"}]})");
  // With two slots to a line the third wraps, and the new line has the smaller y.
  EXPECT_LT(rig.Where("#hud-action-slot-2").y, rig.Where("#hud-action-slot-0").y);
  EXPECT_TRUE(rig.player.Get("#hud-action-slot-1")->HasClass("empty"));
  rig.Tap("#hud-action-slot-0");
  // 12 is 0x0c, the first byte after the opcode.
  EXPECT_THAT(rig.Sent("56"), ElementsAre(StartsWith("560c000000")));
  rig.Tap("#hud-action-slot-2");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);
}

// A battery at 7 percent that is draining while the system's own saver is off. The thermal figures
// are empty, as on a device that reports none.
struct LowBattery : Power {
  BatteryFigures Battery() override { return {.level = 0.07f, .status = BatteryStatus::Discharging}; }
  bool IsSaving() override { return false; }
  std::optional<int> ThermalStatus() override { return {}; }
  std::optional<float> ThermalHeadroom(int) override { return {}; }
};

TEST(StatusStrip, AnOfferOfTheSaverThatRunsOutIsRefusedForThreeHours) {
  HudRig rig({.prepare = [](Device& device) { device.power = std::make_shared<LowBattery>(); }});
  rig.See("Заряд батареи 7%");
  EXPECT_TRUE(rig.player.Get("#hud-status-battery")->HasClass("status-poor"));
  // The offer survives a rebuild after 15 seconds and goes within about 5 more. The second rebuild
  // must not bring it back.
  rig.Advance(15);
  rig.Rebuild();
  EXPECT_TRUE(rig.Sees("#hud-saver-offer"));
  rig.Advance(5);
  rig.Gone("#hud-saver-offer");
  rig.Rebuild();
  EXPECT_FALSE(rig.Sees("#hud-saver-offer"));

  rig.Tap("#hud-status-battery");
  EXPECT_TRUE(rig.Sees("Замеряем расход…") && !rig.Sees("#hud-status-ping"));
  // The menu is opened and closed once because the check with Pick below is about a menu that has
  // already been open.
  rig.Tap("#hud-global-menu");
  rig.See("#hud-exit");
  rig.Tap("#hud-global-menu");
  // 10800 seconds are three hours. Only the clock is moved, so the refusal has to be measured by
  // the time of day.
  rig.clock.SetUtc(FromUnix(ToUnix(rig.clock.Utc()) + 10800));
  rig.See(".open.hud-saver-offer");
  EXPECT_TRUE(
      rig.player.Get("#hud-saver-offer")->Contains(rig.player.GetPanel()->Pick(rig.Where("#hud-global-menu").Center())))
      << "the menu, which has been open, lies above it";
  rig.Tap(".hud-saver-offer-accept");
  EXPECT_TRUE(GameGraphicsSettings::BatterySaver());
}

TEST(StatusStrip, AFrameRateNeverShownBeforeCostsNoAllocation) {
  HudRig rig;
  // Makes sure that the HUD allocates nothing to begin with, or the counts below would say nothing
  // about the rate label.
  ASSERT_EQ(rig.AllocationsWhileStill(), 0);
  for (const int rate : {47, 93, 58}) {  // all of the same colour
    int allocations = 0;
    // Draws frames of 1/rate seconds until the label is within one of the rate. The limit of 5 *
    // rate frames is five seconds of play, 235 frames at 47.
    for (int frame = 0; std::abs(std::stoi(rig.player.Text("#hud-fps")) - rate) > 1; ++frame) {
      ASSERT_LT(frame, 5 * rate);
      rig.player.Frame(1.0 / rate);
      allocations += rig.player.Counts().allocations;
    }
    EXPECT_EQ(allocations, 0) << rate;
  }
}

TEST(StatusStrip, ItsThresholds) {
  using enum Quality;
  // Each delay from 81 up is the first of its step: 80 ms still gives five bars and 81 gives four.
  // A negative delay means that none is known.
  for (const auto& [milliseconds, signal] : {std::pair(-1, Signal{0, Unknown}),
                                             {80, {5, Good}},
                                             {81, {4, Good}},
                                             {151, {3, Fair}},
                                             {251, {2, Poor}},
                                             {401, {1, Poor}}})
    EXPECT_EQ(SignalOf(milliseconds, false), signal) << milliseconds;
  EXPECT_EQ(std::tuple(FpsQuality(26, 30), FpsQuality(18, 30), FpsQuality(17, 30)), std::tuple(Good, Fair, Poor));
  // Takes hours: 0.01 is 36 seconds and shows as one minute, never as zero, and whole hours leave
  // the minutes out.
  EXPECT_EQ(std::tuple(ShortDuration(0.01), ShortDuration(2.5), ShortDuration(30)),
            std::tuple("1 м", "2 ч 30 м", "30 ч"));
}

TEST(IdleWatch, FewerFramesAreDrawnUntilThePlayerIsBackOrIsHit) {
  HudRig rig;
  rig.hud.Idleness().exempt = nullptr;
  GameGraphicsSettings::SetIdleSaver(true);
  const int usual = rig.engine.targetFrameRate;
  // 21 seconds without input are enough to bring the frame rate down to 20.
  rig.Advance(21);
  EXPECT_EQ(rig.engine.targetFrameRate, 20);
  rig.Command("hurt 500");
  EXPECT_EQ(rig.engine.targetFrameRate, usual);
  // After a hit a shorter wait of 11 seconds is enough to slow down again, while at the start 21
  // are allowed.
  rig.Advance(11);
  EXPECT_EQ(rig.engine.targetFrameRate, 20);
  rig.Tap("#hud-global-menu");
  EXPECT_EQ(rig.engine.targetFrameRate, usual);
}

TEST(DeathBanner, StandsForSixSecondsAfterEachDeath) {
  HudRig rig;
  // The second round shows that the banner's time starts afresh. The player has to rise in between
  // to be able to die again.
  for (int death = 0; death < 2; ++death) {
    rig.Command("die");
    rig.Advance(3);
    EXPECT_TRUE(rig.Sees("ПОТРАЧЕНО"));
    rig.Advance(3);
    EXPECT_FALSE(rig.Sees("#death-banner"));
    rig.Command("rise");
  }
}

}  // namespace
}  // namespace orvessa
