/*
 * Checks automatic hunting against the sandbox server, from the settings packet d07701 and the
 * autofarm commands in packet 23 to profiles and the client's own casts while the server does not
 * hunt. Rule changes go into a queue that sends them step by step and waits for the server, so a
 * test queues or taps, calls Drain and only then looks at rules, windows or packets. Skipping
 * Drain on purpose is how several tests bring about overlapping writes.
 */
#include "data/tables/skill_tables.h"
#include "inventory/auto_hunt/auto_hunt_features.h"
#include "panel_rig.h"
#include "runtime/resources.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/npc_packets.h"
#include "session/senders/automation_senders.h"

namespace orvessa {
namespace {

// Opens the hunting windows for a test and keeps the queue of rules in hand. The member rules
// refers into features and therefore has to be declared after it.
struct Hunting : PanelTest {
  using PanelTest::PanelTest;

  // Builds the packet expected for an autofarm command. The class is read at the time of the call,
  // so a test that changes it gets commands for the new class.
  std::string Command(std::string_view rest) {
    return Wire(Concat("23 'autofarm cfg ", Player().classId, ' ', rest, "'"));
  }
  // Lets time pass until no rule request is pending, whether the server has answered or the client
  // has given up.
  void Drain() {
    AdvanceUntil([&] { return rules.AutoRulePending() == 0; });
  }
  // Opening a rule asks the server for it. Those requests are finished and dropped here, so that
  // Sent later returns only what the test itself caused.
  void OpenRule(int skillId) {
    features.rulesWindow.OpenAutoRules(skillId, AutoHuntRulesWindow::Conditions);
    Drain();
    rig.Sent();
  }
  void OpenSettings() {
    features.window.OpenAutomation();
    rig.Settle();
  }

