#include "inventory/panel/inventory_skills_panel.h"
#include "sandbox/packets/form_packets.h"
#include "sandbox/packets/gathering_packets.h"
#include "sandbox/packets/social_packets.h"
#include "session/senders/automation_senders.h"
#include "state/friends/social_store.h"
#include "state/party/party_store.h"
#include "support/client/window_rig.h"
#include "support/engine/scripted_services.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Each question opens a window of its own, which would take the place of what the player does.
TEST(Questions, AreAnnouncedAndWaitWhileThePlayerWritesTalksOrAnswers) {
  const struct {
    const char *asks, *news, *refusal;
  } questions[] = {{"invite-room", "приглашает в комнату «", "#matching-invitation-reject"},
                   {"invite-channel", "приглашает вашу группу в командный канал", "#channel-invitation-reject"}};
  WindowRig rig({}, 2);
  rig.Open(GameWindowKind::Friends);
  rig.Type("#friends-add", "Эйра");
  rig.Tap("#friends-add-submit");
  rig.Advance(2);
  const std::string talk = Concat("#friends-write-", rig.client.stores.social.Friends()->begin()->first);
  const struct {
    const char* what;
    std::function<void()> begin, end;
  } occupations[] = {
      {"a name is typed", [&] { rig.Type("#friends-add", "Лада"); },
       [&] {
         rig.Type("#friends-add", "");
         rig.player.Get("#friends-add")->Blur();
       }},
      {"between two messages", [&] { rig.Tap(talk); }, [&] { rig.Tap("#friends-chat-back"); }},
      {"the caret is in the chat",
       [&] {
         rig.Tap("#window-close");
         rig.player.Tap("#hud-chat-input");
       },
       [&] { rig.player.Get("#hud-chat-input")->Blur(); }},
      {"another question is open", [&] { rig.Ask("invite-party"); }, [&] { rig.Tap("#party-invitation-reject"); }}};
  for (const auto& [asks, news, refusal] : questions) {
    for (const auto& [what, begin, end] : occupations) {
      SCOPED_TRACE(Concat(asks, " while ", what));
      rig.Open(GameWindowKind::Friends);
      begin();
      rig.Command(asks);
      EXPECT_TRUE(rig.Sees(news));
      EXPECT_FALSE(rig.Sees(refusal));
      end();
      rig.Pause();
      EXPECT_FALSE(rig.Sees(refusal)) << "he has been told";
      rig.OpenQuestion();
      rig.Tap(refusal);
    }
  }
}

TEST(Questions, OpenByThemselvesOnlyForAPlayerWhoDoesNothing) {
  WindowRig rig;
  const auto key = [&](InputEvent::Kind kind) {
    rig.player.GetEngine().input.Inject({.kind = kind, .key = Key::D});
    rig.Settle();
  };
  const auto opensAfter = [&](double seconds) {
    rig.Advance(seconds);
    rig.Command("invite-friend Бруно");
    const bool opens = rig.windows.IsOpen();
    if (!opens) rig.OpenQuestion();
    rig.Tap("#friends-invite-reject");
    EXPECT_FALSE(rig.windows.IsOpen());
    return opens;
  };
  key(InputEvent::Kind::KeyDown);
  EXPECT_FALSE(opensAfter(6));
  key(InputEvent::Kind::KeyUp);
  EXPECT_FALSE(opensAfter(4)) << "he may only take another key";
  EXPECT_TRUE(opensAfter(6));

  rig.Command("mobs 1");
  const auto beast = std::ranges::find_if(rig.client.stores.world.Entities(),
                                          [](const auto& entry) { return entry.second->attackable; });
  rig.Command(Concat("target ", beast->second->name));
  EXPECT_FALSE(opensAfter(6)) << "he is about to attack";
  EXPECT_TRUE(opensAfter(11)) << "he only rests beside a beast";
  rig.Command("mobs 0");

  rig.Receive(Concat("25 ", Hex(WireWriter().D(rig.client.stores.world.PlayerId()).Bytes())));
  EXPECT_FALSE(opensAfter(11)) << "he fights";
  senders::SetAutoPlay(*rig.client.session, {.active = true, .pickup = true}).Ignore();
  EXPECT_TRUE(opensAfter(11)) << "the automatic hunt needs no hands";
}

