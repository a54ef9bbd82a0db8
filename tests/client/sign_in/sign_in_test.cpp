/*
 * These tests follow a typed sign-in from the checks made before any connection, through
 * credentials and the choice of a world, to the lobby, and look at what is left behind at each
 * point. Faults, silent steps and hand-held transports stop an attempt at a chosen moment, and
 * counters on the servers show how far it came. Several tests watch the password itself: in the
 * field, in memory, in the log and on disk. The sandbox tests do the same for the servers the
 * client can start within itself.
 */
#include <filesystem>

#include "runtime/preferences.h"
#include "sign_in_stage.h"

namespace orvessa {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

TEST(SignIn, RefusesBeforeAnyTrafficAndSaysSoEachTime) {
  struct Case {
    std::string host, port, login, password, notice;
    // A bad port leaves the password in its field, so that only the port needs correcting. The
    // refusals listed after it clear the field.
    bool phone = false, keepsPassword = false;
  };
  const std::string port = "Укажи корректный порт";
  // The cases sit on the limits: ports 0 and 65536, a login of 65 signs, and a password of 17
  // beside a login of exactly 64, which must pass. The Cyrillic password takes 12 bytes in UTF-8,
  // so its letters are what is refused, not its length.
  const Case cases[] = {
      {"127.0.0.1", "0", "mirta", "x", port, false, true},
      {"127.0.0.1", "65536", "mirta", "x", port, false, true},
      {"127.0.0.1", "21o6", "mirta", "x", port, false, true},
      {"127.0.0.1", "2106", " ", "x", "Логин: от 1 до 64"},
      {"127.0.0.1", "2106", "mir ta", "x", "Логин: от 1 до 64"},
      {"127.0.0.1", "2106", std::string(65, 'a'), "x", "Логин: от 1 до 64"},
      {"127.0.0.1", "2106", std::string(64, 'a'), std::string(17, 'x'), "Пароль: от 1 до 16"},
      {"127.0.0.1", "2106", "mirta", "пароль", "Пароль: от 1 до 16"},
      {"192.0.2.1", "2106", "mirta", "x", "Для этого сервера требуется доверенный профиль"},
      {"127.0.0.1", "2106", "mirta", "x", "Эта сборка использует доверенный профиль", true},
  };
  SignInStage stage;
  for (const Case& one : cases) {
    SCOPED_TRACE(one.notice);
    stage.client.host = one.host;
    stage.client.port = one.port;
    stage.client.transport = {.phone = one.phone};
    // Neighbouring cases expect the same text. Without closing the notice, one left from the case
    // before would satisfy the check.
    stage.CloseNotice();
    stage.Submit(one.login, one.password);
    EXPECT_THAT(stage.Notice(), StartsWith(one.notice));
    EXPECT_FALSE(stage.client.session || stage.client.busy);
    EXPECT_EQ(stage.Field("#auth-password"), one.keepsPassword ? one.password : "");
  }
  // The client still has the settings of the last case, which are refused for another reason. The
  // update notice must win, so that check has to come first.
  stage.signIn.updateBlocks = [] { return true; };
  stage.Submit();
  EXPECT_EQ(stage.Notice(), "Сначала обновите игру");
}

TEST(SignIn, TheOnlyWorldIsChosenWithoutAWord) {
  for (const SandboxRoad road : {SandboxRoad::Direct, SandboxRoad::Tunnelled}) {
    SignInStage stage;
    PointAt(stage.rig, stage.servers, road);
    // Blanks and a leading zero are accepted around the port, as are the blanks around the login
    // below. The saved endpoint must hold the plain number.
    stage.client.port = " 0" + stage.client.port + " ";
    std::string noticed;
    // The notice is read after every frame, because one that came and went before the lobby would
    // be missed by a check at the end.
    const Subscription watch = stage.rig.engine.frameEnded.Subscribe([&] { noticed += stage.Notice(); });
    stage.ReachLobby(" mirta ");
    EXPECT_EQ(noticed, "");
    EXPECT_EQ(stage.servers.Reached(SandboxStep::Play), 1);
    EXPECT_FALSE(stage.rig.Sees(".auth-window") || stage.rig.Sees("#auth-version"));
    EXPECT_EQ(stage.accounts.Saved().accounts.at(0).endpoint, Concat("127.0.0.1:", stage.servers.Port(road)));
  }
}

TEST(SignIn, ThePlayerChoosesAmongTheWorldsThatAreUp) {
  // A single world is entered unasked only if it is up. This one is down, so the list must appear
  // with its button disabled.
  SignInStage stage({}, {{.id = 1, .up = false}});
  stage.Submit();
  stage.rig.Play("see #auth-world-1");
  stage.Settle();
  EXPECT_FALSE(stage.rig.player.Get("#auth-world-1")->IsEnabled());
  EXPECT_EQ(stage.client.Stage(), SessionStage::Servers);

  stage.rig.Play("tap #auth-worlds-leave\nsee #auth-login");
  EXPECT_EQ(stage.client.session, nullptr);
  // Two worlds force a choice, and the characters saved afterwards must carry the world that was
  // tapped.
  stage.servers.SetWorlds({{.id = 1}, {.id = 4, .players = 77}});
  stage.Submit();
  stage.rig.Play("see Мир 4 · 77 игроков · \nsee Выбери игровой мир\ntap #auth-world-4");
  AwaitLobby(stage.rig);
  EXPECT_EQ(stage.accounts.Saved().accounts.at(0).characters.at(0).world, 4);
}

TEST(SignIn, AWrongPasswordIsAnnouncedAfterEachAttemptAndKeptNowhere) {
  SignInStage stage;
  for (int attempt = 1; attempt <= 2; ++attempt) {
    // The wait below ends at the first visible notice, so the one from the attempt before must be
    // gone or the second pass would prove nothing.
    stage.CloseNotice();
    stage.Submit("mirta", "wrong-one");
    stage.rig.Until([&] { return !stage.Notice().empty(); });
    stage.Settle();
    EXPECT_THAT(stage.Notice(), HasSubstr("пароль"));
    EXPECT_EQ(stage.servers.Reached(SandboxStep::Credentials), attempt);
    EXPECT_EQ(stage.Field("#auth-login") + '/' + stage.Field("#auth-password"), "mirta/");
    EXPECT_FALSE(stage.signIn.HasPendingCredentials() || stage.reconnect.Reconnector());
  }
  EXPECT_TRUE(stage.accounts.Saved().accounts.empty());
  EXPECT_EQ(stage.rig.log.Count("wrong-one"), 0);
}

TEST(SignIn, ThePasswordIsHeldOnlyWhileAStepNeedsIt) {
  SignInStage stage;
  // Enter in the login field moves on to the password, and Enter there submits the form.
  stage.rig.Play(Concat("tap #auth-login\ntext mirta\nkey Enter\ntext ", TestPassword));
  EXPECT_TRUE(stage.rig.player.Get<TextField>("#auth-password")->Options().password);
  // Silence at admission stops the attempt after the password has been taken from the form but
  // before it can be dropped, so each place that might hold it can be examined.
  stage.servers.Fail(SandboxStep::Admission, SandboxFault::Silence());
  stage.rig.Play("key Enter");
  stage.rig.Until([&] { return stage.servers.Reached(SandboxStep::Admission) == 1; });
  // The password is also gone from the unused capacity of the string.
  const std::string& typed = stage.client.password;
  EXPECT_EQ(std::string_view(typed.data(), typed.capacity()).find_first_not_of('\0'), std::string_view::npos);
  EXPECT_EQ(stage.Field("#auth-password"), "");
  EXPECT_TRUE(stage.signIn.HasPendingCredentials());

  stage.servers.Resume();
  AwaitLobby(stage.rig);
  // Reaching the lobby hands the credentials over: the sign-in lets go of them and the reconnector
  // keeps them until the player signs out.
  EXPECT_FALSE(stage.signIn.HasPendingCredentials());
  EXPECT_TRUE(stage.reconnect.Reconnector()->HasCredentials());
  stage.SignOut();
  EXPECT_FALSE(stage.reconnect.Reconnector());

  EXPECT_EQ(stage.rig.log.Count(TestPassword), 0);
  // Preferences have to be on disk before the files are searched. The saved account is checked
  // first, so that the search covers a client which really stored something.
  Prefs().Flush();
  ASSERT_EQ(stage.accounts.Saved().accounts.size(), 1u);
  for (const auto& file : std::filesystem::recursive_directory_iterator(stage.rig.folder.Path())) {
    if (!file.is_regular_file()) continue;
    const Bytes content = ReadFile(file.path(), 1 << 24);
    EXPECT_EQ(AsText(content).find(TestPassword), std::string_view::npos) << file.path();
  }
}

TEST(SignIn, AnOvertakenAttemptTouchesNothing) {
  SignInStage stage;
  // Holds one unfinished transport for each attempt, in the order they began. A deque keeps its
  // elements in place as it grows, so a source already in use does not move.
  std::deque<TaskSource<std::shared_ptr<IPacketStreamFactory>>> transports;
  stage.client.transport.replacement = [&](CancelToken) { return transports.emplace_back().Task(); };
  stage.Submit();
  EXPECT_FALSE(stage.rig.player.Get("#auth-enter")->IsEnabled());
  // An attempt is under way, so this call must not start another one. The count of transports
  // stays at 1.
  stage.signIn.SignInWithMemory().Detach();
  ASSERT_EQ(transports.size(), 1u);
  stage.SignOut();
  stage.Submit();
  stage.SignOut();
  stage.Submit("eira");

  const std::string message = stage.client.message;
  // The two abandoned attempts end late, one with a result and one with an error. Neither may
  // change the message or the busy state of the third, which is still waiting.
  transports[0].SetResult(nullptr);
  transports[1].SetError(std::make_exception_ptr(IoError("too late")));
  stage.rig.player.Wait(0.1);
  EXPECT_TRUE(stage.client.busy && !stage.client.session);
  EXPECT_EQ(stage.client.message, message);

  transports[2].SetResult(nullptr);
  AwaitLobby(stage.rig);
  EXPECT_EQ(stage.accounts.Saved().accounts.at(0).login, "eira");
}

TEST(SandboxEntry, TheWordLeadsInsideWithoutSavingOrForgettingTheTypedHost) {
  SignInStage stage;
  stage.Submit("sandbox", "guess");  // no sandbox runs yet, so this is an ordinary login
  stage.Settle();
  EXPECT_EQ(stage.servers.Reached(SandboxStep::Credentials), 1);
  ASSERT_FALSE(stage.rig.features.sandbox.Servers());

  // The word works in capitals and with a blank in front, so neither case nor surrounding blanks
  // matter.
  const std::string word = ToUpper(Deployment::Current().sandboxAccessWord);
  stage.ReachLobby(" " + word);
  // The reference is used until the end of the test, so the inner servers must live through each
  // sign-out and be used again, not be started afresh.
  const SandboxServers& inside = *stage.rig.features.sandbox.Servers();
  stage.SignOut();
  stage.Submit(inside.Login(), "guess");
  stage.rig.Until([&] { return !stage.Notice().empty(); });
  EXPECT_THAT(stage.Notice(), HasSubstr("пароль"));
  stage.ReachLobby(word);
  // The three are the word, the wrong guess and the word again. They all went to the inner
  // servers, and none of them left a saved account.
  EXPECT_EQ(inside.Reached(SandboxStep::Credentials), 3);
  EXPECT_TRUE(stage.accounts.Saved().accounts.empty());

  stage.SignOut();
  stage.ReachLobby("eira");
  // The first login, tried before the sandbox ran, and this one make 2. The typed host was thus
  // still in place after the visits inside.
  EXPECT_EQ(stage.servers.Reached(SandboxStep::Credentials), 2);
  EXPECT_EQ(stage.accounts.Saved().accounts.size(), 1u);
}

TEST(SignIn, CrestsAreForgottenOnAnotherLoginServerOnly) {
  SignInStage stage;
  SmallCrestCache& crests = stage.rig.features.crests;
  stage.ReachLobby();
  // Asking for one crest puts one entry in the cache. Signing in again on the same server must
  // keep it, while the sandbox is another login server and must empty the cache.
  crests.Begin({}, 1);
  crests.Get(PledgeCrestKind::Clan, /*crestId=*/7, /*clanId=*/1, /*allyId=*/0, /*now=*/0);
  stage.SignOut();
  stage.ReachLobby();
  EXPECT_EQ(crests.Count(), 1u);
  stage.SignOut();
  stage.ReachLobby(Deployment::Current().sandboxAccessWord);
  EXPECT_EQ(crests.Count(), 0u);
}

TEST(SandboxEntry, TheOptionSignsInAtTheStart) {
  const support::TempFolder folder;
  Application app({.engine = {Graphics::None}, .dataFolder = folder.Path(), .sandbox = true});
  const ClientState& client = app.Client().Features().client;
  // The loop ends with a character list or a failure. The assertion inside stops the test at once
  // if no session exists, as the loop could then run for ever.
  while (client.characters->empty() && client.Stage() != SessionStage::Failed) {
    ASSERT_TRUE(client.session);
    app.GetEngine().Step();
  }
  EXPECT_EQ(client.characters->size(), 5u);
}

}  // namespace
}  // namespace orvessa
