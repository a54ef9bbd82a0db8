/*
 * Lets a reconnector log in again against a scripted server, with time moved by hand. A run makes
 * attempt after attempt with growing pauses between them until a character is selected, a final
 * refusal arrives or the budget of 90 seconds would be exceeded. The reconnector needs both
 * credentials and a bound character before it may run, and a failed run wipes the credentials.
 * Tests must wait for a pause to begin before moving the clock, since attempts run on their own.
 */
#include "scripted_server.h"
#include "session/session_errors.h"
#include "session/session_reconnector.h"

namespace orvessa {
namespace {

using Server = ScriptedServer;

class Reconnector : public SessionTest {
 protected:
  Reconnector() {
    reconnector->SetNetwork(network);
    Arm();
  }

  // Needed again after each failure or wipe, because the credentials are gone by then.
  void Arm() {
    reconnector->Remember("Player", Secret("PassWord"));
    reconnector->Bind(Server::WorldId, Server::HeroId);
  }

  // Returns the reconnector's notice, once the first of its short waits has begun.
  std::string WaitForPause() {
    // A pause is slept in slices shorter than 0.2 seconds, so a new network can be noticed in
    // between. Such a short wait therefore tells a pause from the longer limits of an attempt.
    WaitUntil([&] { return clock.NewestWait() > 0 && clock.NewestWait() < 0.2; });
    return *reconnector->Notice();
  }

  void SitOutPause(double seconds) {
    EXPECT_EQ(WaitForPause(), Concat("Связь потеряна. Повтор через ", seconds, " с…"));
    // Read while the pause lasts, so that the next attempt is sure to raise the number.
    const int attempts = reconnector->Attempts();
    clock.Advance(seconds);
    WaitUntil([&] { return reconnector->Attempts() > attempts; });
  }

  void ExpectFailure(Task<ReconnectResult> run, const std::string& message) {
    EXPECT_ANY_THROW(Await(run));
    EXPECT_EQ(reconnector->FailureMessage(), message);
    EXPECT_EQ(reconnector->State(), ReconnectState::Failed);
    EXPECT_FALSE(reconnector->HasCredentials());
  }

