/*
 * Runs the sign-in up to the character list against the scripted server, and checks the events,
 * failure texts and error kinds that come out. The tests with a server start the client's task,
 * play some steps, then let the server misbehave or the clock move, and read the outcome from the
 * session, since a failed sign-in does not throw from its task. The last tests need no exchange of
 * packets: they check how errors are judged and which hosts get a tunnel, a direct route or a
 * refusal.
 */
#include "protocol/guard/guard_stream.h"
#include "scripted_server.h"
#include "session/session_errors.h"
#include "session/transport.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using SignIn = SessionTest;

const std::string TookTooLong = "Превышено время подключения. Попробуй войти снова.";
const std::string Unexpected = "Сервер прислал неожиданный ответ при входе. Попробуй войти снова.";
const std::string WrongVersion = "Версия игры не подходит к серверу. Обнови игру.";
const std::string Closed = "Соединение с сервером закрыто. Войди снова.";

TEST_F(SignIn, TellsEveryStageAndBothLists) {
  const Task<> login = BeginLogin();
  // The refused second login must leave the first one running.
  EXPECT_EQ(Thrown([&] { Await(BeginLogin()); }), "InvalidOperationError: Session already started");
  server->Play(4);
  Await(login);
  SessionEvent event;
  // Servers comes twice, first for the stage and then with the list. The loop leaves that last
  // event in `event`, which the checks below use.
  for (const auto stage :
       {SessionStage::LoginHandshake, SessionStage::LoggingIn, SessionStage::Servers, SessionStage::Servers}) {
    ASSERT_TRUE(session->TryEvent(event));
    EXPECT_EQ(event.stage, stage);
  }
  ASSERT_THAT(*event.servers, ElementsAre(GameServerEntry{9, 7778, 0, 10, 0, "127.0.0.9", false},
                                          GameServerEntry{3, 7777, 12, 5000, 2, "127.0.0.1", true}));

  // World 9 is listed as down. The refusal must not end the session, since world 3 is chosen next.
  EXPECT_EQ(Thrown([&] { Await(session->SelectServer(event.servers->front())); }),
            "InvalidOperationError: Server unavailable");
  const Task<> selection = session->SelectServer(event.servers->back());
  server->AllowPlay();
  server->SendGameKey();
  server->ListCharacters();
  Await(selection);
  EXPECT_THAT(TakeEvents(), ElementsAre("GameHandshake: Подключение к игровому миру…", "Characters: Выбери персонажа",
                                        "Characters: 1 characters"));
  EXPECT_EQ(session->VoiceHost(), "127.0.0.1");
}

TEST_F(SignIn, AWrongAnswerAtAnyStepEndsWithItsText) {
  // `goodSteps` counts the steps played before the bad answer. A value of 4 or more finishes the
  // login and starts a server selection, so 6 plays the login, AllowPlay and SendGameKey, and the
  // bad answer then meets the request for the characters.
  const struct {
    int goodSteps;
    Bytes answer;  // none: the server hangs up
    std::string text;
    bool fatal = false;
  } cases[] = {
      {1, {0x0B, 1, 2, 3, 4}, Unexpected},
      {1, {}, Closed},
      {2, {0x01, 2}, "Неверный пароль. Проверь раскладку и регистр букв.", true},
      {2, {0x01, 7}, "Аккаунт уже используется. Заверши предыдущий сеанс."},
      {2, {0x01, 99}, "Сервер отклонил вход, код 99"},
      {2, {0x02, 32, 0, 0, 0}, "Аккаунт заблокирован навсегда.", true},
      {2, {0x2A}, Unexpected},
      {3, {0x04, 0, 0, 0xA5, 0}, Unexpected},
      {3, {0x04, 1, 0}, "Truncated packet"},
      {4, {0x06, 15}, "Игровой мир заполнен. Попробуй войти позже."},
      {4, {0x06, 2}, "Неверный логин или пароль."},
      {5, {0x2E, 0}, WrongVersion},
      {5, {0x02, 32, 0, 0, 0}, Unexpected},
      {6, {0x0A, 0, 0, 0, 0, 5, 0, 0, 0}, "Неверные данные аккаунта. Обратись в поддержку."},
      {6, {0x14, 11, 0, 0, 0}, "Игровой сервер отклонил вход, код 11"},
      {6, {}, Closed},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Concat(c.goodSteps, " ", Hex(c.answer)));
    Restart();
    Task<> operation = BeginLogin();
    server->Play(std::min(c.goodSteps, 4));
    if (c.goodSteps >= 4) {
      Await(operation);
      operation = BeginSelectServer();
    }
    if (c.goodSteps >= 5) server->AllowPlay();
    if (c.goodSteps >= 6) server->SendGameKey();
    // Takes the request that the bad answer belongs to, without checking it.
    server->Receive();
    c.answer.empty() ? server->Hang() : server->Send(c.answer);

    Await(operation);
    // The early cases took nothing from the queue before, so a lone event shows that failing
    // discards the stage events ahead of it.
    EXPECT_THAT(TakeEvents(), ElementsAre("Failed: " + c.text));
    EXPECT_FALSE(session->Recoverable());
    const std::exception_ptr error = session->LastError();
    EXPECT_EQ(ErrorAs<LoginRejectedError>(error) && ErrorAs<LoginRejectedError>(error)->Fatal(), c.fatal);
  }
}

