/*
 * Plays through the usual lobby: choosing, entering, creating, deleting and restoring characters,
 * and answering the server's questions. Scripts and touches drive the real window while sandbox
 * servers reply, and a test can make the next reply a failure. Results are read from the elements,
 * from the panel and session, and from the characters the servers hold. The entry tests put their
 * own function in place of the entering, so they can count the attempts and decide when one ends.
 */
#include <gmock/gmock.h>

#include "lobby_rig.h"
#include "measure/load_profiler.h"
#include "runtime/socket.h"
#include "state/lobby/character_selection_prompt.h"
#include "support/allocations.h"
#include "support/client/careful_player.h"
#include "support/engine/pictures.h"

namespace orvessa {
namespace {

using View = CharacterLobbyPanel::View;

// Counts the entries that the lobby asks for, instead of entering.
class EntryTest : public testing::Test, public LobbyRig {
 protected:
  EntryTest() {
    // Replaced after the base has signed in. The panel waits on the task returned here, so a test
    // that assigns `outcome` decides how long an entry lasts and how it ends.
    panel.enterCharacterRow = [this](auto, auto, int, int slot) {
      entered.push_back(slot);
      return outcome;
    };
  }

  std::vector<int> entered;
  // Finished from the start, so that an entry leaves the lobby free for the next one at once.
  Task<> outcome = Task<>::Done();
};

TEST(Lobby, ThePortraitFollowsTheChoiceAndGoesWithTheLobby) {
  LobbyRig rig;
  const CharacterPreview& preview = rig.features.preview;
  EXPECT_TRUE(rig.Sees("Персонажи · 5 / 7") && rig.Sees("Мирта Lv: 76"));
  EXPECT_FALSE(rig.Sees("Выбери персонажа"));
  rig.Until([&] { return preview.Model() == "character-fmagic"; });

  rig.player.Tap(rig.RowOf(1));
  EXPECT_TRUE(rig.player.Get(rig.RowOf(1))->HasClass("selected"));
  rig.Until([&] { return preview.Model() == "character-mdwarf"; });
  rig.player.Frame();
  EXPECT_TRUE(rig.player.Get<ui::Image>("#lobby-portrait-image")->HasPicture());

  // The area is measured before the rebuild, and the moves are given as places, so the drag does
  // not depend on the element it began on.
  const Rect area = rig.player.Get("#lobby-portrait-drag")->PanelRect();
  rig.player.Press(area.Center());
  rig.features.ui.toolkitDirty = true;  // the drag continues when the window is rebuilt
  rig.player.Frame();
  rig.player.Move(area.Center() + Vec2(area.width / 4, 0));
  rig.player.Release();
  EXPECT_NEAR(preview.Rotation(), 135, 0.1);

  rig.player.Tap("#lobby-close");
  // Closing the lobby must drop the session and the portrait's texture together.
  EXPECT_FALSE(rig.client.session || preview.Texture());
  EXPECT_EQ(rig.client.message, "Выход из выбора персонажей");
}

TEST_F(EntryTest, OnlyTwoQuickTapsOfOneKindOnOneRowEnter) {
  const std::string row = RowOf(1);
  const auto held = [&](double seconds) {
    player.Press(row);
    player.Wait(seconds);
    player.Release();
  };
  const auto dragged = [&] {
    player.Press(row);
    // A shift of 11 is enough to turn the press into a drag.
    player.Move(player.Get(row)->PanelRect().Center() + Vec2(11, 0));
    player.Release();
  };
  const auto key = [&] {
    player.Get(row)->Focus();
    player.PressKey(Key::Enter);
  };
  const struct {
    const char* second;
    std::function<void()> act;
    // Each act follows one plain tap on row 1, and this tells whether the pair enters. The limit
    // for the second tap lies between 0.3 and 0.4 seconds of holding.
    bool enters;
  } cases[] = {
      {"a quick tap", [&] { held(0.3); }, true},
      {"a late tap", [&] { held(0.4); }, false},
      {"a drag", dragged, false},
      {"a key", key, false},
      {"another row", [&] { player.Tap(RowOf(2)); }, false},
  };
  for (const auto& [second, act, enters] : cases) {
    entered.clear();
    // Long enough that the tap of the previous case cannot pair with the next one.
    player.Wait(1);
    player.Tap(row);
    act();
    EXPECT_EQ(entered, enters ? std::vector{1} : std::vector<int>{}) << second;
  }

  held(0.7);
  // The last case above left row 2 selected. Had the long press counted as a tap, row 1 would be
  // selected now, so that case has to stay last.
  EXPECT_EQ(client.selected, 2) << "a long press is no tap";
  // Two keys do enter: in the table the key failed only because a tap came before it.
  key();
  key();
  EXPECT_EQ(entered, std::vector{1});
  player.Tap(RowOf(4));
  player.Tap(RowOf(4));
  EXPECT_EQ(entered.size(), 1u) << "who is being deleted does not enter";
}

TEST_F(EntryTest, WhileOneEntersNothingElseStartsAndAFailureIsShown) {
  // The entry stays pending until the test answers it, which holds the lobby in its busy state.
  TaskSource<> answer;
  outcome = answer.Task();
  LookAtScreen(player);
  player.Tap(".lobby-enter");
  EXPECT_FALSE(Enabled(".lobby-enter") || Enabled("#lobby-create") || Enabled("#lobby-delete") || Enabled(RowOf(1)));
  answer.SetError(std::make_exception_ptr(IoError("Нет места")));
  Play("see Нет места");
  EXPECT_TRUE(Enabled(".lobby-enter"));

  // A fresh source is needed, since the first one has already failed.
  answer = {};
  outcome = answer.Task();
  LookAtScreen(player);
  player.Tap(".lobby-enter");
  player.Tap("#lobby-close");
  SignIn();
  // The error belongs to an entry begun in the lobby that was closed. It arrives after the new
  // sign-in and must not appear there.
  answer.SetError(std::make_exception_ptr(IoError("Слишком поздно")));
  player.Wait(0.1);
  EXPECT_EQ(panel.Notice(), "");
  outcome.Ignore();
}

TEST_F(EntryTest, ARowOfAnOlderListLeadsNowhere) {
  const Snapshot<CharacterLobby> before = client.session->Lobby();
  // The row is made from the list before the refresh. Its character is still there afterwards, but
  // the row belongs to the older list, so entering with it must be ignored.
  const CharacterLobbyPanel::Row row = panel.RowOf(*before, before->Slots()->at(1));
  const Task<> refreshing = client.session->RefreshCharacters();
  Until([&] { return refreshing.IsCompleted(); });
  panel.EnterRow(row).Detach();
  EXPECT_THAT(entered, testing::IsEmpty());
}

TEST(Lobby, ACharacterIsCreatedAsChosenOnceItsNameIsAccepted) {
  LobbyRig rig;
  rig.Play("tap #lobby-create\n tap #lobby-create-confirm\n see от 1 до 16");
  // Spaces are dropped and the rest is cut at 16 letters: the 18 letters typed lose their last
  // two.
  rig.Play("tap #lobby-name\n text Анна Мария Луиза Кара\n frames 1");
  EXPECT_EQ(rig.panel.name, "АннаМарияЛуизаКа");
  // Without its space the name equals that of an existing character, so the server's refusal is
  // what shows here.
  rig.Play("key Control+A\n text Мир та\n tap #lobby-create-confirm\n see Это имя уже занято.");
  EXPECT_EQ(rig.panel.name, "Мирта");
  // One more letter makes the name free. Each of the four choices is stepped once from its start,
  // which gives the race, class, sex and face compared below.
  rig.Play(
      "tap #lobby-name\n key End\n text н\n tap #lobby-race\n tap #lobby-class\n tap #lobby-sex\n tap #lobby-face");
  rig.Until([&] { return rig.features.preview.Model() == "character-felf"; });
  rig.Play("tap #lobby-create-confirm\n see Персонажи · 6 / 7\n frames 3");

  const CharacterSlot made = rig.servers.Characters().back();
  EXPECT_EQ(std::tuple(made.name, made.race, made.classId, made.sex, made.face), std::tuple("Миртан", 1, 25, 1, 1));
  EXPECT_EQ(rig.player.Text(".lobby-character-name.selected"), "Миртан Lv: 1");

  rig.Play(
      "tap #lobby-create\n tap #lobby-name\n text Лиора\n tap #lobby-create-confirm\n see занято\n tap #lobby-close");
  rig.Play("see Персонажи");
  EXPECT_FALSE(rig.Sees("занято")) << "the form's words leave with it";
}

TEST(Lobby, ADeletionIsConfirmedCountsDownAndCanBeTakenBack) {
  LobbyRig rig;
  rig.Play("tap #lobby-delete\n see удалить персонажа «Мирта»?\n tap #lobby-delete-cancel\n see Персонажи");
  // The cancelled question must not have reached the server at all.
  EXPECT_EQ(rig.servers.Reached(SandboxStep::Delete), 0);

  // The fault is used up by one deletion: the same taps succeed right after it.
  rig.servers.Fail(SandboxStep::Delete, SandboxFault::Refuse(2));
  rig.Play("tap #lobby-delete\n tap #lobby-delete-confirm\n see Персонажи\n see Сначала выйди из клана.");

  rig.Play("tap #lobby-delete\n tap #lobby-delete-confirm\n see Будет удалён через");
  EXPECT_GT(rig.servers.Characters()[0].deleteSeconds, 0);
  // While the deletion counts down, neither deleting nor entering is offered; restoring brings
  // entering back.
  EXPECT_FALSE(rig.Sees("#lobby-delete") || rig.Sees("Войти"));
  rig.Play("tap #lobby-restore\n see Войти");
  EXPECT_EQ(rig.servers.Characters()[0].deleteSeconds, 0);
}

TEST(Lobby, BackLeavesAFormAndAsksBeforeItLeavesTheList) {
  LobbyRig rig;
  // The same key closes the form here and, on the list, only raises the question whether to close
  // the game.
  rig.Play("tap #lobby-create\n see #lobby-name\n key Escape\n gone #lobby-name\n see #lobby-create");
  rig.Play("key Escape\n tap #close-game-cancel\n gone #close-game-cancel\n see .lobby-enter");
  EXPECT_EQ(rig.client.Stage(), SessionStage::Characters);
}

TEST(Lobby, OnALowScreenTheListMovesToWhatIsNew) {
  LobbyRig rig({}, {.width = 800, .height = 360});
  const auto untilInView = [&](const char* selector) {
    rig.Until([&] {
      const Ref<Element> wanted = rig.player.Root()->Find(selector);
      // Being in the tree is not enough: the element must also be what a touch at its centre would
      // hit, which fails while it is scrolled out of view or covered.
      return wanted && rig.player.GetPanel()->Pick(wanted->PanelRect().Center()) == wanted;
    });
  };
  rig.servers.Fail(SandboxStep::Delete, SandboxFault::Refuse(3));
  rig.Play("tap #lobby-delete\n tap #lobby-delete-confirm\n see Главу клана");
  untilInView(".lobby-notice");
  rig.Play("tap #lobby-create\n tap #lobby-name\n text Нова\n tap #lobby-create-confirm\n see Нова Lv");
  untilInView(".lobby-character-name.selected");
  // Repeated because every new visit has to scroll to the selected row, not only the one in which
  // the character was made.
  for (int visit = 0; visit < 2; ++visit) {
    rig.SignIn();
    untilInView(".lobby-character-name.selected");
  }
}

TEST(Lobby, AFingerOnARowScrollsTheListAndChoosesNobody) {
  LobbyRig rig({}, {.width = 800, .height = 360});
  const Vec2 from = rig.player.Get(rig.RowOf(2))->PanelRect().Center();
  // The finger goes down on row 2 and moves up by 60. The list must follow, the selection must
  // stay on row 0, and the pressed look must not remain.
  rig.player.Drag(from, from - Vec2(0, 60));
  EXPECT_LT(rig.player.Get(rig.RowOf(2))->PanelRect().Center().y, from.y);
  EXPECT_EQ(rig.client.selected, 0);
  EXPECT_FALSE(rig.Sees(".held"));
}

TEST(Lobby, TheListComesBackFromAQuestionAsItWas) {
  std::vector<CharacterSlot> many;
  // Six rows are more than a screen 360 high can show, so there is something to scroll.
  for (int level = 1; level <= 6; ++level) many.push_back(SandboxCharacter(Concat("Эхо", level), level));
  LobbyRig rig(AccountWith(many), {.width = 800, .height = 360});
  const auto place = [&] { return rig.player.Get(rig.RowOf(2))->PanelRect().Center(); };
  const Vec2 from = place();
  rig.player.Drag(from, from - Vec2(0, 60));
  // The list must have come to rest before its place is noted, as the later comparisons are exact.
  rig.player.Wait(1);
  const Vec2 scrolled = place();
  // Without real scrolling the comparisons below would hold for a list that simply starts at the
  // top again.
  ASSERT_LT(scrolled.y, from.y);
  rig.player.Tap("#lobby-delete");
  rig.player.Wait(1);
  rig.player.Tap("#lobby-delete-cancel");
  rig.player.Wait(1);
  EXPECT_EQ(place(), scrolled);
  // The server's answer would be shown in the list if it came later.
  rig.Play("tap #lobby-create\n see Выбери расу и класс\n key Escape\n gone #lobby-name\n see #lobby-create");
  rig.player.Wait(1);
  EXPECT_EQ(place(), scrolled);
}

TEST(Lobby, OffersOnlyWhatIsPossible) {
  {
    LobbyRig rig(AccountWith({}));
    EXPECT_TRUE(rig.Sees("Создай первого персонажа") && rig.Enabled("#lobby-create"));
    EXPECT_FALSE(rig.Sees(".lobby-enter") || rig.Sees("#lobby-delete"));
  }
  {
    CharacterSlot banned = SandboxCharacter("Изгой", 12);
    banned.active = false;
    SandboxOptions full = AccountWith({banned});
    // With one slot and one character the account is full, so creating is barred as well as
    // entering and deleting.
    full.maximumSlots = 1;
    LobbyRig rig(full);
    EXPECT_TRUE(rig.Sees("Персонаж недоступен"));
    EXPECT_FALSE(rig.Enabled(".lobby-enter") || rig.Enabled("#lobby-delete") || rig.Enabled("#lobby-create"));
  }
  // Nothing here answers on this port, so the version check stays pending and entering stays
  // barred. It is declared before the rig and so outlives it.
  const Listener silent;
  LobbyRig rig({}, {.configureHost = [&](HostConfiguration& host) {
                 host.ConfigureGameDelivery(*Uri::Parse(Concat("https://127.0.0.1:", silent.Port(), "/")),
                                            EquipmentReleaseKeyRotation::Deployed().current, 31);
               }});
  EXPECT_FALSE(rig.Enabled(".lobby-enter") || rig.Enabled(rig.RowOf(0)));
  rig.Play("see Подготовка игровых файлов…\n tap #lobby-content-loading\n see Проверка версии ресурсов…");
}

TEST(Lobby, TheServersQuestionIsAnsweredOnceAndExpires) {
  ManualClock clock;
  LobbyRig rig({}, {.clock = &clock});
  // Goes straight to the session's selection, so that the server's reply alone decides whether a
  // question appears.
  rig.panel.enterCharacterRow = [](auto session, auto, int, int slot) { return session->SelectCharacter(slot); };
  const auto ask = [&](SandboxFault fault) {
    rig.Until([&] { return rig.panel.Showing() && rig.panel.Ready() && !rig.Sees(".lobby-prompt"); });
    rig.servers.Fail(SandboxStep::Select, std::move(fault));
    rig.Play("tap .lobby-enter\n see Вход на персонажа");
    rig.Until([&] { return rig.panel.Ready(); });
  };
  ask(SandboxFault::EntryNotice("Мир закрыт до утра"));
  rig.Play("see Мир закрыт до утра\n tap #lobby-prompt-dismiss\n see Выбери другого персонажа");

  ask(SandboxFault::StillInGame());
  rig.Play("see Подтверди отключение текущего сеанса");
  // After 31 seconds the confirmation has run out: the text changes and the button is disabled,
  // but the question can still be cancelled.
  clock.Advance(31);
  rig.Play("see Подтверждение устарело");
  EXPECT_FALSE(rig.Enabled("#lobby-prompt-confirm"));
  const auto prompt = rig.client.session->SelectionPrompt();
  // The same question is answered twice, as by a double press. The second answer must pass without
  // a notice.
  rig.panel.AnswerSelection(prompt, prompt->Cancel()).Detach();
  rig.panel.AnswerSelection(prompt, prompt->Cancel()).Detach();
  EXPECT_EQ(rig.panel.Notice(), "");

  ask(SandboxFault::StillInGame());
  rig.Play("tap #lobby-prompt-confirm");
  rig.Until([&] { return rig.client.Stage() != SessionStage::Characters; });
}

TEST(Lobby, AStillLobbyAllocatesNothing) {
  // Neither the countdown nor a frame that a busy machine holds up may count.
  ManualClock clock;
  LobbyRig rig({}, {.clock = &clock});
  LoadProfiler::Stop("test");
  // This character is being deleted, so the row carries a countdown, and the held clock keeps its
  // text from changing.
  rig.player.Tap(rig.RowOf(4));
  const CharacterPreview& preview = rig.features.preview;
  const auto loaded = [&] {
    return !preview.Loading() && !preview.Prewarming() && rig.features.templates.LoadsRunning() == 0;
  };
  rig.Until([&] { return preview.Model() == "character-morc"; });
  // Bodies are warmed up only once the portrait stands, so a frame must pass in which nothing more is asked for.
  for (bool still = false; !still; still = loaded()) {
    rig.Until(loaded);
    rig.player.Wait(10);  // of the game's time: fades and the refit of the portrait
  }
  // Counting begins only here, after the loading and warming up have settled.
  const support::Allocations allocations;
  rig.player.Wait(3);
  EXPECT_EQ(allocations.Count(), 0);
}

TEST(Lobby, TheCharacterStandsInTheHarbour) {
  LobbyRig rig({}, {.graphics = Graphics::Offscreen, .width = 800, .height = 360});
  rig.UntilPosed();
  rig.player.Frame();
  rig.Picture("lobby");
  // A point a little left of the portrait's centre, where the body is drawn. If hiding the
  // portrait changes the pixel there, the character was visible and not just the background.
  const Vec2 coat = rig.player.Get("#lobby-portrait-image")->PanelRect().Center() - Vec2(10, 0);
  const Pixel withBody = PixelAt(ScreenBitmap(), int(coat.x), int(coat.y));
  rig.player.Get("#lobby-portrait-image")->Show(false);
  rig.player.Frame();
  EXPECT_THAT(PixelAt(ScreenBitmap(), int(coat.x), int(coat.y)), testing::Not(IsAbout(withBody)));
}

TEST(Lobby, TheCrossOfANewCharacterPressedTwiceLeavesThePlayerSignedIn) {
  LobbyRig rig;
  rig.player.Tap("#lobby-create");
  rig.player.Wait(1.5);
  // The place is taken once, while the form is open. The list has a cross with the same name that
  // signs the player out, so a second press on this spot must not be taken for that one.
  const Vec2 cross = rig.player.Get("#lobby-close")->PanelRect().Center();
  for (int press = 0; press < 2; ++press) {
    rig.player.Tap(cross);
    rig.player.Wait(0.5);
    EXPECT_EQ(rig.panel.OpenView(), View::List);
  }
  EXPECT_TRUE(rig.client.session);
}

}  // namespace
}  // namespace orvessa