  std::atomic<bool> hasRoute = true;
  const std::shared_ptr<ScriptedNetwork> network = std::make_shared<ScriptedNetwork>();
  const std::shared_ptr<SessionReconnector> reconnector = std::make_shared<SessionReconnector>(
      [this](CancelToken) {
        // An empty route makes the attempt fail before any connection, which lets a test run
        // through the pauses alone.
        return Task<ReconnectRoute>::Done(hasRoute ? ReconnectRoute{server, "host.invalid", 1} : ReconnectRoute{});
      },
      clock);
};

TEST_F(Reconnector, BringsALostSessionBackThroughTheServersQuestion) {
  ReachWorld();
  clock.Advance(8);
  WaitUntil([&] { return session->ConnectionUnstable(); });
  reconnector->Observe(session.get());
  EXPECT_EQ(reconnector->State(), ReconnectState::Unstable);
  EXPECT_EQ(reconnector->Notice(), session->ConnectionNotice());
  // A session that is merely unstable may still recover by itself; only its failure calls for a
  // reconnect.
  EXPECT_FALSE(reconnector->ShouldRecover(session.get()));
  server->Receive();
  server->Hang();
  Failure();
  ASSERT_TRUE(reconnector->ShouldRecover(session.get()));

  const Task<ReconnectResult> run = reconnector->Reconnect();
  EXPECT_FALSE(reconnector->ShouldRecover(session.get()));
  EXPECT_EQ(Thrown([&] { Await(reconnector->Reconnect()); }), "InvalidOperationError: Reconnect already running");
  server->Play(3);
  // The first attempt ends at a world that is down, the second at a notice without actions. Both
  // are worth repeating, with pauses of 0.5 and then 1 second.
  server->ListWorlds(/*up=*/false);
  SitOutPause(0.5);
  EXPECT_EQ(reconnector->Notice(), "Связь потеряна. Переподключение… попытка 2");
  server->Play(7);
  server->Answer(Server::Prompt(false));
  SitOutPause(1);
  server->Play(7);
  // This prompt can be confirmed, and the reconnector does so without asking the player.
  server->Answer(Server::Prompt(true));
  server->Answer({0x0B, 0x42});

  const ReconnectResult result = Await(run);
  EXPECT_EQ(Hex(result.selected), "0b42");
  EXPECT_EQ(result.attempts, 3);
  EXPECT_EQ(reconnector->State(), ReconnectState::Online);
  EXPECT_TRUE(reconnector->Armed());
  // The result is a new session with its character already selected, so only the entry is left to
  // do.
  session = result.session;
  ReachWorld();
}

TEST_F(Reconnector, DoesNotRepeatWhatCannotChange) {
  Task<ReconnectResult> run = reconnector->Reconnect();
  server->Play(2);
  server->Answer({0x01, 3});
  // No pause is waited out here: a wrong password ends the run at the first attempt, as does the
  // pending deletion below.
  ExpectFailure(run, "Неверный логин или пароль.");
  EXPECT_EQ(Thrown([&] { Await(reconnector->Reconnect()); }), "InvalidOperationError: Reconnect is not armed");

  Arm();
  run = reconnector->Reconnect();
  server->Play(6);
  server->ListCharacters({{Server::HeroId, 60}, {502, 0}});
  ExpectFailure(run, "Персонаж больше недоступен для входа");
}

TEST_F(Reconnector, StopsBeforeAPauseThatWouldOverrunItsBudget) {
  hasRoute = false;
  const Task<ReconnectResult> run = reconnector->Reconnect();
  // The pauses double up to 8 seconds: 7.5 and ten times 8 make 87.5. Another 8 would end at 95.5,
  // beyond the 90, so the run stops without waiting. The first attempt and one after each of the
  // 14 pauses make 15.
  for (const double pause : {0.5, 1.0, 2.0, 4.0}) SitOutPause(pause);
  for (int i = 0; i < 10; ++i) SitOutPause(8);
  ExpectFailure(run, "Не удалось восстановить соединение за 90 секунд: Reconnect route unavailable");
  EXPECT_EQ(reconnector->Attempts(), 15);
}

TEST_F(Reconnector, GoesOnAfterTheLidWasClosedForAWhile) {
  hasRoute = false;
  const Task<ReconnectResult> run = reconnector->Reconnect();
  WaitForPause();
  // The jump falls into the first pause of half a second. If its 600 seconds counted in full, the
  // budget would be gone; instead the usual series of pauses follows.
  clock.Advance(600);
  WaitUntil([&] { return reconnector->Attempts() > 1; });
  for (const double pause : {1.0, 2.0, 4.0}) SitOutPause(pause);
  for (int i = 0; i < 10; ++i) SitOutPause(8);
  ExpectFailure(run, "Не удалось восстановить соединение за 90 секунд: Reconnect route unavailable");
}

TEST_F(Reconnector, SaysInThePlayersWordsThatTheServerStayedSilent) {
  const Task<ReconnectResult> run = reconnector->Reconnect();
  // Four attempts of 20 seconds and 7.5 seconds of pauses make 87.5, so a fifth attempt still
  // starts. The zero marks that no pause follows it.
  for (const double pause : {0.5, 1.0, 2.0, 4.0, 0.0}) {
    server->Greet();
    server->Receive();
    clock.Advance(20);
    if (pause > 0) SitOutPause(pause);
  }
  ExpectFailure(run,
                "Не удалось восстановить соединение за 90 секунд: Превышено время подключения. Попробуй войти снова.");
}

TEST_F(Reconnector, BreaksOffASlowAttemptAndCutsAPauseShortForANewNetwork) {
  const Task<ReconnectResult> run = reconnector->Reconnect();
  server->Play(3);
  // Neither 19 nor 11 seconds reach the 20 of a silent server, but together they make 30, and the
  // attempt as a whole is broken off.
  clock.Advance(19);
  server->ListWorlds();
  server->AllowPlay();
  server->Receive();
  clock.Advance(11);
  EXPECT_THROW(server->Receive(), EndOfStreamError);

  WaitForPause();
  ++network->generation;
  // Only a tenth of the half-second pause has passed; the changed generation starts the second
  // attempt early.
  clock.Advance(0.1);
  server->Play(8);
  EXPECT_EQ(Await(run).attempts, 2);
}

TEST_F(Reconnector, ACancelInsideAnAttemptIsToldAsOne) {
  const CancelSource cancel;
  const Task<ReconnectResult> run = reconnector->Reconnect(cancel.Token());
  server->Play(2);
  cancel.Cancel();
  ExpectFailure(run, "Переподключение отменено");
}

TEST_F(Reconnector, ARunThatWasOvertakenLeavesItsSuccessorAlone) {
  const Task<ReconnectResult> first = reconnector->Reconnect();
  server->Play(2);
  reconnector->Wipe();
  Arm();
  const Task<ReconnectResult> second = reconnector->Reconnect();
  // The first run has ended when this returns, so the checks below would show it if it had written
  // its own failure over the second run's state.
  EXPECT_THROW(Await(first), CancelledError);
  EXPECT_EQ(reconnector->State(), ReconnectState::Reconnecting);
  EXPECT_EQ(reconnector->FailureMessage(), std::nullopt);
  server->Play(8);
  EXPECT_EQ(Await(second).attempts, 1);
}

}  // namespace
}  // namespace orvessa
