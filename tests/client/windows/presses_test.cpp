// A player who taps too fast, or whose finger rests while the screen changes under it.
#include "ui/presses/presses.h"
#include "community/friends/friends_window.h"
#include "controls/control_features.h"
#include "hud/actions/basic_actions.h"
#include "hud/editor/hud_edit.h"
#include "hud/hud_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "sample_game/items.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/commerce_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "state/party/party_store.h"
#include "support/client/careful_player.h"
#include "support/client/window_rig.h"
#include "support/engine/scripted_services.h"
#include "trade/recipes/recipes_window.h"
#include "trade/shop/commerce_panel.h"
#include "windows/map/map_window.h"

namespace orvessa {
namespace {

namespace item = sample::item;
using testing::IsEmpty;
using testing::SizeIs;

// Two kinds of taps are set against each other here. TapAtOnce and the helpers built on it act
// without a pause, while rig.Tap stands for a player who has read the screen, so many tests expect
// it to work right after hasty taps were ignored. The helpers move the rig's clock and the
// player's frames by the same amount, so that both agree on the time between two presses.
struct Presses : testing::Test {
  // Finds the first object of an item in the bag. It throws when there is none, so a test has to
  // give the item before it asks for its object.
  std::int32_t ObjectOf(std::int32_t itemId) const {
    for (const auto& [id, item] : *rig.client.stores.inventorySkills.Items()) {
      if (item->itemId == itemId) return id;
    }
    throw KeyNotFoundError("No such item");
  }
  // Taps a button at once, wherever it has appeared.
  void TapAtOnce(std::string_view button) {
    const Ref<Element> there = FindOnScreen(rig.player.GetPanel(), button);
    // ASSERT leaves only this helper. The test that called it is marked as failed but runs on.
    ASSERT_TRUE(there) << button;
    rig.player.Tap(there);
  }
  // Taps twice within 120 ms. All answers of the server to the first tap arrive between them.
  void TapTwice(std::string_view first, std::string_view second) {
    // The first tap has to count, so time to read the screen passes before it. The answers are
    // then taken in without time passing, which leaves only the short gap before the second tap.
    rig.clock.Advance(ReadingSeconds);
    LookAtScreen(rig.player);
    TapAtOnce(first);
    rig.SettleInNoTime();
    rig.clock.Advance(0.08);
    rig.player.Wait(0.08);
    TapAtOnce(second);
  }
  // Double-taps at three frames a second: each tap begins and ends in one frame.
  void TapTwiceSlowly(std::string_view button) {
    constexpr double LongFrame = 0.35;
    rig.clock.Advance(1);
    rig.player.Frame(1);
    for (int tap = 0; tap < 2; ++tap) {
      // The button is looked up for each tap, because the frame between them may have replaced it.
      const Ref<Element> there = FindOnScreen(rig.player.GetPanel(), button);
      for (const auto kind : {InputEvent::Kind::Press, InputEvent::Kind::Release})
        rig.player.Inject(kind, FirstTouchPointer, there);
      rig.clock.Advance(LongFrame);
      rig.player.Frame(LongFrame);
    }
  }
  // Taps a button, and half a second later the same place again. The second tap must change nothing and send nothing.
  void PressAgain(std::string_view button) { PressAgain(rig.player.Get(std::string(button))); }
  void PressAgain(const Ref<Element>& button) {
    rig.Advance(1);
    // The place is kept and not the element: after the first tap something else may lie there, and
    // that is what the second tap must not set off.
    const Vec2 finger = button->PanelRect().Center();
    rig.player.Tap(finger);
    rig.SettleInNoTime();
    rig.clock.Advance(0.5);
    rig.player.Wait(0.5);
    // The screen is recorded half a second after the first tap, and the requests are discarded, so
    // the effects of that tap are not blamed on the second.
    const std::string before = Screen();
    rig.Sent();
    rig.player.Tap(finger);
    rig.SettleInNoTime();
    EXPECT_EQ(Screen(), before);
    EXPECT_THAT(rig.Sent(), IsEmpty());
  }
  // Returns all text on the screen. Numbers are left out, because they may change by themselves.
  std::string Screen() const {
    std::string all;
    for (const Ref<Element>& element : rig.player.Root()->FindAll("")) {
      if (!element->IsVisible()) continue;
      if (const Ref<TextElement> text = RefAs<TextElement>(element)) all += text->Text() + '\n';
      // The digits are removed below, so a slider's place is written as a letter. For values from
      // 0 to 1 there are ten of them: 0.5 gives int(4.5) = 4 and so "e". Smaller moves within one
      // step go unnoticed.
      if (const Ref<Slider> slider = RefAs<Slider>(element))
        all += Concat("at ", char('a' + int(slider->Value() * 9)), '\n');
      if (element->IsChecked()) all += "checked\n";
    }
    std::erase_if(all, [](char sign) { return IsDigit(sign); });
    return all;
  }
  // Taps about three times a second, like somebody who waits for something else.
  void TapOnAndOn(std::string_view button) {
    for (int tap = 0; tap < 4; ++tap) {
      TapAtOnce(button);
      rig.clock.Advance(0.3);
      rig.player.Wait(0.3);
    }
  }