  AutoHuntFeatures& features = *rig.features.autoHunt;
  AutoHuntRules& rules = features.rules;
};

TEST_F(Hunting, EnteringWaitsForTheServersSettings) {
  // Without an answer the client still sends its settings, only some time after the first 7
  // seconds.
  for (const bool answered : {true, false}) {
    rig.Sent();
    rig.client.stores.automation.Reset();
    features.Reset();
    rig.Settle();
    EXPECT_THAT(SentWithin(7, "d07701", 1), IsEmpty());
    if (answered) rig.Receive(packets::AutoPlaySettings({.active = true, .potionPercent = 35}));
    // The potion level 35 is 0x23 and comes back when the server has named it; otherwise it is 0.
    // The byte after 0000 is the hunting switch, sent as off although the answer said active.
    EXPECT_THAT(
        SentWithin(3, "d07701", 1),
        ElementsAre(Wire(Concat("d07701 0000 00 00 0100 00", answered ? "23" : "00", "000000 00000000 01 00"))));
  }
}

TEST_F(Hunting, ARequestWaitsForItsAnswer) {
  OpenSettings();
  rig.Mute("d07701");
  rig.Sent();
  // Three changes in a row give one packet, as the later ones find a request without an answer.
  // The two 01 bytes in it are hunting and pickup.
  rig.Tap("#auto-hunt-pickup-row");
  rig.Tap("#auto-hunt-toggle");
  features.hunt.SendAutomationSettings(true);
  EXPECT_THAT(rig.Sent("d07701"), ElementsAre(Wire("d07701 0000 01 01 0100 00 00000000 00000000 01 00")));
  // The request is not repeated. When the wait is over the notice appears, the button works again
  // and hunting counts as off, since nothing confirmed it.
  EXPECT_THAT(SentWithin(9, "d07701", 1), IsEmpty());
  Shown("Подтверждение не получено");
  EXPECT_TRUE(rig.Enabled("#auto-hunt-toggle"));
  EXPECT_FALSE(features.hunt.Active());
}

TEST_F(Hunting, TheOptionsOfAProfileWaitForTheRequestBefore) {
  rig.Mute("d07701");
  features.hunt.SendAutomationSettings(false);
  rig.Sent();
  features.hunt.ChangeOptions({.pickup = true, .targetMode = 2});
  EXPECT_THAT(SentWithin(1, "d07701"), IsEmpty());
  // This answer lets the held options go. The packet joins the new pickup 01 and target mode 0200
  // with the potion level 0x23 that has only just arrived.
  rig.Receive(packets::AutoPlaySettings({.potionPercent = 35}));
  EXPECT_THAT(SentWithin(1, "d07701"), ElementsAre(Wire("d07701 0000 00 01 0200 00 23000000 00000000 01 00")));
}

TEST_F(Hunting, TheSummaryCountsTheSkills) {
  OpenSettings();
  Shown("Ни один навык не включён в автофарм");
  rules.QueueAutoSwitch(skill::Strike, true);
  Drain();
  Shown("В автофарме навыков: 1, с условиями: 0");
}

TEST_F(Hunting, ARuleIsWrittenStepByStepAndKeepsItsUnits) {
  OpenRule(skill::Tailwind);
  for (const char* control : {"#auto-rules-hp-2", "#auto-rules-hp-unit", "#auto-rules-party-1", "#auto-rules-combat-2"})
    rig.Tap(control);
  // Far more than the player's health. With the unit set to points, the draft is limited to maxHp,
  // and the command carries it as a percentage, here 100.
  rig.Type("#auto-rules-hp-a", "999999");
  rig.Until([&] { return rig.Enabled("#auto-rules-save"); });
  rig.Advance(1);
  rig.Tap("#auto-rules-save");
  // Looks at only a tenth of a second, in which the first step goes out alone. The other two
  // follow during Drain, in order.
  EXPECT_THAT(SentWithin(0.1, "23", 0.05), ElementsAre(Command("p_target GENERAL 0 7010 0 PARTY")));
  Drain();
  EXPECT_THAT(rig.Sent("23"),
              ElementsAre(Command("p_value GENERAL 0 7010 0 hpmin 100"), Command("p_value GENERAL 0 7010 0 combat 2")));
  EXPECT_EQ(rules.notice, "Условия навыка сохранены на сервере");
  // After the save the draft still holds points: the full health as the lower bound and 80 percent
  // of it, rounded, as the other value.
  EXPECT_EQ(rules.editor.draft->hp, (AutoFarmCondition{AutoFarmCondition::Above, int(Player().maxHp),
                                                       int(std::lround(Player().maxHp * 0.8)), true}));
  EXPECT_FALSE(rules.editor.dirty);
}

TEST_F(Hunting, ASkillThatIsSwitchedOnGetsItsPreset) {
  OpenRule(skill::Heal);
  rig.Tap("#auto-rules-use-row");
  Drain();
  // Switching on writes the recommended condition, health of at most 70 percent, and enables the
  // rule. Other packets may go out too.
  EXPECT_THAT(rig.Sent(), testing::IsSupersetOf({Wire("d07101 0400 01"), Command("p_value GENERAL 0 7005 0 hpmax 70"),
                                                 Command("p_enabled GENERAL 0 7005 0 1")}));
  rig.Tap("#auto-rules-use-row");
  Drain();
  EXPECT_FALSE(rules.IsAutoSkill(skill::Heal));
}

TEST_F(Hunting, SilenceAndADroppedQueueLeaveNothingStuck) {
  rig.Mute("23");
  rules.SelectAutoRuleSkill(skill::Stun);
  Drain();
  // A server that never answers makes the rule unsupported instead of leaving the request pending
  // for good.
  EXPECT_TRUE(rules.Unsupported(skill::Stun));
  rig.Mute("");
  // Going by way of Heal makes Stun a new selection, so its rule is asked for again now that the
  // server answers.
  rules.SelectAutoRuleSkill(skill::Heal);
  OpenRule(skill::Stun);
  ASSERT_TRUE(rules.editor.draft);

  rules.QueueAutoFarmCommand("status_radius 600");
  rules.QueueAutoFarmCommand("status_radius 900");
  rules.SaveEdits();
  // The world is being prepared while commands and a save are queued. The queue must empty, and
  // Saving must return to 0, the value for no skill.
  rig.client.preparingWorld = true;
  rig.Until([&] { return rig.clock.Advance(0.2), rules.AutoRulePending() == 0; });
  rig.client.preparingWorld = false;
  EXPECT_EQ(rules.Saving(), 0);
}

TEST_F(Hunting, TheEditorShowsTheServersRuleAgainAfterAWriteThatWasIgnored) {
  const auto chosen = [&](std::string_view chip) { return rig.player.Get(chip)->HasClass("selected"); };
  OpenRule(skill::Strike);
  rig.Tap("#auto-rules-combat-2");
  rig.Until([&] { return rig.Enabled("#auto-rules-save"); });
  // Muted only after the rule has been loaded, so that just the write is lost and the editor has a
  // server rule to return to.
  rig.Mute("23");
  rig.Tap("#auto-rules-save");
  Drain();
  Shown("Сервер не подтвердил изменения");
  EXPECT_TRUE(chosen("#auto-rules-combat-0"));
  EXPECT_FALSE(chosen("#auto-rules-combat-2"));
}

TEST_F(Hunting, WhatIsEditedDuringAWriteIsNotCalledSaved) {
  const auto chosen = [&](std::string_view chip) { return rig.player.Get(chip)->HasClass("selected"); };
  OpenRule(skill::Heal);
  rig.Tap("#auto-rules-combat-1");
  rig.Tap("#auto-rules-use-row");  // which writes the recommended rule
  Drain();
  // The recommended rule was written, but the combat choice was made by hand and not saved. It has
  // to stay chosen and can still be saved.
  EXPECT_TRUE(chosen("#auto-rules-combat-1") && rig.Enabled("#auto-rules-save"));
  rig.Advance(1);
  rig.player.Tap("#auto-rules-save");
  // The next tap is meant to fall into a running write, which this makes sure of.
  ASSERT_EQ(rules.Saving(), skill::Heal);
  rig.player.Tap("#auto-rules-priority-0");
  Drain();
  EXPECT_TRUE(chosen("#auto-rules-priority-0") && rig.Enabled("#auto-rules-save"));
  // The save kept what was chosen when it began. The priority changed since then stays an unsaved
  // edit.
  EXPECT_EQ(rules.Rule(skill::Heal)->combat, AutoFarmServerRule::InCombat);
}

TEST_F(Hunting, TheRecommendedRuleDoesNotReplaceWhatIsSavedMeanwhile) {
  OpenRule(skill::Heal);
  // Both writes are queued before either is finished. The combat condition saved by hand has to
  // win over the recommended rule that was started first.
  rig.player.Tap("#auto-rules-use-row");
  rig.player.Tap("#auto-rules-combat-1");
  rules.SaveEdits();
  Drain();
  EXPECT_EQ(rules.Rule(skill::Heal)->combat, AutoFarmServerRule::InCombat);
}

TEST_F(Hunting, AnOpenWindowAsksForAllRulesOfANewClass) {
  OpenRule(skill::Strike);
  ++Player().classId;
  rig.Settle();
  Drain();
  // 7010 is Tailwind, while the window shows Strike, so the request covers more than the rule on
  // display.
  EXPECT_THAT(rig.Sent("23"), testing::Contains(Command("p_rule GENERAL 0 7010 0")));
}

TEST_F(Hunting, AProfileBringsBackWhatWasSaved) {
  OpenRule(skill::Strike);
  rules.QueueAutoRuleWrite(skill::Strike, {.interval = 15});
  rules.QueueAutoSwitch(skill::Strike, true);
  // The radius is a step, not a distance: step 9 reaches the server as status_radius 3000.
  features.hunt.SetRadius(9);
  Drain();
  EXPECT_THAT(features.profiles.SaveAutoProfile(" Волки ", /*overwrite=*/false),
              StartsWith("Профиль «Волки» сохранён: навыков"));
  // Spaces around a name are dropped and case does not count, so this is the same name and is
  // refused without overwrite.
  EXPECT_THAT(features.profiles.SaveAutoProfile("волки", /*overwrite=*/false), StartsWith("Профиль с таким названием"));
  rules.QueueReset(skill::Strike);
  rules.QueueAutoSwitch(skill::Strike, false);
  features.hunt.SetRadius(0);
  Drain();
  // The saved state has to be undone completely first, or the checks after applying the profile
  // would pass without it.
  ASSERT_TRUE(rules.Rule(skill::Strike) && rules.Rule(skill::Strike)->IsPlain());

  rig.Tap("Профили");
  // The first tap on delete only asks. Applying the profile afterwards drops the question, and the
  // profile is still there.
  rig.Tap("#auto-profile-delete-0");
  rig.Tap("#auto-profile-apply-0");
  Drain();
  EXPECT_THAT(rig.Sent("23"), testing::Contains(Command("status_radius 3000")));
  EXPECT_EQ(rules.Rule(skill::Strike)->interval, 15);
  EXPECT_TRUE(rules.ShortcutAuto(skill::Strike));
  // One profile is left after the first tap, which asks, and none after the second. The store is
  // opened anew from its folder, so the check sees what was written to disk.
  for (const std::size_t left : {1, 0}) {
    rig.Tap("#auto-profile-delete-0");
    EXPECT_THAT(AutoFarmStore(rig.folder.Path()).profiles, SizeIs(left));
    rig.Advance(1);  // time to read the question
  }
}

TEST_F(Hunting, OfTwoProfilesAppliedAtOnceTheSecondHolds) {
  OpenRule(skill::Strike);
  for (const bool on : {true, false}) {
    rules.QueueAutoSwitch(skill::Strike, on);
    Drain();
    features.profiles.SaveAutoProfile(on ? "С ударом" : "Без удара", /*overwrite=*/false);
  }
  // No Drain between the two, so the second is applied while the work of the first is still
  // queued. The skill must end up off, as in the second profile.
  features.profiles.ApplyAutoProfile("С ударом");
  features.profiles.ApplyAutoProfile("Без удара");
  Drain();
  EXPECT_FALSE(rules.IsAutoSkill(skill::Strike));
}

TEST_F(Hunting, AProfileTakesUnsavedOptionsOnlyFromTheOpenWindow) {
  OpenSettings();
  const bool saved = features.hunt.Server().Settings().pickup;
  rig.Tap("#auto-hunt-pickup-row");
  // While the window is open its unsaved pickup choice goes into the profile. Once it is closed
  // the profile takes the server's value. Both rounds use one name and so need overwrite.
  for (const bool open : {true, false}) {
    if (!open) rig.Tap("#auto-hunt-window-close");
    features.profiles.SaveAutoProfile("Волки", /*overwrite=*/true);
    EXPECT_EQ(rules.AutoStore().profiles.front().pickup, open ? !saved : saved) << open;
  }
}

TEST_F(Hunting, AnAppliedProfileReplacesUnsavedConditions) {
  OpenRule(skill::Strike);
  features.profiles.SaveAutoProfile("Волки", /*overwrite=*/false);
  const auto chosen = [&](int place) {
    return rig.player.Get(Concat("#auto-rules-combat-", place))->HasClass("selected");
  };
  const bool before = chosen(1);
  rig.Tap("#auto-rules-combat-1");
  ASSERT_TRUE(!before && chosen(1));
  rig.Tap("Профили");
  rig.Tap("#auto-profile-apply-0");
  Drain();
  rig.Tap("Условия навыков");
  // The chip set by hand is off again and there is nothing to save, so the profile has replaced
  // the draft and not just the stored rule.
  EXPECT_FALSE(chosen(1) || rig.Enabled("#auto-rules-save"));
}

TEST_F(Hunting, ItsWindowsMakeRoomForAQuestion) {
  OpenSettings();
  for (const char* shown : {"#auto-hunt-window", "#auto-rules-window"}) {
    rig.Command("invite-party");
    EXPECT_FALSE(rig.Sees(shown));
    rig.Tap("#party-invitation-reject");
    EXPECT_TRUE(rig.Sees(shown));
    // Opens the rules window for the second round of the loop.
    OpenRule(skill::Strike);
  }
}

// Puts 60 inhabitants into the world, so that there is something to hunt.
struct Pasture : Hunting {
  Pasture() : Hunting(/*inhabitants=*/60) {}
};

TEST_F(Pasture, TheServerHuntsAsItIsToldTo) {
  rig.Command("teleport pasture");
  AdvanceUntil([&] { return rig.client.InWorld(); }, 1);
  OpenSettings();
  rig.Tap("#auto-hunt-add-basic-attack");
  EXPECT_THAT(rig.Sent("3d"), ElementsAre(StartsWith(Wire("3d 03000000 07000000 01 02000000"))));
  rig.Tap("#auto-hunt-toggle");
  // Experience that changes shows that the server really fights, beyond the switch being on.
  // Leaving for the square then has to end the hunt.
  const auto before = Player().characterStats.experience;
  AdvanceUntil([&] { return Player().characterStats.experience != before; }, 0.5);
  EXPECT_TRUE(features.hunt.Active());
  rig.Command("teleport square");
  AdvanceUntil([&] { return !features.hunt.Active(); }, 0.5);
}

// ---- While the server does not hunt

struct Buffs : Hunting {
  // Settles instead of draining, so the tests start counting seconds soon after the skill is
  // switched on.
  void Mark(int skillId) {
    rules.QueueAutoSwitch(skillId, true);
    rig.Settle();
  }
};

TEST_F(Buffs, AreCastAgainWhenTheyHaveRunOut) {
  Mark(skill::Blessing);
  EXPECT_THAT(SentWithin(3.5, "39"), IsEmpty());
  // Exactly one cast in 15 seconds, since the effect it brings lasts. 631b0000 is 7011, and the
  // caster has become his own target.
  EXPECT_THAT(SentWithin(15, "39", 0.5), ElementsAre(StartsWith("39631b0000")));
  EXPECT_EQ(rig.client.stores.TargetId(), Player().objectId);
  // Replaces the effect with one of a single second, after which the buff is due again.
  rig.Command(Concat("effect ", skill::Blessing, " 1"));
  EXPECT_THAT(SentWithin(3, "39"), SizeIs(1));
}

TEST_F(Buffs, ThatFailAreTriedEverMoreRarelyAndNotWhileTheServerHunts) {
  rig.Mute("39");
  Mark(skill::Guard);
  Mark(skill::Vigil);
  // No cast is answered, so both count as failed. In 100 seconds that leaves three tries for 7004
  // (5c1b) and two for 7006 (5e1b), because the pauses grow.
  const std::vector<std::string> casts = SentWithin(100, "39", 1);
  const auto count = [&](std::string_view id) {
    // Skips the two hex digits of the opcode, so that the comparison begins at the skill id.
    return std::ranges::count_if(casts, [&](const std::string& hex) { return hex.substr(2).starts_with(id); });
  };
  EXPECT_EQ(count("5c1b"), 3);
  EXPECT_EQ(count("5e1b"), 2);
  rig.Receive(packets::AutoPlaySettings({.active = true}));
  EXPECT_THAT(SentWithin(100, "39", 50), IsEmpty());
  // Casting resumes within a second once the server stops hunting.
  rig.Receive(packets::AutoPlaySettings({}));
  EXPECT_THAT(SentWithin(1, "39"), SizeIs(1));
}

// Stands in for a scene in which everybody has a body and nobody fights.
struct QuietScene final : AutoUseCombat {
  bool Selecting() const override { return false; }
  bool CommandPending() const override { return false; }
  bool Casting() const override { return false; }
  bool Attacking() const override { return false; }
  bool Engaged(std::int32_t) const override { return false; }
  bool Presented(std::int32_t) const override { return true; }
  void AutoSelect(std::int32_t id) override { select(id); }
  bool Shopping() const override { return false; }

