/*
 * Cuts connections at different moments and checks whether the client comes back by itself or ends
 * on the sign-in screen. A cut in the world starts a recovery that signs in, selects the character
 * and loads the world again under an overlay. A refusal, a failed load, a second cut or the cancel
 * button ends it, and the session and the reconnector must then be gone. Holding the world, or
 * silencing a step on the server, keeps the recovery at a known point while a test acts.
 */
#include <SDL2/SDL.h>

#include "sign_in_stage.h"
#include "support/client/open_world.h"
#include "support/session/jumping_clock.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;

// The player is in the world as Дорн, on a phone.
struct ReconnectTest : testing::Test {
  ReconnectTest() {
    rig.engine.device.facts.isPhone = true;
    stage.ReachLobby();
    rig.Play("tap Дорн\ntap .lobby-enter");
    rig.Until([&] { return client.InWorld() && !client.busy; });
  }
  // Returns once the client has noticed the loss. A recovery may be over between two looks, so a
  // new session counts as well; holding the old one keeps its address from being used again.
  void Cut() {
    const std::shared_ptr<GameSession> old = client.session;
    stage.servers.CutConnections();
    rig.Until([&] { return client.reconnecting || client.session != old; });
  }
  // The state every ended recovery must leave behind. The server may see the connection close a
  // little later, so that part is waited for.
  void ExpectSignedOut() {
    rig.Play("see #auth-login\ngone #reconnect-overlay");
    EXPECT_FALSE(client.busy || client.reconnecting || stage.reconnect.Reconnector() || world.open);
    EXPECT_EQ(network.Calls().back(), "ReleaseSession");
    rig.Until([&] { return stage.servers.Connections() == 0; });
  }

  // The stage gets a pointer to this world, so the world is declared first and destroyed last.
  OpenWorld world;
  SignInStage stage{{.world = &world}};
  ClientRig& rig = stage.rig;
  ClientState& client = stage.client;
  // Put in place before the constructor's body signs in, so the session is already held through
  // the scripted network.
  ScriptedNetwork& network = PutScripted<ScriptedNetwork>(rig.engine.device.network);
};

TEST_F(ReconnectTest, ThePlayerComesBackAsOftenAsTheConnectionFails) {
  EXPECT_THAT(network.Calls(), ElementsAre("HoldSession"));
  client.host = "192.0.2.1";  // the host in the form no longer matters
  // The second round shows that one recovery leaves everything ready for another.
  for (int round = 0; round < 2; ++round) {
    world.held = true;
    stage.servers.Fail(SandboxStep::Credentials, SandboxFault::Silence());
    Cut();
    rig.Play("see Связь потеряна. Переподключение… попытка 1");
    // The first sign-in counts as one, so the attempt in round 0 is the second and the one in
    // round 1 the third.
    rig.Until([&] { return stage.servers.Reached(SandboxStep::Credentials) == round + 2; });
    EXPECT_TRUE(world.open && client.busy && !rig.Sees(".auth-window") && stage.Notice().empty());
    stage.servers.Resume();
    rig.Play("see Соединение восстановлено. Загрузка мира…");
    world.held = false;
    rig.Play("gone #reconnect-overlay");
    EXPECT_TRUE(client.InWorld() && !client.busy);
    EXPECT_EQ(client.stores.world.Player()->name, "Дорн");
  }
  EXPECT_EQ(rig.log.Count(TestPassword), 0);
}

TEST_F(ReconnectTest, ARefusalEndsOnTheSignInScreenWithoutThePassword) {
  stage.servers.Fail(SandboxStep::Credentials, SandboxFault::Refuse(3));
  Cut();
  ExpectSignedOut();
  EXPECT_FALSE(client.session);
  EXPECT_THAT(stage.Notice(), testing::AllOf(StartsWith("Связь потеряна. "), EndsWith(" Войди снова.")));
}

TEST_F(ReconnectTest, AWorldThatDoesNotLoadAgainLeavesNoSession) {
  // Set when the world is already open, so it strikes the loading during the recovery.
  world.failure = std::make_exception_ptr(IoError("Карта не читается"));
  Cut();
  ExpectSignedOut();
  EXPECT_FALSE(client.session);
  EXPECT_THAT(stage.Notice(), testing::HasSubstr("Карта не читается"));
}