TEST(Questions, ThatThePlayerPassesOverNeverOpenAndLeaveTheScreenWhenTheyLapse) {
  WindowRig rig({}, 2);
  const char* const questions[][3] = {{"invite-party", "#party-invitation-reject", "Приглашает вас в группу"},
                                      {"invite-trade Торвин", "#trade-invitation-reject", "Хочет обменяться с вами"},
                                      {"invite-duel Торвин", "#duel-invitation-reject", "Вызывает вас на дуэль"}};
  for (const auto& [asks, reject, news] : questions) {
    SCOPED_TRACE(asks);
    rig.player.PressKey(Key::D);
    rig.Command(asks);
    rig.Advance(13);
    EXPECT_TRUE(rig.Sees(news) && !rig.Sees(reject));
    rig.Advance(3);
    EXPECT_FALSE(rig.Sees(".screen-question") || rig.Sees(reject));
  }
}

TEST(Questions, OfAClanCanStillBeAnsweredWhenTheClansWindowOpens) {
  WindowRig rig;
  rig.player.PressKey(Key::D);
  rig.Command("invite-clan");
  rig.Advance(30);
  EXPECT_FALSE(rig.Sees("#clan-invitation") || rig.Sees(".screen-question"));
  rig.Open(GameWindowKind::Clan);
  rig.Tap("#clan-invitation-accept");
  EXPECT_EQ(rig.client.stores.social.Clan()->name, "Фонарщики");
}

TEST(Questions, AreAnsweredAtOnceByWhoPressesTheirNews) {
  const char* const questions[][3] = {{"invite-party", "Приглашает вас в группу", "#party-invitation-reject"},
                                      {"invite-trade Торвин", "Хочет обменяться с вами", "#trade-invitation-reject"},
                                      {"invite-duel Торвин", "Вызывает вас на дуэль", "#duel-invitation-reject"},
                                      {"invite-friend Бруно", "Бруно предлагает дружбу", "#friends-invite-reject"},
                                      {"invite-room", "приглашает в комнату «", "#matching-invitation-reject"}};
  WindowRig rig({}, 2);
  rig.player.GetEngine().input.Inject({.kind = InputEvent::Kind::KeyDown, .key = Key::D});
  rig.Settle();
  for (const auto& [asks, news, reject] : questions) {
    SCOPED_TRACE(asks);
    rig.Command(asks);
    EXPECT_FALSE(rig.Sees(reject));
    rig.player.Wait(0.5);
    rig.Tap(news);
    EXPECT_EQ(rig.player.Get("#screen-messages-top")->Count(), 0) << "the question is enough";
    rig.Tap(reject);
    if (rig.windows.IsOpen()) rig.Tap("#window-close");
    rig.Advance(10);
  }
}

TEST(Questions, LeaveACardAndItsNumberBehindThem) {
  const char* const questions[][3] = {{"invite-friend Бруно", "Бруно предлагает дружбу", "#friends-invite-reject"},
                                      {"invite-party", "Приглашает вас в группу", "#party-invitation-reject"},
                                      {"invite-clan", "Приглашает тебя в клан", "#clan-invitation-reject"}};
  const char* const amount = "#inventory-item-detail-quantity";
  WindowRig rig({}, 2);
  rig.Command("give 1539 30");
  rig.features.panel->Show(PanelTab::Inventory);
  rig.Settle();
  rig.Tap(".item-of-1539");
  for (const auto& [asks, news, reject] : questions) {
    for (const bool byKey : {false, true}) {
      SCOPED_TRACE(Concat(asks, byKey ? ", refused by a key" : ""));
      rig.Type(amount, "1");
      rig.Command(asks);
      EXPECT_FALSE(rig.Sees(reject));
      rig.player.Wait(0.5);
      rig.Tap(news);
      EXPECT_FALSE(rig.Sees(".tooltip")) << "it would cover the question";
      rig.player.Wait(0.5);
      if (byKey) {
        rig.player.PressKey(Key::Escape);
        rig.Settle();
      } else {
        rig.Tap(reject);
      }
      ASSERT_TRUE(rig.Sees(amount) && !rig.Sees(reject));
      EXPECT_EQ(rig.player.Get<TextField>(amount)->Value(), "1");
      rig.Advance(20);
    }
  }
  EXPECT_TRUE(rig.player.Get(amount)->HasFocus());
  rig.player.Tap(Vec2(640, 4));
  rig.Settle();
  EXPECT_TRUE(!rig.Sees(".tooltip") && rig.Sees("#inventory-item-grid"));

  rig.Tap(".item-of-1539");
  rig.Command("invite-trade Торвин");
  rig.player.Wait(0.5);
  rig.Tap("Хочет обменяться с вами");
  rig.Tap("#trade-invitation-accept");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Commerce);
  EXPECT_FALSE(rig.Sees(".tooltip")) << "it would cover the trade";
}

