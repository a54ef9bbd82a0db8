/*
 * Breaks a sign-in or a stay in the world at a chosen step, then checks the text the player is
 * shown and whether the client comes back by itself. Check does this for lists of failures: it
 * arms the fault, starts Journey, waits for the step, moves the stage's clock and compares the
 * text. ExpectBack and ExpectStopped then tell the two outcomes apart.
 */
#include "sandbox_stage.h"

namespace orvessa {
namespace {

using namespace testing;
using Fault = SandboxFault;
using Step = SandboxStep;

constexpr const char* Closed = "Соединение с сервером закрыто. Войди снова.";
constexpr const char* Broken = "Соединение с игровым сервером прервано. Войди снова.";
constexpr const char* TooSlow = "Превышено время подключения. Попробуй войти снова.";
constexpr const char* Unexpected = "Сервер прислал неожиданный ответ при входе. Попробуй войти снова.";
constexpr const char* InUse = "Аккаунт уже используется. Заверши предыдущий сеанс.";
constexpr const char* NotLetOut = "Сервер не подтвердил выход. Подключитесь заново.";
constexpr const char* LobbyTooSlow = "Сервер не завершил действие с персонажем за 25 секунд";

struct Failure {
  Step step;
  Fault fault;
  Matcher<std::string> text;
  double seconds = 0;  // until the client gives up
};

// Rests on the order of SandboxStep: Enter and whatever follows it count as in the world.
bool IsInWorld(Step step) { return step >= Step::Enter; }
// True when the connection is restored by itself. A player who was leaving the world is not put back into it.
bool IsMended(const Failure& failure) {
  // A cut at Ping is mended, while a cut at Return or a refusal at Ping is not.
  return IsInWorld(failure.step) && failure.step != Step::Return && failure.fault.kind != Fault::Kind::Refuse;
}

// Signs a player in and plays through every step up to `last`.
Task<> Journey(SandboxStage* stage, Step last) {
  // The stage must outlive the task, which keeps a pointer to it. Unless a fault ends it, the
  // journey goes on into the world for any step; the argument only decides whether the player
  // returns to the lobby.
  SandboxPlayer& player = stage->player;
  co_await player.SignIn(stage->servers.Login(), Secret(stage->servers.Password()));
  co_await player.ChooseWorld(1);
  co_await player.Create("Новичок");
  co_await player.Settle(player.Session().DeleteCharacter(0));
  co_await player.Settle(player.Session().RestoreCharacter(0));
  co_await player.Enter("Мирта");
  if (last == Step::Return) co_await player.ReturnToLobby();
}

void ExpectStopped(SandboxPlayer& player, const Matcher<std::string>& text) {
  // Waits for a reconnection that must not come, so that only the player's stop can end the wait.
  // A reconnection would end it without the exception and fail the test.
  EXPECT_THROW(Await(player.Until([&] { return player.Reconnections() > 0; })), PlayerStoppedError);
  EXPECT_THAT(player.Status(), text);
}

void ExpectBack(SandboxPlayer& player) {
  Await(player.Until([&] { return player.Reconnections() == 1 && player.InWorld(); }));
  EXPECT_EQ(player.Self().name, "Мирта");
}

class FailureTexts : public TestWithParam<SandboxRoad> {
 protected:
  // Checks the text of each failure. Only a lost connection in the world is restored by itself.
  void Check(const std::vector<Failure>& failures) {
    for (const Failure& failure : failures) {
      const auto& [step, fault, text, seconds] = failure;
      // There is no tunnel on the direct road, so these steps would never be reached.
      if (GetParam() == SandboxRoad::Direct && (step == Step::LoginTunnel || step == Step::GameTunnel)) continue;
      SCOPED_TRACE(Concat("step ", static_cast<int>(step), ", reason ", fault.reason));
      SandboxStage stage(GetParam());
      // The fault has to be armed before the journey starts. The clock may move only once the step
      // is reached, or the time would run against an earlier step.
      stage.servers.Fail(step, fault);
      // The journey's own exception is of no interest, as the text is read from the player.
      Journey(&stage, step).Ignore();
      const auto reached = [&] { return stage.servers.Reached(step) > 0; };
      // The ping is no call of the journey's, so the stage must live on until it comes.
      step == Step::Ping ? stage.LiveUntil(reached) : WaitUntil(reached);
      stage.clock.Advance(seconds);
      WaitUntil([&] { return !stage.player.LastFailure().empty(); });
      EXPECT_THAT(stage.player.LastFailure(), text);
      IsMended(failure) ? ExpectBack(stage.player) : ExpectStopped(stage.player, text);
    }
  }
};
INSTANTIATE_TEST_SUITE_P(, FailureTexts, BothRoads, RoadName);

TEST_P(FailureTexts, Refusals) {
  // A code takes its meaning from the step: 1 blames the login server at WorldList and the game
  // server at Enter. A code without a text of its own, such as 99, is shown as a number.
  Check({
      {Step::LoginTunnel, Fault::RejectTunnel("busy"), "Защита отклонила соединение: busy"},
      {Step::Greeting, Fault::Refuse(16), "Сервер на техническом обслуживании. Попробуй позже."},
      {Step::SessionCheck, Fault::Refuse(15), "Сервер перегружен. Попробуй войти немного позже."},
      {Step::Credentials, Fault::Refuse(2), "Неверный пароль. Проверь раскладку и регистр букв."},
      {Step::Credentials, Fault::Refuse(7), InUse},
      {Step::Credentials, Fault::Refuse(99), "Сервер отклонил вход, код 99"},
      {Step::Credentials, Fault::Blocked(32), "Аккаунт заблокирован навсегда."},
      {Step::WorldList, Fault::Refuse(1), "Ошибка на сервере авторизации. Попробуй войти позже."},
      {Step::Play, Fault::Refuse(3), "Доступ к игровому миру закрыт. Попробуй позже."},
      {Step::GameTunnel, Fault::RejectTunnel("expired"), "Защита отклонила соединение: expired"},
      {Step::GameKey, Fault::Refuse(), "Версия игры не подходит к серверу. Обнови игру."},
      {Step::Admission, Fault::Refuse(5), "Неверные данные аккаунта. Обратись в поддержку."},
      {Step::Templates, Fault::Refuse(7), InUse},
      {Step::Select, Fault::Refuse(4), "Игровой сервер не пустил в мир. Попробуй войти позже."},
      {Step::Enter, Fault::Refuse(1), "Ошибка на игровом сервере. Попробуй войти позже."},
      {Step::Ping, Fault::Refuse(7), InUse},
  });
}

TEST_P(FailureTexts, ACutAtEveryStep) {
  std::vector<Failure> failures;
  // Runs up to Other, so a step that is added before it is covered too.
  for (int number = 0; number < static_cast<int>(Step::Other); ++number) {
    const auto step = static_cast<Step>(number);
    // In the world more requests may be under way, which turn the close into a reset.
    failures.push_back({step, Fault::Cut(), AnyOf(Closed, IsInWorld(step) ? Broken : Closed)});
  }
  Check(failures);
}

TEST_P(FailureTexts, SilenceAtEveryQuestion) {
  std::vector<Failure> failures;
  const auto add = [&](std::initializer_list<Step> steps, double seconds, const char* text) {
    for (const Step step : steps) failures.push_back({step, Fault::Silence(), text, seconds});
  };
  // The seconds have to reach the client's own limits. If it waited longer, no failure would
  // appear and Check would not get past its wait.
  add({Step::LoginTunnel, Step::Greeting, Step::SessionCheck, Step::Credentials, Step::WorldList}, 20, TooSlow);
  add({Step::Play, Step::GameTunnel, Step::GameKey, Step::Admission}, 25, TooSlow);
  add({Step::Templates, Step::Create, Step::Refresh, Step::Delete, Step::Restore}, 25, LobbyTooSlow);
  add({Step::Select}, 25, "Сервер не подтвердил выбор персонажа за 25 секунд");
  add({Step::Return}, 20, NotLetOut);
  Check(failures);
}

TEST_P(FailureTexts, AnUnknownOpcodeBeforeTheWorld) {
  // In the lobby the text names the packet, while the steps below give the player a general one.
  std::vector<Failure> failures{{Step::Templates, Fault::UnknownOpcode(), "Unexpected character lobby packet 0xEE"}};
  for (const Step step : {Step::Greeting, Step::SessionCheck, Step::Credentials, Step::WorldList, Step::Play,
                          Step::GameKey, Step::Admission}) {
    failures.push_back({step, Fault::UnknownOpcode(), Unexpected});
  }
  Check(failures);
}

TEST_P(FailureTexts, WrongCredentials) {
  SandboxStage stage(GetParam());
  const std::string password = stage.servers.Password();
  // The first pair has a password without its first character, the second another login. Both must
  // give the same text, which does not tell what was wrong.
  for (const auto& [login, given] : {std::pair<std::string, std::string>{"sandbox", password.substr(1)},
                                     std::pair<std::string, std::string>{"nobody", password}}) {
    EXPECT_EQ(Thrown([&] { Await(stage.player.SignIn(login, Secret(given))); }),
              "PlayerStoppedError: Неверный логин или пароль.");
  }
  EXPECT_EQ(stage.servers.Reached(Step::WorldList), 0);
  EXPECT_NE(SandboxServers().Password(), password);
}

TEST_P(FailureTexts, AFullWorldAndOneThatHasGoneDown) {
  const std::pair<SandboxWorld, const char*> cases[] = {
      {{.players = 500}, "Игровой мир заполнен. Попробуй войти позже."},
      {{.up = false}, "Игровой мир на техническом обслуживании. Попробуй позже."}};
  for (const auto& [world, text] : cases) {
    SandboxStage stage(GetParam());
    Await(stage.player.SignIn(stage.servers.Login(), Secret(stage.servers.Password())));
    // The world changes only after the sign-in, so the refusal has to come when it is chosen.
    stage.servers.SetWorlds({world});
    stage.player.ChooseWorld(1).Ignore();
    ExpectStopped(stage.player, text);
  }
}

TEST_P(FailureTexts, SilenceInTheWorldEndsInAReconnection) {
  SandboxStage stage(GetParam());
  stage.ReachWorld();
  stage.servers.SilenceConnections();
  WaitUntil([&] {
    if (!stage.player.LastFailure().empty()) return true;
    // The two timers are those of the world and of the monitor. A monitor that missed many seconds would take them for
    // the device's sleep.
    if (stage.player.InWorld() && stage.clock.Timers() == 2) stage.clock.Advance(1);
    return false;
  });
  EXPECT_EQ(stage.player.LastFailure(), "Игровой сервер не отвечает на проверку соединения. Переподключение…");
  ExpectBack(stage.player);
  EXPECT_EQ(stage.servers.PlayersInWorld(), 1) << "the silent connection is put out";
}

TEST_P(FailureTexts, AFarewellIsMendedButAKickIsNot) {
  SandboxStage stage(GetParam());
  stage.ReachWorld();
  // The reconnection passes through Select again and is told there that the character is still in
  // the game. It must get past this and still count as one reconnection.
  stage.servers.Fail(Step::Select, Fault::StillInGame());
  stage.servers.CloseConnections();
  ExpectBack(stage.player);
  EXPECT_EQ(stage.player.LastFailure(), Closed);

  stage.servers.Kick();
  // The condition never holds, so only the kick can end the wait.
  EXPECT_EQ(Thrown([&] { Await(stage.player.Until([] { return false; })); }), Concat("PlayerStoppedError: ", InUse));
}

TEST_P(FailureTexts, AReconnectionThatIsRefusedSaysWhy) {
  SandboxStage stage(GetParam());
  stage.ReachWorld();
  // Armed only now, so that the reconnection meets it, as it has to sign in afresh.
  stage.servers.Fail(Step::Credentials, Fault::Blocked(16));
  stage.servers.CutConnections();
  ExpectStopped(stage.player, "Аккаунт заблокирован на 7 дней.");
}

TEST(FailureText, ATunnelsNoticeExplainsMaintenance) {
  SandboxStage stage(SandboxRoad::Tunnelled);
  // The notice takes the place of the general maintenance text, which Refusals expects for code 16
  // at the greeting.
  stage.servers.SetLoginNotice("Работы до 18:00");
  stage.servers.Fail(Step::Credentials, Fault::Refuse(16));
  Journey(&stage, Step::Credentials).Ignore();
  ExpectStopped(stage.player, "Работы до 18:00");
}

TEST(FailureText, InTheWorldAnUnknownOpcodeIsPassedOverAndOnlyManyMalformedPacketsEndIt) {
  SandboxStage stage;
  stage.ReachWorld();
  const Bytes cutShort{0x2F, 1, 2};
  // Ten unknown packets do not count towards the limit. Five malformed ones are borne, and the
  // sixth, below, ends the session.
  for (int i = 0; i < 10; ++i) stage.servers.Send(Fault::UnknownOpcode().packet);
  for (int i = 0; i < 5; ++i) stage.servers.Send(cutShort);
  Await(stage.player.CatchUp());
  EXPECT_TRUE(stage.player.InWorld());

  stage.servers.Send(cutShort);
  ExpectStopped(stage.player, "Truncated packet");
}

}  // namespace
}  // namespace orvessa
