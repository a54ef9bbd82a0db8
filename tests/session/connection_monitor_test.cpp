/*
 * Puts a session into the world, moves a manual clock, and checks when a connection notice
 * appears, when the session fails and whether that failure is recoverable. Time passes second by
 * second, and after each step the test waits for the session to settle, so that a limit can be
 * pinned to one second. The last test checks the cached reading of the device's network without a
 * session.
 */
#include "scripted_server.h"
#include "session/device_network_watch.h"

namespace orvessa {
namespace {

const std::string Silent = "Связь нестабильна. Ожидаем ответ сервера…";
const std::string Lost = "Игровой сервер не отвечает на проверку соединения. Переподключение…";

class Monitor : public SessionTest {
 protected:
  Monitor() {
    session->SetNetworkChanges(network);
    ReachWorld();
  }

  // Each second is settled before the next begins. A failed session need not have a timer left, so
  // its stage ends the wait as well.
  void Tick(int seconds = 1) {
    for (int i = 0; i < seconds; ++i) {
      clock.Advance(1);
      WaitUntil([&] { return clock.Timers() == 1 || session->Stage() == SessionStage::Failed; });
    }
  }

  // Emptying the queue lets the next call wait for exactly one event again.
  void Hear(Bytes packet = {0x4A}) {
    server->Send(std::move(packet));
    WaitForEvents(1);
    TakeEvents();
  }

  const std::shared_ptr<ScriptedNetwork> network = std::make_shared<ScriptedNetwork>();
};

TEST_F(Monitor, WarnsOfSilenceAndThenGivesUp) {
  Tick(7);
  EXPECT_FALSE(session->ConnectionUnstable());
  Tick();
  EXPECT_EQ(session->ConnectionNotice(), Silent);
  Hear();
  EXPECT_FALSE(session->ConnectionUnstable());

  // The packet restarted the count: 14 further seconds of silence are borne, the 15th ends the
  // session.
  Tick(14);
  EXPECT_EQ(session->Stage(), SessionStage::InWorld);
  Tick();
  EXPECT_EQ(Failure(), Lost);
  EXPECT_TRUE(session->Recoverable());
  EXPECT_EQ(session->ConnectionNotice(), std::nullopt);
}

TEST_F(Monitor, MeasuresFromTheFirstUnansweredPing) {
  Hear({0xD9});
  EXPECT_EQ(session->RoundTripMilliseconds(), -1);
  for (int i = 0; i < 2; ++i) {
    Tick(5);
    EXPECT_EQ(Hex(server->Receive()), "b1");
  }
  // The pings left at 5 s and 10 s. The answer at 10.25 s is measured from the first, hence 5250
  // ms; the one at 10.5 s finds nothing left to measure and changes nothing.
  for (int i = 0; i < 2; ++i) {
    clock.Advance(0.25);
    Hear({0xD9});
    EXPECT_EQ(session->RoundTripMilliseconds(), 5250);
  }
}

TEST_F(Monitor, TheTimeInTheLobbyIsNoLatency) {
  Tick(5);
  EXPECT_EQ(Hex(server->Receive()), "b1");
  const Task<bool> returned = session->ReturnToCharacters();
  server->Answer(ScriptedServer::CharacterList());
  Await(returned);
  clock.Advance(0.5);
  ReachWorld();
  // This answer belongs to a ping sent before the lobby, so it must not yield a time.
  Hear({0xD9});
  EXPECT_EQ(session->RoundTripMilliseconds(), -1);
}

TEST_F(Monitor, GivesUpAServerThatTalksButDoesNotListen) {
  Clog().Detach();
  // A packet each second keeps the 15-second limit from falling due, so the failure at 20 seconds
  // has to come from another one.
  for (int second = 1; second < 20; ++second) {
    Tick();
    Hear();
  }
  Tick();
  EXPECT_EQ(Failure(), Lost);
}

TEST_F(Monitor, DoesNotBlameTheServerForOurOwnBacklog) {
  for (int i = 0; i < 600; ++i) server->Send({0x4A});
  WaitUntil([&] { return session->ConnectionDiagnostics().find("received=514 ") != std::string::npos; });
  Tick(40);
  EXPECT_EQ(session->Stage(), SessionStage::InWorld);
  std::size_t taken = 0;
  // Each poll empties the queue and so lets the receiver go on; the sum shows that no packet was
  // lost.
  WaitUntil([&] { return (taken += TakeEvents().size()) == 600; });
}

TEST_F(Monitor, FollowsTheDevicesNetwork) {
  network->connected = false;
  Tick();
  EXPECT_EQ(session->ConnectionNotice(), "Нет сети. Ожидаем подключение…");
  // After eight seconds in all, the server's silence takes precedence over the missing network.
  Tick(7);
  EXPECT_EQ(session->ConnectionNotice(), Silent);
  ++network->generation;
  Tick();
  EXPECT_EQ(Failure(), "Сеть устройства сменилась. Переподключение…");
  EXPECT_TRUE(session->Recoverable());
}

TEST_F(Monitor, ForgivesSilenceAndANewNetworkInTheLobby) {
  const Task<bool> returned = session->ReturnToCharacters();
  server->Answer(ScriptedServer::CharacterList());
  Await(returned);
  Tick(20);
  ++network->generation;
  ReachWorld();
  Tick(7);
  EXPECT_EQ(session->Stage(), SessionStage::InWorld);
  EXPECT_FALSE(session->ConnectionUnstable());
}

TEST_F(Monitor, SurvivesTheDevicesSleepButNotHalfAnHourInTheBackground) {
  session->SetBackground(true);
  // One jump stands for a sleeping device. With the three ticks that follow it makes 1800 seconds,
  // the half hour.
  clock.Advance(1797);
  WaitUntil([&] { return clock.Timers() == 1; });
  Tick(2);
  EXPECT_EQ(session->Stage(), SessionStage::InWorld);
  EXPECT_EQ(Hex(server->Receive()), "b1");
  EXPECT_THAT(Hex(server->Receive()), testing::StartsWith("d0000f"));
  Tick();
  EXPECT_EQ(Failure(), "Игра была свёрнута больше 30 минут, соединение закрыто.");
  EXPECT_FALSE(session->Recoverable());
}

TEST(DeviceNetworkWatch, AsksSeldomAndKeepsTheLastGoodAnswer) {
  ManualClock clock;
  int queries = 0, closes = 0;
  bool broken = false;
  DeviceNetworkWatch watch({.generation = [&] { return ++queries; },
                            .connected = [&] { return broken ? throw IoError("gone") : false; },
                            .close = [&] { ++closes; }},
                           clock);
  EXPECT_EQ(watch.Generation(), 1);
  clock.Advance(0.05);
  EXPECT_FALSE(watch.Connected());
  clock.Advance(0.07);
  EXPECT_EQ(watch.Generation(), 2);

  broken = true;
  clock.Advance(1);
  // The generation was read as 3 before the other question threw, so the whole reading is
  // discarded. The repeated call and the one after disposal ask nothing, which leaves the count at
  // 3.
  EXPECT_EQ(watch.Generation(), 2);
  EXPECT_EQ(watch.Generation(), 2);
  watch.Dispose();
  watch.Dispose();
  clock.Advance(1);
  watch.Generation();
  EXPECT_EQ(queries, 3);
  EXPECT_EQ(closes, 1);
}

}  // namespace
}  // namespace orvessa