  WindowRig rig{{}, /*inhabitants=*/12};
};

TEST_F(Presses, ASecondTapDoesNotAnswerWhatTheFirstHasAsked) {
  const auto open = [this](GameWindowKind window) { rig.Open(window); };
  // Each case leads up to a question. Where ask and confirm are the same, the button turns into
  // its own confirmation. Where they differ, the answer is a button of its own and must also lie
  // somewhere else. The cases share one rig and run in this order.
  const struct {
    const char* name;
    std::function<void()> prepare;
    std::string ask, confirm;
    const char* request;
  } cases[] = {
      {"destroying",
       [&] {
         rig.Command(Concat("give ", int(item::Herring), " 20"));
         rig.features.panel->Show(PanelTab::Inventory);
         rig.Settle();
         rig.Tap(Concat(".item-of-", int(item::Herring)));
       },
       "#inventory-item-destroy", "#inventory-item-destroy", "60"},
      {"class",
       [&] {
         rig.Command("give 57 200000");
         rig.Visit("class_tree");
         rig.Tap("#npc-html-close");
         rig.Tap("#class-tree-node-15");
       },
       "#class-tree-take", "#class-tree-confirm", "23"},
      {"skill enchanting",
       [&] {
         rig.Command(Concat("give ", int(item::Spellbook), " 20"));
         rig.Visit("enchant_skills");
         rig.Tap("#skill-enchant-skill-7001");
         rig.Tap("#skill-enchant-route-7001-1001");
       },
       "#skill-enchant-start", "#skill-enchant-confirm", "d00f"},
      {"freight",
       [&] {
         rig.Command(Concat("give ", int(item::Herring), " 20"));
         rig.Visit("freight");
         rig.Tap("Выбрать");
         rig.Tap(Concat("#freight-add-", ObjectOf(item::Herring)));
         // The place of the button is measured next, so it has to be scrolled into view first.
         ScrollIntoView(rig.player.Get("#freight-send"));
       },
       "#freight-send", "#freight-confirm", "a8"},
      {"a letter",
       [&] {
         open(GameWindowKind::Mail);
         rig.Tap("#mail-tab-compose");
         rig.Type("#mail-recipient", "Эйра");
         rig.Tap(Concat("#mail-item-", ObjectOf(item::Spellbook)));
         rig.Tap("#mail-add-item");
       },
       "#mail-review-send", "#mail-confirm-send", "d063"},
      {"seeds",
       [&] {
         rig.Visit("manor_buy");
         rig.Tap(Concat("#manor-row-", int(item::FlaxSeed)));
       },
       "#manor-trade", "#manor-confirm", "c5"},
      {"a collection",
       [&] {
         rig.Command("give 9001 20");
         open(GameWindowKind::Collections);
         rig.Tap("#collections-category-6");
       },
       ".collections-register", "#sidebar-confirm-submit", "d0e101"},
      {"trying on",
       [&] {
         rig.Visit("try_on");
         rig.Tap(Concat("#merchant-preview-select-", int(item::TravellerCoat)));
       },
       "#merchant-preview-confirm", "#merchant-preview-confirm", "c7"},
      {"a gift",
       [&] {
         rig.Command("item-shop");
         rig.Tap("#prime-add-10");
         rig.Tap("#prime-shop-gift");
         rig.Type("#prime-gift-receiver", "Эйра");
       },
       "#prime-shop-buy", "#prime-shop-buy", "d0b400"},
      {"the clan's level",
       [&] {
         // The mastery case that follows goes on in this clan and window, so the two must stay
         // together and in this order.
         rig.Command("clan 2");
         rig.Command("clan-level 3");
         open(GameWindowKind::ClanDevelopment);
         rig.Tap("#clan-development-tab-0");
       },
       "#clan-level-up", "#clan-level-up", "d04101"},
      {"a mastery", [&] { rig.Tap("#clan-development-tab-3"); }, "#clan-mastery-learn-1", "#clan-mastery-learn-1",
       "d045"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    each.prepare();
    rig.Sent();
    // Measured before the tap, because the question may replace or move the button.
    const Vec2 finger = rig.player.Get(each.ask)->PanelRect().Center();
    TapTwice(each.ask, each.confirm);
    if (each.ask != each.confirm) {
      EXPECT_FALSE(rig.player.Get(each.confirm)->PanelRect().Contains(finger)) << "read or not, it is pressed again";
    }
    // Four more taps, 0.3 s apart, hit the confirmation itself. None of them may count, although
    // together they last longer than a second: somebody who keeps tapping has not read the
    // question.
    TapOnAndOn(each.confirm);
    EXPECT_THAT(rig.Sent(each.request), IsEmpty());
    rig.Advance(1);
    rig.Tap(each.confirm);
    // Exactly one request also shows that none of the ignored taps was merely put off.
    EXPECT_THAT(rig.Sent(each.request), SizeIs(1));
  }
}

TEST_F(Presses, ADoubleTapAtThreeFramesASecondDestroysNothing) {
  rig.Command(Concat("give ", int(item::Herring), " 20"));
  rig.features.panel->Show(PanelTab::Inventory);
  rig.Settle();
  rig.Tap(Concat(".item-of-", int(item::Herring)));
  rig.Sent();
  // At this pace 0.35 s lie between the taps, but the question has been on the screen for a single
  // frame. The time alone would not tell this from a deliberate second press.
  TapTwiceSlowly("#inventory-item-destroy");
  EXPECT_THAT(rig.Sent("60"), IsEmpty());
}

TEST_F(Presses, ADoubleTapDeletesOneProfileOfTheRing) {
  rig.features.panel->Show(PanelTab::CombatRing);
  rig.Settle();
  rig.Tap("#combat-ring-profile-add");
  rig.Tap("#combat-ring-profile-add");
  TapTwice("#combat-ring-profile-delete", "#combat-ring-profile-delete");
  rig.Settle();
  // The ring ends with two profiles after two were added to the first one and one was deleted. Had
  // the second tap counted as well, one would be left.
  EXPECT_EQ(rig.features.panel->ring.Ring()->ProfileCount(), 2);
}

TEST_F(Presses, AnItemIsNotDestroyedBeforeTheQuestionCouldBeRead) {
  rig.Command(Concat("give ", int(item::Herring), " 20"));
  rig.features.panel->Show(PanelTab::Inventory);
  rig.Settle();
  const auto pass = [this](double seconds) {
    rig.clock.Advance(seconds);
    rig.player.Wait(seconds);
  };
  for (const double lookedFor : {1.0, 1.05, 1.1}) {  // the card is refreshed at times of its own
    SCOPED_TRACE(lookedFor);
    rig.Tap(Concat(".item-of-", int(item::Herring)));
    // The three times move the first tap against the refreshes of the card, so that the question
    // appears sooner or later after it.
    pass(lookedFor);
    rig.Sent();
    TapAtOnce("#inventory-item-destroy");
    while (!rig.Sees("#inventory-item-destroy.confirming")) pass(PanelTester::FrameSeconds);
    // The wait starts when the question is seen, not when it was asked for. A delay measured from
    // the first tap could be over before the player sees what he confirms.
    pass(0.35);
    TapAtOnce("#inventory-item-destroy");
    EXPECT_THAT(rig.Sent("60"), IsEmpty());
    // Closes the card, so that the next round opens it anew and starts without a question.
    rig.features.document.toolkit.HideTooltip();
  }
}

TEST_F(Presses, WhatComesUpUnderTheFingerIsNotPressed) {
  const struct {
    const char *comes, *button, *request;
  } cases[] = {
      {"invite-party", "#party-invitation-reject", "43"},
      {"invite-party", "#party-invitation-accept", "43"},
      {"invite-party", "#window-close", "43"},
      {"invite-friend", "#friends-invite-reject", "78"},
      {"invite-friend", "#friends-invite-accept", "78"},
      {"invite-clan", "#clan-invitation-accept", "27"},
      {"offer-revival", "#world-question-accept", "c6"},
      {"invite-trade Торвин", "#trade-invitation-accept", "55"},
      {"invite-duel", "#duel-invitation-accept", "d01c00"},
      {"die", "#world-restart-0", "7d"},
  };
  for (const auto& [comes, button, request] : cases) {
    SCOPED_TRACE(comes);
    rig.Advance(10);  // nobody is asked while he is busy
    rig.Sent();
    // The command goes straight to the server and its effects are settled without time passing.
    // The question is therefore new when the first tap comes.
    rig.servers.RunCommand(comes);
    rig.SettleInNoTime();
    // A structured binding is not an ordinary variable, so the lambda gets its own copy of it.
    rig.Until([&, what = button] { return rig.Sees(what); });
    // The taps are aimed at the button itself. It ignores them because nobody can have read it
    // yet, not because they miss.
    TapOnAndOn(button);
    EXPECT_THAT(rig.Sent(request), IsEmpty());
    rig.Tap(button);
    EXPECT_THAT(rig.Sent(request), SizeIs(1));
    // Some of these taps accept an invitation. Without this the party or the window would still be
    // there for the next case, and a player who is busy is not asked.
    rig.Command("party 0");
    rig.windows.Close();
  }
}

TEST_F(Presses, WhatThePlayerHasOpenedTakesNothingAwayBeforeItCouldBeRead) {
  const struct {
    std::function<void()> open;
    const char *button, *request;
  } cases[] = {
      {[&] {
         rig.Command("effect 7004 600");
         rig.Until([&] { return rig.Sees("#player-effect-7004"); });
         // The player has opened this himself, but only a moment ago, so the button inside it is
         // as unread as one that came from the server.
         TapAtOnce("#player-effect-7004");
       },
       "#player-effect-dispel", "d04800"},
      {[&] {
         rig.Open(GameWindowKind::RaidTimers);
         rig.Tap("#raid-tab-zones");
         rig.Tap("#raid-zone-enter-1");
         rig.Until([&] { return rig.Sees("#hud-timer-zone"); });
         TapAtOnce("#hud-timer-zone");
         rig.SettleInNoTime();
       },
       "#raid-zone-leave", "d08101"},
  };
  for (const auto& [open, button, request] : cases) {
    SCOPED_TRACE(button);
    open();
    // The first request must not go out here, and the same button has to work for the careful tap
    // that follows. The protection delays an action and does not block it.
    TapAtOnce(button);
    EXPECT_THAT(rig.Sent(request), IsEmpty());
    rig.Tap(button);
    EXPECT_THAT(rig.Sent(request), SizeIs(1));
  }
}

TEST_F(Presses, AMapThatComesUpUnderTheFingerLeadsNowhere) {
  const auto& routed = rig.features.controls->movement.routed;
  // Opened without the pause that a player would need to look at it, so the first tap in the loop
  // comes too early and the second, after a look, sets a route.
  rig.windows.Open(GameWindowKind::Map);
  rig.SettleInNoTime();
  const Vec2 beside = rig.player.Get("#full-map-viewport")->PanelRect().Center() + Vec2(120, 90);
  for (const bool read : {false, true}) {
    if (read) LookAtScreen(rig.player);
    rig.player.Tap(beside);
    EXPECT_EQ(routed.MapRouteActive(), read);
  }
  const auto& goal = rig.windows.Get<MapWindow>().map.destination;
  const auto first = goal.Point();
  // This spot is a different one, but the tap follows the last at once. The route has just been
  // set, so the player may have aimed at a map that looked different.
  rig.player.Tap(beside - Vec2(90, 0));
  EXPECT_EQ(goal.Point(), first) << "the map may have moved under the finger";
  LookAtScreen(rig.player);
  rig.player.Tap(beside);
  const auto second = goal.Point();
  rig.player.Wait(0.5);
  // The same place after half a second would mean another point if the map has moved in the
  // meantime. It is taken for a repeated press, and the goal stays.
  rig.player.Tap(beside);
  EXPECT_EQ(goal.Point(), second) << "the same press again";
  // The route has to end first, or the last check could not tell whether the second tap on the
  // plan has started one.
  rig.Tap("#full-map-stop");
  rig.Tap("#full-map-plans");
  const Vec2 plan = rig.player.Get("#full-map-plan-item-dunmar")->PanelRect().Center();
  LookAtScreen(rig.player);
  // The first tap picks the plan and closes the list, so the second lands on the map behind it and
  // must not set a goal there.
  for (int tap = 0; tap < 2; ++tap) rig.player.Tap(plan);
  EXPECT_FALSE(rig.Sees("#full-map-plan-list") || routed.MapRouteActive());
}

TEST_F(Presses, WhoGoesOnPressingToOpenAStorePaysNothing) {
  for (const char* command : {"market", "workshop", "give 57 5000", "give 9005 60", "give 9006 9", "give 9008 9"})
    rig.Command(command);
  const struct {
    const char *keeper, *pays;
  } cases[] = {{"target Ратмир", "#private-store-trade"}, {"target Горан", "#recipe-shop-order"}};
  // The layout differs between a small and a large screen, and with it what lies where the finger
  // was.
  for (const auto& [width, height] : {std::pair(800, 360), {1280, 720}}) {
    rig.Resize(width, height, 1);
    for (const auto& [keeper, pays] : cases) {
      SCOPED_TRACE(Concat(keeper, ", ", width));
      rig.Command(keeper);
      const Vec2 finger = rig.player.Get("#hud-primary-action")->PanelRect().Center();
      // The player presses the same place every 0.6 s until the store opens. The poll goes on
      // until the paying button is enabled, since a disabled one under the finger would do no harm
      // yet.
      rig.Until([&, what = pays] {
        if (!rig.windows.IsOpen()) rig.player.Tap(finger);
        rig.Advance(0.6);
        return rig.Sees(what) && rig.Enabled(what);
      });
      // The button that pays must not lie where the player was still pressing to reach the keeper.
      EXPECT_FALSE(rig.player.Get(pays)->PanelRect().Contains(finger));
      rig.windows.Close();
      rig.Settle();
    }
  }
}

TEST_F(Presses, WhoLeavesAPartyWithHastyTapsInvitesNobody) {
  rig.Command("party 2");
  rig.Open(GameWindowKind::Party);
  rig.Tap("#party-begin-leave");
  // The tap that confirms is a deliberate one. The haste begins after it, when the party's place
  // is taken by players who can be invited.
  rig.clock.Advance(ReadingSeconds);
  LookAtScreen(rig.player);
  TapAtOnce("#party-confirm-member");
  rig.SettleInNoTime();
  rig.Until([&] { return rig.Sees(".party-chip"); });
  rig.Sent();
  TapOnAndOn(".party-chip");
  // The chips appeared where the player was still tapping, so four hasty taps invite nobody and
  // the careful one after them invites one.
  EXPECT_THAT(rig.Sent("42"), IsEmpty());
  rig.Tap(".party-chip");
  EXPECT_THAT(rig.Sent("42"), SizeIs(1));
}

TEST_F(Presses, ATradeThatComesUpUnderTheFingerIsNotEnded) {
  // Both buttons end the trade, and both have to wait until the new window could be read.
  for (const char* way : {"#window-close", "#commerce-cancel"}) {
    SCOPED_TRACE(way);
    rig.Command("invite-trade Торвин");
    rig.clock.Advance(ReadingSeconds);
    LookAtScreen(rig.player);
    TapAtOnce("#trade-invitation-accept");
    rig.SettleInNoTime();
    rig.Until([&] { return rig.Sees("#commerce-cancel"); });
    rig.Sent();
    TapOnAndOn(way);
    EXPECT_THAT(rig.Sent("1c"), IsEmpty());
    rig.Tap(way);
    EXPECT_THAT(rig.Sent("1c"), SizeIs(1));
    // The trade has to be gone before the next round, which sends an invitation of its own.
    rig.Until([&] { return !rig.Sees("#commerce-cancel"); });
  }
}

TEST_F(Presses, BackRefusesOnlyWhatCouldBeRead) {
  rig.Open(GameWindowKind::Friends);
  rig.Sent();
  rig.servers.RunCommand("invite-party");
  rig.SettleInNoTime();
  rig.Until([&] { return rig.Sees("#party-invitation-accept"); });
  // The Back key would refuse the invitation, so it follows the same rule as a tap: too early it
  // is ignored, and the question stays for the second press. The friends' window below is there so
  // that the key has something else it could close.
  rig.player.PressKey(Key::Escape);
  EXPECT_THAT(rig.Sent("43"), IsEmpty());
  LookAtScreen(rig.player);
  rig.player.PressKey(Key::Escape);
  EXPECT_THAT(rig.Sent("43"), SizeIs(1));
}

TEST_F(Presses, AFingerThatWasOnItsWayWhenTheScreenTurnedAnswersNothing) {
  constexpr const char* Accept = "#party-invitation-accept";
  rig.Command("invite-party");
  LookAtScreen(rig.player);
  // The turned screen comes first, because the ignored tap leaves the invitation open for the
  // second round. There the same tap without a turn shows that only the turn made the difference.
  for (const bool turns : {true, false}) {
    rig.Sent();
    rig.player.Wait(ReadingSeconds);
    if (turns) rig.Resize(720, 1280, 1);
    // The button is found at its new place, so the tap does hit it. It still must not count,
    // because the finger was aimed at the old layout.
    TapAtOnce(Accept);
    rig.Settle();
    EXPECT_THAT(rig.Sent("43"), SizeIs(turns ? 0 : 1));
  }
}

TEST_F(Presses, AFingerOnItsWayToAQuestionThatLapsesGoesNowhere) {
  for (const bool rebuilt : {false, true}) {
    rig.Command("invite-party Эйра");
    LookAtScreen(rig.player);
    const Vec2 place = rig.player.Get("#party-invitation-reject")->PanelRect().Center();
    if (rebuilt) {
      // The flag makes the next frame build the same question again. For the player nothing has
      // changed, so a press on it must be taken.
      rig.features.ui.toolkitDirty = true;
      rig.player.Frame();
    } else {
      rig.Advance(14);
      rig.clock.Advance(2);  // without a frame, so that the next one removes the question
      while (rig.Sees("#party-invitation")) rig.player.Frame();
    }
    for (const bool late : {false, true}) {
      if (late) rig.player.Wait(1);
      rig.player.Tap(place);
      // Only one of the four cases is ignored: the question has lapsed and the tap follows at
      // once. A second later the same tap is meant for what lies there now. After a mere rebuild
      // neither tap is ignored.
      EXPECT_EQ(PressIsIgnored(), !rebuilt && !late);
    }
  }
}

TEST_F(Presses, AFingerAnswersOnlyTheQuestionThatItWasPutOn) {
  const struct {
    const char *first, *second, *button, *request;
  } cases[] = {
      {"invite-party Эйра", "invite-party Торвин", "#party-invitation-accept", "43"},
      {"invite-party Эйра", "invite-party Торвин", "#party-invitation-reject", "43"},
      {"invite-friend Эйра", "invite-friend Торвин", "#friends-invite-accept", "78"},
      {"offer-revival Эйра", "offer-revival Торвин", "#world-question-accept", "c6"},
      {"link emblem", "link manor", "#npc-action-0", "23"},
  };
  for (const auto& [first, second, button, request] : cases) {
    SCOPED_TRACE(Concat(first, ", ", button));
    // In the second round an unrelated gift arrives instead of another question. The request must
    // then go out, or the check would pass with a button that has stopped working.
    for (const bool changes : {true, false}) {
      rig.Command("party 0");
      rig.windows.Close();
      rig.Command(first);
      rig.clock.Advance(ReadingSeconds);
      LookAtScreen(rig.player);
      rig.Sent();
      rig.player.Press(button);
      // The finger is down while the question changes. The new one looks alike and has its button
      // at the same place, but lifting the finger must not answer it.
      rig.Command(changes ? second : "give 57 1");
      rig.player.Release();
      EXPECT_THAT(rig.Sent(request), SizeIs(changes ? 0 : 1));
    }
  }
}

TEST_F(Presses, AFingerChallengesNobodyElse) {
  rig.Command("target Эйра");
  rig.Tap("#hud-target-menu");
  for (const char* now : {"target Торвин", "target Эйра"}) {
    // Every round starts with the same target, so that the first one's change does not carry over.
    rig.Command("target Эйра");
    rig.Sent();
    rig.player.Press("#hud-target-duel");
    rig.Command(now);
    rig.player.Release();
    // The text is compared through a string_view, since comparing two char pointers would compare
    // addresses. Choosing the same player again is no change, and the challenge is sent.
    EXPECT_THAT(rig.Sent("d01b00"), SizeIs(now == std::string_view("target Эйра") ? 1 : 0)) << now;
  }
}

TEST_F(Presses, AFingerOrdersOnlyWhatItWasPutOn) {
  for (const int material : {item::IronOre, item::WolfPelt, item::BoarTusk, item::Wormwood, item::Herring})
    rig.Command(Concat("give ", material, " 30"));
  for (const char* command : {"give 57 5000", "workshop", "target Горан"}) rig.Command(command);
  rig.features.panel->shortcuts.recipeBookSkill(172);
  rig.Settle();
  rig.Tap("#recipe-visit");
  const RecipesStore& store = rig.windows.Get<RecipesWindow>().store;
  constexpr int Swords = 2, Potions = 3;
  // The new list offers potions only. In the first round the sword that was chosen disappears, and
  // in the second the potion stays. The order cannot be reversed, because after the first list
  // there are no swords left to choose.
  for (const bool goes : {true, false}) {
    rig.Tap(Concat("#recipe-shop-", goes ? Swords : Potions));
    LookAtScreen(rig.player);
    rig.player.Press("#recipe-shop-order");
    WireWriter offers = packets::Begin(RecipeOpcode::ShopList).D(store.ShopMakerId()).D(900).D(900).Q(0);
    rig.Receive(offers.D(1).D(Potions).D(0).Q(5).Bytes());
    // Forgets what was sent up to now, so the check sees only what lifting the finger causes.
    rig.Sent();
    rig.player.Release();
    rig.Settle();
    // An offer that is gone orders nothing, and it must not be replaced by the one that has taken
    // its place. An offer that is still there is ordered although the list was replaced under the
    // finger.
    EXPECT_EQ(rig.Sent().empty(), goes);
  }
}

TEST_F(Presses, WhoReadsATalkOnIsHeard) {
  rig.Command("link emblem");
  int page = 0;
  const auto turn = [&] {
    // The number makes every page different, while the links keep their place and their text.
    const std::string html = Concat("<html><body>", ++page, R"(<a action="bypass -h a">Раз</a>)",
                                    R"(<a action="bypass -h b">Два</a></body></html>)");
    // The call is qualified to use the base class's Receive instead of the one of WindowRig, and
    // the effects are then settled without time passing.
    rig.ClientRig::Receive(packets::NpcPage(rig.client.stores.TargetId(), html));
    rig.SettleInNoTime();
  };
  int clicks = 0;
  // Clicks are counted at the root on their way down. A press that was ignored gives no click, so
  // the count tells whether the link was reached.
  const Subscription watching = rig.player.Root()->Listen<Click>([&] { ++clicks; }, Phase::TrickleDown);
  // Returns whether the link was clicked. If so, the next page arrives at once.
  const auto tap = [&](const char* link) {
    clicks = 0;
    rig.player.Tap(link);
    if (clicks > 0) turn();
    return clicks > 0;
  };
  turn();
  // Eight presses on one link at a steady pace. At 0.3 s every third is heard, at 0.4 and 0.5 s
  // every second and at 0.8 s each one. That fits a pause of more than 0.6 and at most 0.8 s after
  // a press that counted, which the ignored presses do not prolong.
  const std::pair<double, int> paces[] = {{0.3, 3}, {0.4, 4}, {0.5, 4}, {0.8, 8}};
  for (const auto& [pace, expected] : paces) {
    LookAtScreen(rig.player);
    int heard = 0;
    for (int press = 0; press < 8; ++press) {
      heard += tap("#npc-action-0");
      rig.player.Wait(pace);
    }
    EXPECT_EQ(heard, expected) << "a press every " << pace << " s";
  }
  LookAtScreen(rig.player);
  // The links follow each other without any pause and are all heard. A finger that moves to
  // another link shows that the player has read the page.
  for (const char* link : {"#npc-action-1", "#npc-action-0", "#npc-action-1"}) EXPECT_TRUE(tap(link)) << link;

  rig.player.Wait(1);
  rig.player.Tap("#npc-action-0");
  rig.Settle();
  rig.player.Wait(1);
  // This page comes more than a second after the press that asked for it. A press 0.1 s later was
  // meant for the old page and is ignored, while one after half a second is heard.
  turn();
  rig.player.Wait(0.1);
  EXPECT_FALSE(tap("#npc-action-0")) << "he has lost patience when the answer came";
  rig.player.Wait(0.4);
  EXPECT_TRUE(tap("#npc-action-0"));
}

TEST_F(Presses, AFingerOnAButtonThatIgnoresItBelongsToTheInterface) {
  rig.servers.RunCommand("invite-party");
  rig.SettleInNoTime();
  rig.Until([&] { return rig.Sees("#party-invitation-accept"); });
  rig.player.Press("#party-invitation-accept");
  // The button ignores this press, so it must not take the focus either.
  EXPECT_FALSE(rig.player.Get("#party-invitation-accept")->HasFocus());
  // The press still belongs to the interface. If the gate let it go, it would count as a touch on
  // the world behind the button.
  EXPECT_TRUE(rig.features.document.pointerGate.Owns(0)) << "or another could not tap the ground";
  rig.player.Release();
  EXPECT_THAT(rig.Sent("43"), IsEmpty());
}

TEST_F(Presses, WhoGoesOnBuyingIsHeardThoughTheListComesAgain) {
  rig.Command("market");
  rig.Command("give 57 5000");
  rig.Command("give 9007 40");
  const auto visitStore = [this] {
    rig.Command("target Зорян");
    rig.features.controls->combat.privateStoreInteraction(rig.client.stores.TargetId()).Detach();
    // Gives the store time to open after the request.
    rig.Advance(2);
  };
  const auto openRecipes = [this] {
    rig.Command("workshop");
    rig.Command("give 9004 10");
    rig.Command("give 9003 10");
    rig.features.panel->shortcuts.recipeBookSkill(1320);
    rig.Settle();
    rig.Tap("#recipe-3");
    rig.Tap("#recipe-1");
  };
  const struct {
    std::function<void()> open;
    std::vector<std::string> taps;
    // A command that makes the server send the list or the bag again after each tap. The content
    // stays the same for the player, so this must not cost him the next press.
    const char *request, *meanwhile;
  } cases[] = {
      {[&] { rig.Visit("multisell"); }, {"#multisell-confirm"}, "b0", "link multisell"},
      {visitStore, {"#private-store-pick-1", "#private-store-trade"}, "83", "give 57 1"},
      {openRecipes, {"#recipe-craft"}, "b8", "give 57 1"},
  };
  for (const auto& shop : cases) {
    SCOPED_TRACE(shop.taps.back());
    shop.open();
    LookAtScreen(rig.player);
    rig.Sent();
    // Unlike an answer to a question, the same button may be pressed again here after 0.35 s. Each
    // of the four purchases has to arrive, although what it stands on was rebuilt in between.
    for (int purchase = 0; purchase < 4; ++purchase) {
      for (const std::string& button : shop.taps) {
        TapAtOnce(button);
        rig.SettleInNoTime();
        rig.servers.RunCommand(shop.meanwhile);
        rig.SettleInNoTime();
        rig.clock.Advance(0.35);
        rig.player.Wait(0.35);
      }
    }
    EXPECT_THAT(rig.Sent(shop.request), SizeIs(4));
  }
}

// A workshop does not report the result of an order: it shows in the bag, with some servers later or never.
TEST_F(Presses, WhoOrdersAgainAsSoonAsTheButtonLooksReadyIsHeard) {
  constexpr int Potions = 3;
  // The clock never reaches infinity, so with this value the thing does not arrive in the bag at
  // all.
  constexpr double Never = INFINITY;
  for (const int material : {item::Wormwood, item::Herring}) rig.Command(Concat("give ", material, " 100"));
  for (const char* command : {"give 57 5000", "workshop", "target Горан"}) rig.Command(command);
  rig.features.panel->shortcuts.recipeBookSkill(172);
  rig.Settle();
  rig.Tap("#recipe-visit");
  rig.Tap("#recipe-shop-3");
  const RecipesStore& store = rig.windows.Get<RecipesWindow>().store;
  WireWriter answer = packets::Begin(RecipeOpcode::ShopDetails).D(store.ShopMakerId()).D(Potions);
  answer.D(900).D(900).D(RecipeDetails::OnlyDetails).B(Bytes(35));
  // The sandbox does not answer the order, so the test decides when the answer and the goods
  // arrive.
  rig.Mute("bf");
  // The button looks ready when it is enabled and does not offer to stop. The test goes by what
  // the player sees and not by the state of the store.
  const auto looksReady = [this] {
    const Ref<ui::Button> order = rig.player.Get<ui::Button>("#recipe-shop-order");
    return order->IsEnabledInTree() && !order->Text().starts_with("Стоп");
  };
  const auto orderAndWait = [&](double bagAfter) {
    TapAtOnce("#recipe-shop-order");
    rig.SettleInNoTime();
    // An order that was heard changes the button at once. If it still looks ready, the tap was
    // lost. For the second order of a round this is the real check.
    EXPECT_FALSE(looksReady()) << "not heard";
    for (double bagAt = Never; !looksReady();) {
      // The answer is given as long as the store waits for it, and the arrival in the bag is
      // counted from then.
      if (store.Operation() == RecipeOperation::MakeShop) {
        rig.ClientRig::Receive(answer.Bytes());
        bagAt = rig.clock.Now() + bagAfter;
      }
      if (rig.clock.Now() >= bagAt) {
        rig.servers.RunCommand("give 1539 3");
        // The goods are handed over once, and the loop then goes on frame by frame until the
        // button is ready again.
        bagAt = Never;
      }
      rig.SettleInNoTime();
      rig.clock.Advance(PanelTester::FrameSeconds);
      rig.player.Frame();
    }
  };
  for (const double bagAfter : {0.0, 0.1, Never}) {
    SCOPED_TRACE(Concat("in the bag after ", bagAfter));
    LookAtScreen(rig.player);
    orderAndWait(bagAfter);
    // This order follows in the very frame in which the button looks ready. A button that looks
    // ready and ignores the tap would be worse than one that stays locked.
    orderAndWait(bagAfter);
  }
}

TEST_F(Presses, ADoubleTapOnAPlusAddsOneThing) {
  const struct {
    const char* name;
    std::function<void()> open;
    const char* plus;
  } cases[] = {
      {"shop", [&] { rig.Visit("shop"); }, "#commerce-add-1539"},
      {"item shop", [&] { rig.Open(GameWindowKind::PrimeShop); }, "#prime-add-4"},
      {"row of the item shop", [&] { rig.Open(GameWindowKind::PrimeShop); }, "#prime-product-6"},
      {"coin shop", [&] { rig.Open(GameWindowKind::TessarShop); }, ".commerce-goods-row"},
      {"own store",
       [&] {
         rig.Open(GameWindowKind::PrivateStores);
         rig.Tap("#private-store-choice-10");
       },
       ".commerce-row-rest"},
      {"clan's shop",
       [&] {
         rig.Command("clan 2");
         rig.Open(GameWindowKind::ClanDevelopment);
         rig.Tap("#clan-development-tab-4");
       },
       "#clan-shop-1539"},
  };
  for (const auto& each : cases) {
    each.open();
    // Both speeds matter: a quick double tap is recognised by its short gap, while at three frames
    // a second the gap alone looks like two separate taps.
    for (const bool slowly : {false, true}) {
      SCOPED_TRACE(Concat(each.name, slowly ? ", at three frames a second" : ""));
      const std::size_t before = rig.player.Root()->FindAll(".commerce-deal-row").size();
      slowly ? TapTwiceSlowly(each.plus) : TapTwice(each.plus, each.plus);
      rig.Settle();
      EXPECT_EQ(rig.player.Root()->FindAll(".commerce-deal-row").size(), before + 1) << "it has become a cross";
      rig.Tap(each.plus);  // removes it again
    }
    rig.windows.Close();
  }
  rig.Visit("shop");
  for (int tap = 0; tap < 3; ++tap) {
    TapAtOnce("#commerce-add-1539");
    rig.clock.Advance(0.2);
    rig.player.Wait(0.2);
  }
  // The third tap comes 0.4 s after the first. Were it taken as a tap on the cross, the cart would
  // be empty again.
  EXPECT_EQ(rig.windows.Get<CommercePanel>().cart.Size(), 1) << "three taps in a row";
  rig.Open(GameWindowKind::PrimeShop);
  // The second tap hits another button with another purpose, so it has to count although it
  // follows as quickly as a double tap.
  TapTwice("#prime-star-4", "#prime-add-4");
  rig.Settle();
  EXPECT_TRUE(rig.Sees("#prime-deal-4")) << "the star has nothing to do with the plus";
}

TEST_F(Presses, ADoubleTapReachesNoOtherRow) {
  // The counts below are read from the stores and windows, so they tell how many rows were changed
  // and not what the screen shows.
  const CommercePanel& trade = rig.windows.Get<CommercePanel>();
  const auto party = [&] { return int(rig.client.stores.party.Members()->size()); };
  const auto contacts = [&] { return int(rig.windows.Get<FriendsWindow>().Contacts().Names().size()); };
  const auto blocked = [&] { return int(rig.windows.Get<FriendsWindow>().BlockList().Names().size()); };
  const struct {
    const char* name;
    std::function<void()> open;
    std::string button;
    std::function<int()> left;
  } cases[] = {
      {"party",
       [&] {
         rig.Command("party 4");
         rig.Open(GameWindowKind::Party);
       },
       ".party-kick", party},
      {"party of two",
       [&] {
         rig.windows.Close();
         rig.Command("party 2");
         rig.Open(GameWindowKind::Party);
       },
       ".party-kick", party},
      {"trade",
       [&] {
         rig.windows.Close();
         for (const int id : {int(item::Lantern), int(item::Spellbook)}) rig.Command(Concat("give ", id, " 1"));
         rig.features.hud->Actions().inviteTrade(trade.PlayersNearby().front()).Detach();
         // Leaves time for the other player to accept, so that the trade is open when its first
         // cell is looked for. The things offered are counted as negative numbers, so here, too,
         // one press lowers the count by one.
         rig.Advance(3);
       },
       ".inventory-grid-cell", [&] { return -int(trade.store.OwnOffer()->size()); }},
      {"contacts",
       [&] {
         rig.Open(GameWindowKind::Friends);
         rig.Tap("#friends-open-2");
         // Three names are entered and the middle one is deleted, so that another row can move up
         // to where the finger is.
         for (const char* name : {"Лада", "Бруно", "Эйра"}) {
           rig.Type("#friends-contact", name);
           rig.Tap("#friends-contact-submit");
         }
       },
       "#friends-contact-delete-Бруно", contacts},
      {"block list",
       [&] {
         rig.Tap("#friends-open-1");
         for (const char* name : {"Лада", "Бруно", "Эйра"}) {
           rig.Type("#friends-block", name);
           rig.Tap("#friends-block-submit");
         }
       },
       "#friends-unblock-Бруно", blocked},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    each.open();
    rig.Advance(1);
    const int before = each.left();
    const Ref<Element> button = FindOnScreen(rig.player.GetPanel(), each.button);
    ASSERT_TRUE(button);
    // The second tap goes to the same place and not to the same button, which is gone by then. The
    // row that has moved there must stay.
    const Vec2 place = button->PanelRect().Center();
    for (int press = 0; press < 2; ++press) {
      rig.player.Tap(place);
      rig.SettleInNoTime();
      rig.clock.Advance(0.2);
      rig.player.Wait(0.2);
    }
    rig.Advance(1);
    EXPECT_EQ(each.left(), before - 1);
  }
}

// On a phone, the press that opens a question also closes the keyboard, and the page grows.
TEST(PressesOnAPhone, NoAnswerComesToLieUnderTheFingerWhenTheKeyboardGoes) {
  constexpr struct {
    int width, height;
    float keyboard;  // share of the height
  } screens[] = {{800, 360, 0.5f}, {936, 432, 0.4f}, {931, 523, 0.45f}, {1170, 540, 0.4f}};
  for (const auto& screen : screens) {
    // The height is rounded to whole units: 523 * 0.45 = 235.35 gives 235.
    const Rect area(0, 0, float(screen.width), std::round(float(screen.height) * screen.keyboard));
    // The keyboard is put in while the device is prepared, so the rig already starts with it.
    const auto prepare = [&](Device& device) { PutScripted<ScriptedKeyboard>(device.keyboard).area = area; };
    WindowRig rig({.width = screen.width, .height = screen.height, .prepare = prepare}, /*inhabitants=*/12);
    // The cast is to a reference, so it throws if the device holds any other keyboard.
    auto& keyboard = dynamic_cast<ScriptedKeyboard&>(*rig.engine.device.keyboard);
    const struct {
      std::function<void()> open;
      std::string field, typed, ask, answer;
    } cases[] = {
        {[&] {
           rig.Visit("manor_buy");
           rig.Tap(Concat("#manor-row-", int(item::FlaxSeed)));
         },
         "#manor-quantity", "2", "#manor-trade", "#manor-confirm"},
        {[&] {
           rig.Open(GameWindowKind::Mail);
           rig.Tap("#mail-tab-compose");
         },
         "#mail-recipient", "Эйра", "#mail-review-send", "#mail-confirm-send"},
    };
    for (const auto& each : cases) {
      SCOPED_TRACE(Concat(screen.width, ' ', each.answer));
      each.open();
      rig.Tap(each.field);
      keyboard.Type(each.typed);
      rig.Advance(1);
      const Ref<Element> ask = FindOnScreen(rig.player.GetPanel(), each.ask);
      if (!ask) continue;  // there is no room for it while the keyboard is open
      // The place is measured while the keyboard is open. It then closes, the page gets its full
      // height, and the answer must not end up at this place.
      const Vec2 finger = ask->PanelRect().Center();
      LookAtScreen(rig.player);
      rig.player.Tap(finger);
      keyboard.Close();
      rig.Advance(1);
      EXPECT_FALSE(rig.player.Get(each.answer)->PanelRect().Contains(finger));
      rig.windows.Close();
    }
  }
}

TEST_F(Presses, PressedTwiceAButtonStillShowsWhatCameOfIt) {
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  rig.Type("#mail-recipient", "Никто");
  rig.Tap("#mail-review-send");
  LookAtScreen(rig.player);
  const Vec2 finger = rig.player.Get("#mail-confirm-send")->PanelRect().Center();
  rig.player.Tap(finger);
  rig.SettleInNoTime();
  rig.clock.Advance(0.5);
  rig.player.Wait(0.5);
  // The second press on the same place must not remove the message that the first one has brought,
  // or the player would not learn why his letter was not sent.
  rig.player.Tap(finger);
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Получатель не найден"));
}

TEST_F(Presses, ACrossPressedTwiceSetsOffNothingBehindTheWindow) {
  rig.Resize(800, 360, 1);
  for (const GameWindowKind window : {GameWindowKind::Map, GameWindowKind::Mail}) {
    rig.Open(window);
    rig.Advance(1);
    // A finger does not hit the same point twice, so the taps fall 10 units to the left and to the
    // right of the centre.
    const Vec2 cross = rig.player.Get("#window-close")->PanelRect().Center(), beside(10, 0);
    rig.player.Tap(cross - beside);
    rig.SettleInNoTime();
    rig.clock.Advance(0.3);
    rig.player.Wait(0.3);
    rig.player.Tap(cross + beside);
    rig.Settle();
    // The first tap closes the window and the second hits what was behind the cross. On this small
    // screen the button of the menu may lie there, so the menu is checked as well.
    EXPECT_FALSE(rig.windows.IsOpen() || rig.features.ui.open.CoversWorld() || rig.Sees("#hud-global-menu-panel"));
  }
}

TEST_F(Presses, TheMenuBelowACrossOpensForWhoPausesBeforeHePressesIt) {
  rig.Resize(800, 360, 1);
  const struct {
    int taps;
    double pause;
    bool opens;
  } cases[] = {{5, 0.1, false}, {3, 0.25, false}, {2, 0.4, true}};
  for (const auto& [taps, pause, opens] : cases) {
    rig.Open(GameWindowKind::Mail);
    rig.Advance(1);
    const Vec2 cross = rig.player.Get("#window-close")->PanelRect().Center();
    for (int tap = 0; tap < taps; ++tap) {
      rig.player.Tap(cross);
      rig.SettleInNoTime();
      rig.clock.Advance(pause);
      rig.player.Wait(pause);
    }
    EXPECT_FALSE(rig.windows.IsOpen());
    EXPECT_EQ(rig.Sees("#hud-global-menu-panel"), opens) << "with pauses of " << pause << " s";
  }
}

TEST_F(Presses, AChoicePressedTwiceChangesNothingBelowItsList) {
  rig.features.panel->Show(PanelTab::Settings);
  rig.Settle();
  rig.Tap("#settings-tab-graphics");
  constexpr int Choices = 4;
  for (int choice = 0; choice < Choices; ++choice) {
    SCOPED_TRACE(choice);
    rig.Tap("#settings-graphics-preset");
    // The first press chooses and closes the list, so the second one falls on the settings below
    // it. Each round opens the list again and looks its buttons up anew.
    PressAgain(rig.player.Get(".drop-down-list")->FindAll<ui::Button>().at(choice));
  }
}

TEST_F(Presses, PressedTwiceAButtonOfTheMenuSetsNothingOffInWhatItOpens) {
  for (const Vec2& size : {Vec2(1280, 720), Vec2(800, 360)}) {
    rig.Resize(int(size.x), int(size.y), 1);
    rig.Tap("#hud-global-menu");
    // The names are collected before anything is pressed, because the buttons do not outlast the
    // windows that they open.
    std::vector<std::string> entries;
    for (const Ref<ui::Button>& entry :
         rig.player.Get("#hud-global-menu-panel")->FindAll<ui::Button>(".hud-toolbar-button"))
      entries.push_back(Concat('#', entry->Name()));
    // A selector that finds nothing would let the loop below pass without testing anything.
    EXPECT_THAT(entries, SizeIs(testing::Gt(20)));
    for (const std::string& entry : entries) {
      SCOPED_TRACE(Concat(size.x, entry));
      if (!rig.Sees("#hud-global-menu-panel")) rig.Tap("#hud-global-menu");
      ScrollIntoView(rig.player.Get(entry));
      PressAgain(entry);
      // An entry may open a window with something on top of it, so Back is pressed up to three
      // times until the world is free for the next entry.
      for (int key = 0; key < 3 && rig.features.ui.open.CoversWorld(); ++key) {
        LookAtScreen(rig.player);
        rig.player.PressKey(Key::Escape);
        rig.Settle();
      }
    }
  }
}

TEST_F(Presses, AListIsDraggedFromWhereSomethingElseWasPressed) {
  rig.Resize(800, 360, 1);
  rig.Tap("#hud-global-menu");
  ScrollIntoView(rig.player.Get("#hud-prime-shop"));
  rig.Advance(1);
  const Vec2 finger = rig.player.Get("#hud-prime-shop")->PanelRect().Center();
  rig.player.Tap(finger);
  rig.SettleInNoTime();
  // Late answers of the server may rebuild the list.
  const auto scroll = [&] { return rig.player.GetPanel()->Pick(finger)->Closest<ScrollView>()->Scroll().y; };
  for (int swipe = 1; swipe < 4; ++swipe) {
    rig.player.Wait(0.4);
    const float before = scroll();
    // The drag starts where the menu was pressed a moment ago. Ignoring a repeated press must not
    // make the list deaf to a drag from that place, and the drag must not put a product in the
    // cart.
    rig.player.Drag(finger, finger - Vec2(0, 14), /*steps=*/4);
    EXPECT_GT(scroll(), before) << swipe;
  }
  EXPECT_FALSE(rig.Sees(".prime-deal"));
}

TEST_F(Presses, WhoAnswersAQuestionTwiceDoesNotAnswerTheNext) {
  for (const std::string_view answer : {"#world-question-accept", "#world-question-decline"}) {
    rig.Command("offer-revival Эйра");
    rig.Until([&] { return rig.Sees(answer); });
    LookAtScreen(rig.player);
    rig.Sent();
    const Vec2 finger = rig.player.Get(answer)->PanelRect().Center();
    rig.player.Tap(finger);
    // The next question comes right after the answer, so it appears under a finger that may press
    // once more.
    rig.servers.RunCommand("offer-revival Торвин");
    rig.SettleInNoTime();
    rig.clock.Advance(0.6);
    rig.player.Wait(0.6);
    rig.player.Tap(finger);
    EXPECT_TRUE(rig.Sees(answer));
    // The second tap comes after 0.6 s and still belongs to the first question: one answer was
    // sent, and the new question is still open. The careful tap below then answers it, so the next
    // round starts without one.
    EXPECT_THAT(rig.Sent("c6"), SizeIs(1));
    rig.Tap(answer);
  }
}

TEST_F(Presses, ACardClosesForWhoGoesOnPressingBesideIt) {
  rig.features.document.toolkit.ShowTooltip("Не удалось выполнить действие", "…", {});
  rig.player.Frame();
  // Somebody who is annoyed by a message taps again and again beside it. Ignoring quick presses
  // must not keep the card open for as long as he goes on.
  for (int press = 0; press < 4; ++press) {
    rig.player.Tap(Vec2(1000, 600));
    rig.clock.Advance(0.25);
    rig.player.Wait(0.25);
  }
  EXPECT_FALSE(rig.Sees(".tooltip"));
}

// ---- Holding, and the Back key

TEST_F(Presses, BackClosesEveryWindowAlsoAfterATapBesideIt) {
  const OpenInterface& open = rig.features.ui.open;
  int opened = 0;
  const auto close = [&] {
    // Kinds that open nothing over the world here are passed over. The count at the end makes sure
    // that this does not happen to most of them.
    if (!open.CoversWorld()) return;
    ++opened;
    // A tap in the corner beside the window must neither close it nor keep the Back key from
    // working afterwards.
    rig.player.Tap(Vec2(2, 2));
    rig.Settle();
    EXPECT_TRUE(open.CoversWorld());
    // Some windows begin with a choice that covers them.
    for (int press = 0; press < 2 && open.CoversWorld(); ++press) {
      rig.player.PressKey(Key::Escape);
      rig.Settle();
    }
    EXPECT_FALSE(open.CoversWorld());
  };
  for (int kind = 1; kind <= int(GameWindowKind::Last); ++kind) {
    SCOPED_TRACE(NameOf(GameWindowKind(kind)));
    rig.Open(GameWindowKind(kind));
    close();
  }
  for (int tab = 1; tab <= int(PanelTab::CombatRing); ++tab) {
    SCOPED_TRACE(tab);
    rig.features.panel->Show(PanelTab(tab));
    rig.Settle();
    close();
  }
  EXPECT_GT(opened, 40);
}

TEST_F(Presses, BackClosesWhatLiesOnTopAndLeavesWhatIsBelow) {
  HudEdit& editor = rig.features.hud->Editing();
  rig.Command("party 2");
  const int member = rig.client.stores.party.Members()->begin()->first;
  const std::string badge = Concat("#party-effects-", member);
  rig.Receive(packets::PartyEffects(0, member, {{.skillId = 7011, .level = 1, .durationSeconds = -1}}));
  const auto back = [this] {
    LookAtScreen(rig.player);
    rig.player.PressKey(Key::Escape);
    rig.Settle();
  };
  const struct {
    // Back removes what is named as top, and what is named as below has to remain visible.
    std::string_view top, below;
    std::function<void()> open;
  } cases[] = {
      {"#party-effects-popup", "#hud-party-list",
       [&] {
         rig.Until([&] { return rig.Sees(badge); });
         rig.Tap(badge);
       }},
      {"#door-confirmation", "#hud-party-list", [&] { rig.Receive("f3 74040000 00000000 88130000 85030000"); }},
      {"#hud-edit-layer", "#hud-party-list", [&] { editor.OpenHudEditor(); }},
      {"#hud-edit-save", "#hud-edit-bar",
       [&] {
         editor.OpenHudEditor();
         rig.Settle();
         // Hiding a block is a change that was not saved, which the later press of Back depends
         // on.
         editor.HideHudBlock("hero");
         rig.Tap("#hud-edit-to-save");
       }},
  };
  for (const auto& [top, below, open] : cases) {
    SCOPED_TRACE(top);
    open();
    rig.Until([&] { return rig.Sees(top); });
    back();
    EXPECT_FALSE(rig.Sees(top));
    EXPECT_TRUE(rig.Sees(below));
  }
  // Of the four cases only the question about the door has to tell the server. Back counts as a
  // refusal, so the answer carries a zero between the two values taken from the question.
  EXPECT_THAT(rig.Sent("c6"), testing::ElementsAre(support::Wire("c6 74040000 00000000 85030000")));
  // The question about saving is closed and the change is still there. Back must not throw it
  // away, so the editor stays open and says so.
  back();
  EXPECT_TRUE(rig.Sees("#hud-edit-bar") && rig.Sees("изменения не сохранены"));
  editor.CloseHudEditor();

  rig.Open(GameWindowKind::Map);
  rig.Tap("#full-map-plans");
  ASSERT_TRUE(rig.Sees("#full-map-plan-list"));
  back();
  EXPECT_FALSE(rig.Sees("#full-map-plan-list"));
  EXPECT_TRUE(rig.Sees("#full-map-viewport"));

  rig.Open(GameWindowKind::Party);
  rig.Tap("#party-begin-leave");
  back();
  // Back leads from the confirmation to the step before it and does not close the whole window.
  EXPECT_TRUE(!rig.Sees("#party-confirm-member") && rig.Sees("#party-begin-leave"));
}

// Starts with an open trade and a stack of one item in the bag that can be offered.
struct InATrade : Presses {
  InATrade() {
    rig.Command(Concat("give ", int(item::Herring), " 20"));
    rig.Command("invite-trade Торвин");
    rig.Tap("#trade-invitation-accept");
    rig.Advance(1);
    // The selector needs the object's id, which exists only after the item was given.
    stack = Concat("#trade-inventory-", ObjectOf(item::Herring));
  }
  // Holds the finger down until the card appears and leaves it there. The caller has to release
  // it, which is the moment that the tests are about.
  void Hold(std::string_view what) {
    rig.player.Press(std::string(what));
    rig.player.Wait(0.5);
    EXPECT_TRUE(rig.Sees(".tooltip"));
  }
  // Presses the key without looking at the screen first, so what it closes must already have been
  // there long enough.
  void Back() {
    rig.player.PressKey(Key::Escape);
    rig.Settle();
  }
  std::string stack;
};

TEST_F(InATrade, HoldingAThingOnlyTellsAboutIt) {
  const auto hold = [this](std::string_view what) {
    SCOPED_TRACE(what);
    rig.Sent();
    Hold(what);
    rig.features.ui.toolkitDirty = true;  // everything is rebuilt under the finger
    rig.player.Frame();
    // Lifting the finger ends a hold and must not count as a tap, not even on the new element that
    // the rebuild has put under it.
    rig.player.Release();
    EXPECT_TRUE(rig.Sees(".tooltip"));
    EXPECT_THAT(rig.Sent(), IsEmpty());
    rig.features.document.toolkit.HideTooltip();
  };
  hold(stack);
  // A tap on the stack would have opened the choice of an amount. The checks after the other two
  // holds ask the same of the letter and the ring: nothing was selected.
  EXPECT_FALSE(rig.Sees("#commerce-trade-add"));
  Back();
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  const std::string letter = Concat("#mail-item-", ObjectOf(item::Herring));
  hold(letter);
  EXPECT_FALSE(rig.Sees("#mail-add-item") || rig.player.Get(letter)->HasClass("selected"));
  rig.windows.Close();
  rig.features.panel->Show(PanelTab::CombatRing);
  rig.Settle();
  LookAtScreen(rig.player);
  hold(".combat-ring-choice");
  EXPECT_FALSE(rig.Sees(".combat-ring-choice.selected"));
}

TEST_F(InATrade, BackClosesOneThingAtATime) {
  Hold(stack);
  rig.player.Release();
  rig.Sent();
  // The card, the choice of an amount and the trade lie on top of each other, and each press of
  // Back removes one of them. The requests are counted from here, so the first two presses may not
  // tell the other player anything.
  Back();
  EXPECT_TRUE(!rig.Sees(".tooltip") && rig.Sees("#commerce-confirm"));
  rig.Tap(stack);
  EXPECT_TRUE(rig.Sees("#commerce-trade-add"));
  Back();
  EXPECT_TRUE(!rig.Sees("#commerce-trade-add") && rig.Sees("#commerce-confirm"));
  EXPECT_THAT(rig.Sent(), IsEmpty());
  Back();
  EXPECT_FALSE(rig.windows.IsOpen());

  rig.Visit("augment");
  rig.Tap("#augment-stone-slot");
  EXPECT_TRUE(rig.Sees("#augment-stone-picker"));
  // Inside other windows the same holds for a picker and for a confirmation: Back removes them and
  // leaves the window with the button that opened them.
  Back();
  EXPECT_TRUE(!rig.Sees("#augment-stone-picker") && rig.Sees("#augment-stone-slot"));

  rig.Command("give 9001 20");
  rig.Open(GameWindowKind::Collections);
  rig.Tap("#collections-category-6");
  rig.Tap(".collections-register");
  EXPECT_TRUE(rig.Sees("#sidebar-confirmation"));
  Back();
  EXPECT_TRUE(!rig.Sees("#sidebar-confirmation") && rig.Sees(".collections-register"));
}

}  // namespace
}  // namespace orvessa