TEST(Questions, AreNotHiddenByACardOfAWindowThatAnotherOneHasOpened) {
  WindowRig rig({}, 2);
  rig.Ask("invite-friend Бруно");
  rig.Tap("#friends-invite-accept");
  ASSERT_EQ(rig.windows.Window(), GameWindowKind::Friends);
  rig.features.document.toolkit.ShowTooltip("Бруно", "", {});
  rig.Ask("invite-party");
  EXPECT_TRUE(rig.Sees("#party-invitation") && !rig.Sees(".tooltip"));
}

// The player was reading or writing there.
TEST(Questions, GiveBackTheWindowWhosePlaceTheyHaveTaken) {
  const struct {
    const char *asks, *reject, *accept;
  } questions[] = {{"invite-friend Бруно", "#friends-invite-reject", "#friends-invite-accept"},
                   {"invite-room", "#matching-invitation-reject", "#matching-invitation-accept"},
                   {"invite-channel", "#channel-invitation-reject", "#channel-invitation-accept"}};
  WindowRig rig({}, 2);
  rig.Open(GameWindowKind::Chat);
  std::string text = "Встретимся у маяка";
  rig.Type("#chat-message", text);
  for (const auto& [asks, reject, accept] : questions) {
    for (const char* answer : {reject, "#window-close", accept}) {
      SCOPED_TRACE(Concat(asks, ' ', answer));
      rig.Command(asks);
      rig.player.Wait(0.5);
      rig.Tap(".screen-message");
      rig.player.Type("?");
      rig.Tap(answer);
      EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);
      ASSERT_TRUE(rig.Sees("#chat-message"));
      rig.player.Type("!");
      EXPECT_EQ(rig.player.Get<TextField>("#chat-message")->Value(), text += "?!");
      rig.Advance(20);
    }
  }

  // A window that he has opened since then stays.
  rig.Command("invite-friend Торвин");
  rig.player.Wait(0.5);
  rig.Tap(".screen-message");
  rig.Open(GameWindowKind::Map);
  rig.Tap("#window-close");
  EXPECT_FALSE(rig.windows.IsOpen());
}

// The server ends it while the player answers.
TEST(Questions, GiveBackNoWindowThatHasEndedMeanwhile) {
  WindowRig rig({}, 2);
  const struct {
    const char* what;
    std::function<void()> begins, ends;
  } windows[] = {{"an NPC's page", [&] { rig.Visit("teleports"); }, [&] { rig.Command("teleport pasture"); }},
                 {"a shop", [&] { rig.Visit("shop"); }, [&] { rig.Receive("fe b900 02000000 00"); }},
                 {"a form", [&] { rig.Receive(packets::ServerForm({.opens = true, .id = "a"})); },
                  [&] { rig.Receive(packets::ServerFormClosed("a")); }}};
  for (const auto& [what, begins, ends] : windows) {
    SCOPED_TRACE(what);
    begins();
    ASSERT_TRUE(rig.windows.IsOpen());
    rig.Command("invite-room");
    rig.Command("invite-friend Бруно");
    rig.player.Wait(0.5);
    rig.Tap("приглашает в комнату");
    rig.player.Wait(0.5);
    rig.Tap("Бруно предлагает дружбу");
    ends();
    rig.Tap("#friends-invite-reject");
    rig.Tap("#matching-invitation-reject");
    EXPECT_FALSE(rig.windows.IsOpen());
    rig.Advance(20);
  }
}

// The player presses the news of one before he answers the other, and answers that or lets it lapse.
TEST(Questions, LeaveNothingBehindWhereOneHidesAnother) {
  for (const bool lapses : {false, true}) {
    SCOPED_TRACE(lapses);
    WindowRig rig({}, 2);
    rig.Open(GameWindowKind::Chat);
    rig.Ask("invite-room");
    rig.Advance(10);
    rig.Command("invite-friend Бруно");
    rig.player.Wait(0.5);
    rig.Tap("Бруно предлагает дружбу");
    if (lapses) rig.Advance(10);
    rig.Tap("#friends-invite-reject");
    if (!lapses) rig.Tap("#matching-invitation-reject");
    EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);
  }
}