  // Has to be set before the first AutoSelect, as calling an empty std::function throws.
  std::function<void(std::int32_t)> select;
};

TEST_F(Buffs, TheNearestCorpseInReachIsSweptTwiceAtMost) {
  const FilePath resources = ResourceFolder();
  rig.folder.Write("table/Mobile/AutoUse/outside-use.json", R"({"schema":1,"skills":[7001],"kinds":[4]})");
  SetResourceFolder(rig.folder / "table");
  // This lookup must come before the real resource folder is put back, because the table that
  // makes 7001 a sweep lies only in the test's folder.
  ASSERT_EQ(AutoUseOutsideFarmCatalog::Kind(skill::Strike), AutoUseOutsideFarmCatalog::Sweep);
  SetResourceFolder(resources);

  const auto addWolf = [&](std::int32_t id, int east, int up, bool dead) {
    WorldEntity wolf(id);
    wolf.isNpc = wolf.attackable = true;
    wolf.templateId = 60001;
    wolf.position = {Player().position.x + east, Player().position.y, Player().position.z + up};
    rig.Receive(packets::NpcInfo(wolf));
    if (dead) rig.Receive(packets::Die({.objectId = id, .sweepable = true}));
  };
  // The reach is 600, inclusive: 901 at 601 is left out and 902 at 600 is in. 903 is about 510
  // away, the root of 100² + 500², and so comes first. 904 is nearest but alive.
  addWolf(901, 0, 601, true);
  addWolf(902, 600, 0, true);
  addWolf(903, 100, 500, true);
  addWolf(904, 50, 0, false);
  QuietScene scene;
  std::vector<std::int32_t> selected;
  scene.select = [&](std::int32_t id) { selected.push_back(id); };
  AutoUse autoUse(panel.slot, scene);
  const auto play = [&](int seconds) {
    for (; seconds > 0; --seconds) {
      rig.Advance(1);
      // Keeps the client's own instance from acting, so that only the one under test selects and
      // casts.
      features.autoUse.Reset();
      const std::size_t before = selected.size();
      autoUse.StepAutoUseOutsideFarm();
      // Answers a selection as the server would, with the chosen corpse as the target. Without it
      // the sweep would have no confirmed target.
      if (selected.size() > before) rig.Receive(packets::OwnTarget(selected.back(), 0, /*dead=*/true));
    }
  };
  rig.Mute("39");
  Mark(skill::Strike);
  // A living target is not taken away from the player, whatever corpses lie around.
  rig.Receive(packets::OwnTarget(904, 0, /*dead=*/false));
  play(7);
  EXPECT_THAT(selected, IsEmpty());
  // 904 dies without being sweepable, so it frees the way to the others but is not selected
  // itself.
  rig.Receive(packets::Die({.objectId = 904}));
  play(10);
  EXPECT_THAT(selected, ElementsAre(903, 902));
  // Casts get no answer, so a corpse is tried again, but only once more: two corpses with two
  // casts each. 591b is 7001.
  EXPECT_THAT(rig.Sent("39591b"), SizeIs(4));
}

}  // namespace
}  // namespace orvessa