TEST_F(ReconnectTest, TheOverlaySaysWhenTheNextAttemptComes) {
  rig.features.document.toolkit.ShowTooltip("Меч", "Острый", rig.features.document.safe);
  rig.Play("see .tooltip");
  // Failing every time, and not just once, brings the overlay to the pause between two attempts.
  stage.servers.Fail(SandboxStep::Credentials, SandboxFault::Cut(), SandboxServers::Always);
  Cut();
  EXPECT_FALSE(rig.Sees(".tooltip"));
  rig.Play("see Повтор через");
}

TEST_F(ReconnectTest, ASecondFailureWhileTheWorldLoadsEndsTheRecovery) {
  world.held = true;
  Cut();
  // The first opening was the entry and the second belongs to the recovery, so the next cut falls
  // into that loading.
  rig.Until([&] { return world.openings == 2; });
  stage.servers.CutConnections();
  ExpectSignedOut();
  rig.Until([&] { return !client.session; });
  EXPECT_NE(stage.Notice(), "");
}

TEST_F(ReconnectTest, TheButtonLeavesDuringAnAttemptUnlessItCameUnderThePress) {
  stage.servers.Fail(SandboxStep::Select, SandboxFault::Silence());
  Cut();
  rig.Until([&] { return rig.Sees("#reconnect-cancel"); });
  // Presses the button the moment it appears. Such a press may have been meant for what was there
  // before, so it is ignored and the recovery goes on.
  rig.player.Tap("#reconnect-cancel");
  EXPECT_TRUE(client.reconnecting);
  // One selection came from the entry and the second from this attempt, which now hangs without an
  // answer.
  rig.Until([&] { return stage.servers.Reached(SandboxStep::Select) == 2; });
  rig.Play("tap #reconnect-cancel");
  stage.servers.Resume();
  ExpectSignedOut();
  EXPECT_FALSE(client.session);
  EXPECT_EQ(stage.Notice(), "Переподключение отменено");
}

TEST_F(ReconnectTest, TheButtonLeavesWhileTheWorldLoads) {
  world.held = true;
  Cut();
  rig.Play("see Загрузка мира…\ntap #reconnect-cancel");
  ExpectSignedOut();
  EXPECT_EQ(stage.Notice(), "Переподключение отменено");
}

TEST_F(ReconnectTest, WhoIsSentAwayIsNotBroughtBack) {
  rig.features.document.toolkit.ShowTooltip("Меч", "Острый", rig.features.document.safe);
  rig.Play("see .tooltip");
  stage.servers.Kick();
  ExpectSignedOut();
  EXPECT_FALSE(rig.Sees(".tooltip"));
  // Only the first sign-in has reached the server: being kicked does not start a recovery.
  EXPECT_EQ(stage.servers.Reached(SandboxStep::Credentials), 1);
}

TEST(Reconnect, AVisitToTheSandboxOutlastsALostConnection) {
  OpenWorld world;
  ClientRig rig({.world = &world});
  SandboxEntry& sandbox = rig.features.sandbox;
  rig.Until([&] { return rig.features.accounts.IsIdle(); });
  sandbox.Enter();
  rig.Play("tap .lobby-enter");
  rig.Until([&] { return rig.client.InWorld() && !rig.client.busy; });
  const std::shared_ptr<GameSession> old = rig.client.session;
  sandbox.Servers()->CutConnections();
  // A different session alone is not enough, since the world still has to load before the visit
  // goes on.
  rig.Until([&] { return rig.client.session != old && rig.client.InWorld() && !rig.client.busy; });
  EXPECT_TRUE(sandbox.IsVisited());
}

TEST(Reconnect, AFailureInTheLobbyKeepsTheLoginAndTheSavedAccount) {
  SignInStage stage;
  stage.ReachLobby();
  stage.servers.CutConnections();
  stage.rig.Play("see #auth-login\nsee #auth-notice-text");
  stage.Settle();
  // Outside the world no recovery is started. The login stays in the form, and the saved account
  // can still be used to enter.
  EXPECT_FALSE(stage.client.reconnecting || stage.reconnect.Reconnector());
  EXPECT_EQ(stage.Field("#auth-login"), "mirta");
  stage.rig.Play("tap Аккаунты\ntap .auth-account-enter");
  AwaitLobby(stage.rig);
}