TEST(Questions, OutlastTheOneBehindThem) {
  WindowRig rig({}, 2);
  rig.Open(GameWindowKind::Chat);
  rig.Ask("invite-room");
  rig.AskAndOpen("invite-party");
  EXPECT_TRUE(rig.Sees("#party-invitation"));
  rig.Advance(8);
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat) << "the room's invitation has lapsed";
  rig.OpenQuestion();
  rig.Tap("#party-invitation-reject");
}

// Whoever has opened the window of an invitation, or has pressed something there, may be reading.
TEST(Questions, CloseTheirWindowWhenTheyLapseOnlyIfNobodyUsesIt) {
  for (const char* asks : {"invite-room", "invite-channel"}) {
    SCOPED_TRACE(asks);
    WindowRig rig({}, 2);
    rig.Open(GameWindowKind::Chat);
    rig.Ask(asks);
    EXPECT_NE(rig.windows.Window(), GameWindowKind::Chat);
    rig.Advance(16);
    EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);
    for (const bool opens : {false, true}) {
      if (opens) {
        rig.player.PressKey(Key::D);
        rig.Command(asks);
        rig.OpenQuestion();
      } else {
        rig.Ask(asks);
        rig.player.PressKey(Key::D);
      }
      rig.Advance(16);
      EXPECT_NE(rig.windows.Window(), GameWindowKind::Chat) << opens;
      rig.Tap("#window-close");
      EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);
    }
  }
}

TEST(Questions, AreToldAlsoBehindAnotherOneAndReplaceTheirNews) {
  WindowRig rig({}, 2);
  rig.Ask("invite-party");
  rig.Command("invite-trade Торвин");
  rig.Tap("#party-invitation-reject");
  EXPECT_TRUE(rig.Sees("Хочет обменяться с вами") && !rig.Sees("#trade-invitation"));

  // The merchant's goods come first, and do not end the invitation.
  rig.Visit("shop");
  EXPECT_FALSE(rig.Sees("#trade-invitation"));
  rig.OpenQuestion();
  rig.Tap("#trade-invitation-reject");
  EXPECT_THAT(rig.Sent("55"), ElementsAre("5500000000"));

  rig.Receive(packets::ClanInvitation({7, "Анна", "Первый"}));
  rig.Receive(packets::ClanInvitation({8, "Борис", "Второй"}));
  EXPECT_TRUE(rig.Sees("Борис · Приглашает тебя в клан") && !rig.Sees("#clan-invitation"));
}

TEST(Questions, LeaveAnOpenSoftKeyboardAlone) {
  ScriptedKeyboard* keyboard = nullptr;
  WindowRig rig{{.width = 800, .height = 360, .prepare = [&](Device& device) {
                   keyboard = &PutScripted<ScriptedKeyboard>(device.keyboard);
                 }}};
  keyboard->area = {0, 0, 800, 190};
  rig.Open(GameWindowKind::Chat);
  rig.player.Tap("#chat-message");
  rig.Until([&] { return keyboard->state == KeyboardState::Open; });
  rig.Ask("invite-party");
  EXPECT_FALSE(rig.Sees("#party-invitation"));
  EXPECT_EQ(keyboard->state, KeyboardState::Open);
}

TEST(Questions, LetThePlayerTypeOnWhereHeWas) {
  const char* const questions[][2] = {{"invite-party", "#party-invitation-reject"},
                                      {"invite-duel", "#duel-invitation-reject"},
                                      {"invite-clan", "#clan-invitation-reject"},
                                      {"invite-trade Торвин", "Escape"},
                                      {"invite-party", "#party-invitation-accept"}};
  WindowRig rig({}, 2);
  const auto interrupt = [&](const char* field) {
    for (const auto& [asks, answer] : questions) {
      SCOPED_TRACE(Concat(asks, " in ", field));
      rig.Type(field, "ад");
      rig.player.Get<TextField>(field)->Select(2, 2);
      rig.player.Frame();
      rig.AskAndOpen(asks);
      rig.player.Type("о");
      if (answer == std::string("Escape")) {
        rig.player.Wait(1);
        rig.player.PressKey(Key::Escape);
        rig.Settle();
      } else {
        rig.Tap(answer);
      }
      rig.player.Type("б");
      EXPECT_EQ(rig.player.Get<TextField>(field)->Value(), "аобд");
    }
    rig.Command("party 0");
  };
  interrupt("#hud-chat-input");
  rig.Open(GameWindowKind::Chat);
  interrupt("#chat-message");

  // Whoever did not type does not begin to.
  rig.Tap("#window-close");
  rig.player.Get("#hud-chat-input")->Blur();
  rig.Ask("invite-party");
  rig.Tap("#party-invitation-reject");
  EXPECT_FALSE(rig.player.Get("#hud-chat-input")->HasFocus());

  // A duel needs the keys.
  rig.player.Tap("#hud-chat-input");
  rig.AskAndOpen("invite-duel");
  rig.Tap("#duel-invitation-accept");
  EXPECT_FALSE(rig.player.Get("#hud-chat-input")->HasFocus());
}