TEST_F(SignIn, TheLogGetsWhatThePlayerIsSpared) {
  BeginLogin().Detach();
  server->Greet(0xC620);
  EXPECT_EQ(Failure(), WrongVersion);
  EXPECT_EQ(session->LastFailureDetail(),
            "DataError: Unsupported login protocol; stage=LoginHandshake background=False received=0 queued=1/1 "
            "dropped=0 merged=0 rttMs=-1 receiveAgeMs=-1");

  // The first failure stands; a later abort does not replace its text.
  session->Abort(std::make_exception_ptr(IoError("later")));
  EXPECT_EQ(session->LastFailure(), WrongVersion);
}

TEST_F(SignIn, EachHandshakeHasOneDeadlineForAllItsSteps) {
  BeginLogin().Detach();
  server->Greet();
  // The session answer is still accepted at 19.5 and yet the login has failed by 20, so a finished
  // step does not extend the deadline.
  clock.Advance(19.5);
  server->CheckSession();
  // Waits for the credentials, so the client has dealt with the session answer before the clock
  // moves on.
  server->Receive();
  clock.Advance(0.5);
  EXPECT_EQ(Failure(), TookTooLong);

  Restart();
  ReachServers();
  // Time spent at the server list does not count. The selection has its own limit, reached by 24.5
  // + 0.5 = 25 although AllowPlay succeeded in between.
  clock.Advance(600);
  BeginSelectServer().Detach();
  clock.Advance(24.5);
  server->AllowPlay();
  clock.Advance(0.5);
  EXPECT_EQ(Failure(), TookTooLong);
}

TEST_F(SignIn, TheTunnelsNoticeStandsInForFailuresThatExplainLittle) {
  // Code 16 and a plain hang-up give way to the notice; code 3 and the tunnel's own rejection keep
  // their text. The lambdas look up `server` when called, so they reach the one Restart has just
  // made.
  const std::pair<std::function<void()>, std::string> cases[] = {
      {[&] { server->Send({0x01, 16}); }, "Работы до 12:00"},
      {[&] { server->Hang(); }, "Работы до 12:00"},
      {[&] { server->Send({0x01, 3}); }, "Неверный логин или пароль."},
      {[&] { Await(server->tunnel->Reject("X", {})); }, "Защита отклонила соединение: X"},
  };
  for (const auto& [fail, text] : cases) {
    Restart();
    // Has to precede the login, because Open reads it on connecting.
    server->tunnelled = true;
    BeginLogin().Detach();
    server->Play(2);
    // The blank second notice must not erase the first, which is shown trimmed.
    for (const char* notice : {" Работы до 12:00\n", "  "}) Await(server->tunnel->SendNotice(notice, {}));
    server->Receive();
    fail();
    EXPECT_EQ(Failure(), text);
  }
}

TEST_F(SignIn, DisposalEndsWhatIsPendingAndLeavesOneEvent) {
  const Task<> login = BeginLogin();
  server->Play(2);
  server->Receive();
  session->Dispose();
  Await(login);
  EXPECT_THROW(server->Receive(), EndOfStreamError);
  session->Dispose();
  // After disposal a login completes without an exception and adds no event, as does the second
  // Dispose.
  Await(BeginLogin());
  EXPECT_THAT(TakeEvents(), ElementsAre("Disconnected: "));
  EXPECT_EQ(session->LastFailure(), "");
}