TEST(Reconnect, HalfAnHourInTheBackgroundWipesThePassword) {
  static support::JumpingClock clock;  // a session's workers read it for a moment after its end
  SignInStage stage({.clock = &clock});
  stage.ReachLobby();
  // Each stay in the background is measured by itself. Two of 29 minutes add up to 58 and still
  // keep the reconnector, while a single one of 60 removes it.
  for (const auto [minutes, kept] : {std::pair(29, true), std::pair(29, true), std::pair(60, false)}) {
    stage.rig.app.Client().OnPause(true);
    clock.Advance(minutes * 60);
    stage.rig.app.Client().OnPause(false);
    EXPECT_EQ(stage.reconnect.Reconnector() != nullptr, kept) << minutes;
  }
  stage.Settle();
  EXPECT_EQ(stage.accounts.Saved().accounts.size(), 1u);
}

TEST(Reconnect, OnAPcNeitherAMinimisedWindowNorAnotherRouteCostsTheConnection) {
  static support::JumpingClock clock;
  OpenWorld world;
  SignInStage stage({.clock = &clock, .world = &world});
  ClientRig& rig = stage.rig;
  auto& network = PutScripted<ScriptedNetwork>(rig.engine.device.network);
  stage.ReachLobby();
  rig.Play("tap .lobby-enter");
  rig.Until([&] { return stage.client.InWorld(); });
  const std::shared_ptr<GameSession> session = stage.client.session;

  SDL_InitSubSystem(SDL_INIT_EVENTS);
  SDL_Event minimised{.window = {.type = SDL_WINDOWEVENT, .event = SDL_WINDOWEVENT_MINIMIZED}};
  SDL_PushEvent(&minimised);
  // Lets the client read the event before the event subsystem is shut down again.
  rig.player.Frame();
  SDL_QuitSubSystem(SDL_INIT_EVENTS);
  clock.Advance(3600);
  for (const int reachable : {NetworkWatch::NoNetwork, NetworkWatch::Local}) {
    network.ChangeTo(reachable);
    // Each ping follows a look at the state of the connection.
    const int pings = stage.servers.Reached(SandboxStep::Ping);
    rig.Until([&] {
      clock.Advance(1);
      rig.Settle();
      // Waits for two more pings. The first may belong to a look from before the network changed;
      // the second follows one made after it.
      return stage.servers.Reached(SandboxStep::Ping) > pings + 1;
    });
    EXPECT_FALSE(session->ConnectionUnstable());
  }
  // It has to be the same session, as a quick recovery would also end in the world.
  EXPECT_TRUE(stage.client.session == session && stage.client.InWorld() && !stage.client.applicationPaused);
}

TEST(Reconnect, AfterAnHourAwayFromTheWorldTheSavedCharacterIsOneTapAway) {
  static support::JumpingClock clock;
  OpenWorld world;
  SignInStage stage({.clock = &clock, .world = &world});
  ClientRig& rig = stage.rig;
  stage.ReachLobby();
  rig.Play("tap .lobby-enter");
  rig.Until([&] { return stage.client.InWorld(); });

  rig.engine.SetPaused(true);
  // The clock may move only after the client has noticed the pause, or the hour would not count as
  // time away.
  rig.Until([&] { return stage.client.applicationPaused; });
  clock.Advance(3600);
  // The monitor may have been between two of its waits.
  rig.Until([&] {
    clock.Advance(1);
    // The session ends while the client is still paused, not on its return.
    return stage.client.Stage() != SessionStage::InWorld;
  });
  rig.engine.SetPaused(false);
  rig.Play("see свёрнута больше 30 минут");
  EXPECT_FALSE(stage.client.reconnecting || stage.reconnect.Reconnector());
  EXPECT_EQ(stage.Field("#auth-login"), "mirta");

  // The old connection has to be gone before the saved account signs in again.
  rig.Until([&] { return stage.servers.Connections() == 0; });
  rig.Play("tap Аккаунты\ntap " + stage.SavedRow(0));
  rig.Until([&] { return stage.client.InWorld(); });
}

}  // namespace
}  // namespace orvessa