TEST(Questions, LeaveTheFieldsOfTheirOwnWindowToThePlayer) {
  WindowRig rig({}, 2);
  rig.Open(GameWindowKind::Chat);
  rig.Type("#chat-message", "Я тут");
  rig.Command("invite-friend Бруно");
  rig.player.Wait(0.5);
  rig.Tap(".screen-message");
  rig.Tap("#friends-add");
  rig.player.Type("Ла");
  rig.features.document.toolkit.invalidate();
  rig.Settle();
  rig.player.Type("да");
  EXPECT_EQ(rig.player.Get<TextField>("#friends-add")->Value(), "Лада");
  rig.player.Get<TextField>("#friends-add")->SetValue("");
  rig.Tap("#friends-invite-reject");
  EXPECT_EQ(rig.player.Get<TextField>("#chat-message")->Value(), "Я тут");
}

TEST(PartyInvitation, IsAnsweredOnceByAButtonTheCrossOrTheTime) {
  WindowRig rig;
  for (const char* refusal : {"#party-invitation-reject", "#window-close"}) {
    rig.Ask("invite-party");
    rig.Tap(refusal);
    EXPECT_THAT(rig.Sent("43"), ElementsAre("4300000000"));
  }
  rig.Pause();
  rig.windows.Apply({support::FromHex("39 'Эйра' 03000000"), 0, 2});
  rig.Settle();
  EXPECT_TRUE(rig.Sees("13 с") && rig.Sees("Добыча: По очереди") && !rig.Sees(".invitation-urgent"));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Advance(8);
  EXPECT_TRUE(rig.Sees(".invitation-urgent"));
  rig.Open(GameWindowKind::Chat);
  rig.Advance(20);
  EXPECT_THAT(rig.Sent("43"), ElementsAre("4300000000"));
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);

  rig.Ask("invite-party");
  rig.Tap("#party-invitation-accept");
  EXPECT_THAT(rig.Sent("43"), ElementsAre("4301000000"));
  EXPECT_TRUE(rig.client.stores.party.InParty());
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat) << "what the invitation stood before is back";
}

TEST(PartyInvitation, ALateAcceptanceIsARefusalAndJoiningDropsItUnanswered) {
  WindowRig rig;
  rig.Ask("invite-party");
  rig.Advance(14);
  rig.player.Press("#party-invitation-accept");
  rig.clock.Advance(1.1);
  rig.player.Release();
  EXPECT_THAT(rig.Sent("43"), ElementsAre("4300000000"));
  rig.Ask("invite-party");
  rig.Command("party");
  rig.Advance(16);
  EXPECT_THAT(rig.Sent("43"), IsEmpty());
  EXPECT_FALSE(rig.Sees("#party-invitation"));
}

TEST(ClanInvitation, LiesOverAWindowAndWaitsForTheMembership) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  rig.Ask("invite-clan");
  EXPECT_TRUE(rig.features.ui.open.clanInvitation);
  rig.Tap("#clan-invitation-reject");
  EXPECT_THAT(rig.Sent("27"), ElementsAre("2700000000"));
  EXPECT_FALSE(rig.Sees("#clan-invitation") || rig.features.ui.open.clanInvitation);

  rig.Mute("27");
  rig.Ask("invite-clan");
  rig.Tap("#clan-invitation-accept");
  rig.Advance(5.1);
  EXPECT_TRUE(rig.Sees("Сервер пока не подтвердил вступление"));
  rig.Tap("#clan-invitation-close");
  EXPECT_THAT(rig.Sent("27"), ElementsAre("2701000000"));

  rig.Mute("");
  rig.Ask("invite-clan");
  rig.Tap("#clan-invitation-accept");
  EXPECT_TRUE(!rig.Sees("#clan-invitation") && rig.Sees("#chat-channel-4"));
  EXPECT_EQ(rig.client.stores.social.Clan()->name, "Фонарщики");
}