// With no factory given, the session refuses the host itself, with the same text that OpenRoute
// gives for a host outside the profile.
TEST(DirectSignIn, NeverLeavesThisDevice) {
  GameSession session;
  Await(session.Login("host.invalid", 2106, "player", Secret("password")));
  EXPECT_EQ(session.LastFailure(), "Для этого сервера требуется доверенный профиль подключения");
}

TEST(ConnectionFailure, IsJudgedByItsKind) {
  using Reason = SocketError::Reason;
  const auto error = [](auto kind) { return std::make_exception_ptr(kind); };
  const auto reset = error(SocketError(Reason::Reset, "reset"));
  const std::string interrupted = "Соединение с игровым сервером прервано. Войди снова.";
  // The error's type decides, not its wording: "timed out" and "Broken pipe" here stay
  // unrecoverable and are shown as they are. A CryptoError that wraps the reset gets the reset's
  // text, and one without a cause keeps its own.
  const std::tuple<std::exception_ptr, bool, std::string> cases[] = {
      {error(SocketError(Reason::Refused, "refused")), true, TookTooLong},
      {error(SocketError(Reason::TimedOut, "late")), true,
       "Потеряно соединение с игровым сервером: истекло время ожидания ответа. Войди снова."},
      {reset, true, interrupted},
      {error(CryptoError("handshake", reset)), true, interrupted},
      {error(CryptoError("bad record")), true, "bad record"},
      {error(InvalidOperationError("timed out")), false, "timed out"},
      {error(ConnectionLostError("Связи нет")), true, "Связи нет"},
      {error(BackgroundLimitError("Слишком долго")), false, "Слишком долго"},
      {error(GuardRejectedError("X")), false, "Защита отклонила соединение: X"},
      {error(DataError("Broken pipe")), false, "Broken pipe"},
  };
  for (const auto& [failure, recoverable, text] : cases) {
    EXPECT_EQ(RecoverableFailure(failure), recoverable) << text;
    EXPECT_EQ(ConnectionFailureMessage(failure), text);
  }
}

TEST(Transport, IsProtectedUnlessTheServerIsOnThisDevice) {
  const std::string pinned = "Эта сборка использует доверенный профиль 127.0.0.2:2106";
  const std::string untrusted = "Для этого сервера требуется доверенный профиль подключения";
  // The profile's host and port get the tunnel, on a phone or not, and blanks around the host are
  // dropped. Another port on that host is refused. Going direct takes a loopback address in four
  // plain numbers and no phone: localhost, 127.1, a leading zero as in 09, and 256 all fail.
  const struct {
    const char* host;
    int port;
    bool phone;
    std::string outcome;
  } cases[] = {
      {" 127.0.0.2 ", 2106, false, "tunnel"},     {"127.0.0.2", 2106, true, "tunnel"},
      {"127.0.0.2", 2107, false, pinned},         {"127.0.0.1", 2106, true, pinned},
      {"127.0.0.1", 9, false, "direct"},          {"localhost", 2106, false, untrusted},
      {"127.0.0.1.example", 9, false, untrusted}, {"127.0.0.256", 9, false, untrusted},
      {"127.0.0.09", 9, false, untrusted},        {"127.1", 9, false, untrusted},
  };
  TransportOptions options;
  options.profile.host = "127.0.0.2";
  options.profile.loginPort = 2106;
  for (const auto& c : cases) {
    options.phone = c.phone;
    const Task<ReconnectRoute> route = OpenRoute(options, c.host, c.port);
    // The error is checked first, as awaiting a failed route would throw. A route without a
    // factory is the direct one.
    EXPECT_EQ(route.Error()          ? MessageOf(route.Error())
              : Await(route).factory ? "tunnel"
                                     : "direct",
              c.outcome)
        << c.host;
  }

  // A replacement is used even for a host that the profile would refuse, and its own factory comes
  // back.
  const auto sandbox = std::make_shared<ScriptedServer>();
  options.replacement = [&](CancelToken) { return Task<std::shared_ptr<IPacketStreamFactory>>::Done(sandbox); };
  EXPECT_EQ(Await(OpenRoute(options, "any.invalid", 1)).factory, sandbox);
}

}  // namespace
}  // namespace orvessa