TEST(Questions, OfAClanAreToldAgainToWhoHasPassedThemOver) {
  WindowRig rig;
  for (int i = 0; i < 2; ++i) {
    rig.player.PressKey(Key::D);
    rig.Command("invite-clan");
    EXPECT_TRUE(rig.Sees(".screen-question"));
    rig.Advance(30);
  }
  rig.Command("invite-clan");
  EXPECT_TRUE(rig.Sees("#clan-invitation"));
}

TEST(Questions, TakeTheirNewsWithThem) {
  WindowRig rig({}, 2);
  const struct {
    const char* what;
    std::function<void()> asks, asksOtherwise;
    const char *first, *second, *reject;
  } questions[] = {
      {"a room", [&] { rig.Receive(packets::MatchingInvitation("Анна", "Первая")); },
       [&] { rig.Receive(packets::MatchingInvitation("Борис", "Вторая")); }, "Анна приглашает", "Борис приглашает",
       "#matching-invitation-reject"},
      {"friendship", [&] { rig.Command("invite-friend Бруно"); }, [&] { rig.Command("invite-friend Торвин"); },
       "Бруно предлагает", "Торвин предлагает", "#friends-invite-reject"},
      {"a clan", [&] { rig.Receive(packets::ClanInvitation({7, "Анна", "Первый"})); },
       [&] { rig.Receive(packets::ClanInvitation({8, "Борис", "Второй"})); }, "Анна · Приглашает", "Борис · Приглашает",
       "#clan-invitation-reject"}};
  for (const auto& [what, asks, asksOtherwise, first, second, reject] : questions) {
    SCOPED_TRACE(what);
    rig.player.PressKey(Key::D);
    asks();
    EXPECT_TRUE(rig.Sees(first));
    asksOtherwise();
    EXPECT_TRUE(rig.Sees(second) && !rig.Sees(first));
    rig.OpenQuestion();
    rig.Tap(reject);
    EXPECT_FALSE(rig.Sees(".screen-question"));
  }

  rig.Ask("invite-party");
  rig.Tap("#party-invitation-accept");
  rig.Command("party-vote 3");
  EXPECT_TRUE(rig.Sees(".screen-question"));
  rig.Receive(packets::PartyVoteResult(false, 0));
  EXPECT_FALSE(rig.Sees(".screen-question")) << "the others have decided";
}

TEST(Questions, OfAFriendOpenAlsoForWhoIdlesInTheirWindow) {
  WindowRig rig({}, 2);
  rig.Open(GameWindowKind::Friends);
  rig.Tap("#friends-open-1");
  rig.Ask("invite-friend Бруно");
  EXPECT_TRUE(rig.Sees("#friends-invite-reject") && !rig.Sees(".screen-question"));
}

// As after a pause of the app.
TEST(Questions, ThatArriveTooLateAreNeitherShownNorTold) {
  WindowRig rig;
  for (const char* question : {"39 'Эйра' 03000000", "fe 4d00 'Эйра' 00000000"}) {
    SCOPED_TRACE(question);
    rig.windows.Apply({support::FromHex(question), 0, 20});
    EXPECT_FALSE(rig.windows.IsOpen());
    rig.Settle();
    EXPECT_FALSE(rig.Sees("Эйра") || rig.Sees("Приглашает вас в группу") || rig.Sees(".screen-question"));
  }
  EXPECT_THAT(rig.Sent("43"), ElementsAre("4300000000"));
}

TEST(PartyInvitation, LeavesThePartyWindowToWhoHasOpenedIt) {
  WindowRig rig;
  rig.Ask("invite-party");
  for (const GameWindowKind kind : {GameWindowKind::Chat, GameWindowKind::Party}) {
    rig.player.PressKey(Key::D);
    rig.Open(kind);
  }
  EXPECT_TRUE(rig.Sees("#party-incoming-invitation"));
  rig.Advance(16);
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Party);
}

TEST(Questions, AboutTheLootCloseTheirWindowWhenNobodyAnswers) {
  WindowRig rig({}, 2);
  rig.Ask("invite-party");
  rig.Tap("#party-invitation-accept");
  rig.Open(GameWindowKind::Chat);
  rig.Ask("party-vote 3");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Party);
  rig.Advance(31);
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Chat);
}

TEST(Questions, AreOnlyToldBehindThatOfAClan) {
  WindowRig rig({}, 2);
  rig.Open(GameWindowKind::Chat);
  rig.Ask("invite-clan");
  EXPECT_TRUE(rig.Sees("#clan-invitation"));
  rig.Ask("invite-party");
  EXPECT_TRUE(rig.Sees(".screen-question") && !rig.Sees("#party-invitation"));
}

}  // namespace
}  // namespace orvessa
