/*
 * Tests the way from the lobby into the world: sending the choice of a character, fetching files,
 * building the world, telling the server, and what the player reads when one of these fails. An
 * EntryRig joins a client to sandbox servers; its world can hold, fail or deliver files, which
 * lets a test stop the entry at a chosen point, and Until runs frames until a condition holds. Two
 * parts are also tested by themselves: the watch that gives up an entry without progress, driven
 * by a manual clock, and the context that a crash report carries.
 */
#include <gtest/gtest.h>

#include "client/entry/world_entry_watch.h"
#include "content/transfer/asset_transport_policy.h"
#include "entry_rig.h"
#include "measure/crash_reports.h"
#include "runtime/reset.h"
#include "sandbox/packets/character_packets.h"
#include "session/session_reconnector.h"
#include "state/combat/combat_store.h"
#include "support/await.h"
#include "support/session/jumping_clock.h"
#include "ui/toolkit/toolkit_notice.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

using testing::HasSubstr;

TEST(WorldEntry, WithoutRegionsThePlayerReadsWhyAndCanSignInAgain) {
  EntryRig rig({}, EntryRig::Host::Own);
  // The second round shows that the first left nothing behind: the player can sign in again, and
  // each attempt adds exactly one failure to the log.
  for (int attempt = 1; attempt <= 2; ++attempt) {
    rig.PressEnter();
    rig.Play("see отсутствует в текущем каталоге карт");
    rig.AwaitSignInScreen();
    EXPECT_THAT(rig.features.loginChrome.Notice().Text(), HasSubstr("Область"));
    EXPECT_EQ(rig.client.Stage(), SessionStage::Disconnected);
    EXPECT_EQ(rig.log.Count("OVWorldEntry failed"), attempt);
    EXPECT_EQ(rig.log.Count("outcome=failed"), attempt);
    SignInTo(rig, rig.servers);
    EXPECT_FALSE(rig.client.stores.world.Player());
  }
  EXPECT_EQ(rig.servers.Reached(SandboxStep::Enter), 0);
}

TEST(WorldEntry, TheServerHearsOfTheEntryOnlyWhenTheWorldIsReady) {
  EntryRig rig;
  rig.HoldOnLoadingScreen();
  // Time passes to show that the held world really keeps the entry back, with the bar at 0.49 and
  // the server not yet told.
  rig.player.Wait(0.5);
  EXPECT_TRUE(rig.client.busy);
  EXPECT_EQ(rig.client.message, "Строим мир…");
  EXPECT_NEAR(rig.client.worldLoadProgress, 0.49, 1e-4);
  EXPECT_EQ(rig.servers.Reached(SandboxStep::Enter), 0);

  rig.world.held = false;
  rig.Until([&] { return rig.client.InWorld() && rig.servers.PlayersInWorld() == 1; });
  const CharacterSlot chosen = rig.client.characters->at(rig.client.selected);
  EXPECT_EQ(rig.client.stores.world.Player()->name, chosen.name);
  EXPECT_EQ(rig.world.openedAt, EnginePosition(chosen.position));
  EXPECT_TRUE(rig.client.stores.combat);
  EXPECT_EQ(rig.features.reconnect.Reconnector()->CharacterObjectId(), chosen.objectId);
  EXPECT_EQ(rig.client.worldLoadProgress, 1);
  // A bar that started anew would count a second generation.
  EXPECT_EQ(rig.features.load.Progress().Generation(), 1) << "the bar went back between the two halves";
  EXPECT_FALSE(rig.client.busy || rig.world.preparing);
  rig.player.Frame();  // the loading screen stays for one more frame
  EXPECT_FALSE(rig.Sees(".entering-progress"));
  rig.Until([&] { return rig.log.Count("kind=entry") == 1; });
}

TEST(WorldEntry, OnlyACurrentChoiceIsSentAndOnlyOnce) {
  EntryRig rig;
  const auto session = rig.client.session;
  const std::int64_t revision = session->Lobby()->Revision();
  const CharacterSlot second = rig.client.characters->at(1), leaving = rig.client.characters->back();
  WorldEntry& entry = rig.features.entry;
  // In turn: a list revision that is not the current one, a slot that does not match the
  // character, the last character of the list, and a session that is not the client's. Each call
  // must end at once, without a frame, and leave the stage as it was.
  const Task<> refused[] = {
      entry.EnterLobbyCharacter(session, revision + 1, second.objectId, second.slot),
      entry.EnterLobbyCharacter(session, revision, second.objectId, second.slot + 1),
      entry.EnterLobbyCharacter(session, revision, leaving.objectId, leaving.slot),
      entry.EnterLobbyCharacter(std::make_shared<GameSession>(), revision, second.objectId, second.slot),
  };
  for (const Task<>& task : refused) EXPECT_TRUE(task.IsCompleted());
  ASSERT_EQ(rig.client.Stage(), SessionStage::Characters);

  // Both presses come before a frame runs, so the second finds the first under way and must not
  // send Select again.
  for (int press = 0; press < 2; ++press)
    entry.EnterLobbyCharacter(session, revision, second.objectId, second.slot).Detach();
  rig.Until([&] { return rig.client.InWorld(); });
  EXPECT_EQ(rig.client.selected, 1);
  EXPECT_EQ(rig.servers.Reached(SandboxStep::Select), 1);
}

TEST(WorldEntry, DeliveredFilesComeBeforeTheChoiceIsSent) {
  EntryRig rig;
  rig.world.delivers = rig.world.filesHeld = true;
  rig.PressEnter();
  rig.Until([&] { return rig.client.message == "Скачиваем файлы области…" && rig.Sees("#world-load-fill"); });
  EXPECT_NEAR(rig.client.worldLoadProgress, 0.14, 1e-4);

  // A list that changes meanwhile may have another character in that place.
  const std::int64_t revision = rig.client.session->Lobby()->Revision();
  // The refresh gives the list a new revision while the files are awaited. The entry was begun
  // with the old one, so it ends in the lobby and sends nothing, although the files do come.
  rig.client.session->RefreshCharacters().Detach();
  rig.Until([&] { return rig.client.session->Lobby()->Revision() != revision; });
  rig.world.filesHeld = false;
  rig.Play("see .lobby-enter");
  EXPECT_EQ(rig.servers.Reached(SandboxStep::Select), 0);

  rig.Enter();
  EXPECT_THAT(rig.world.fetchedModels, testing::Each(testing::StartsWith("character-")));
  EXPECT_EQ(rig.features.load.Progress().Generation(), 2);
}

TEST(WorldEntry, ABodyThatFailedInTheLobbyIsLoadedAnew) {
  // Made before the rig, so it outlives the host that reads from it.
  const support::TempFolder folder;
  const char* file = "packaged/SampleContent/character.glb";
  std::string whole;
  EntryRig rig({.configureHost = [&](HostConfiguration& host) {
    std::filesystem::copy(host.Settings().packagedRoot, folder / "packaged", std::filesystem::copy_options::recursive);
    host.ConfigurePackagedRoot(folder / "packaged");
    whole = folder.ReadText(file);
    // Half a file is enough to make the model fail; the whole is kept to be put back below. The
    // client isn't told of that, so Enter has to read the file again.
    folder.Write(file, whole.substr(0, whole.size() / 2));
  }});
  rig.Play("see Не удалось загрузить модель персонажа");
  folder.Write(file, whole);
  rig.Enter();
}

TEST(WorldEntry, EveryFailureEndsOnTheSignInScreenWithItsReason) {
  const struct {
    const char* reason;
    std::function<void(EntryRig&)> cause;
  } cases[] = {
      {"Диск не читается",
       [](EntryRig& rig) {
         rig.world.failure = std::make_exception_ptr(IoError("Диск не читается"));
         rig.PressEnter();
       }},
      {"Модель выбранной расы отсутствует в выпуске ресурсов",
       [](EntryRig& rig) {
         rig.world.held = true;
         rig.PressEnter();
         rig.Until([&] { return rig.world.preparing; });
         // A second confirmation takes over from the first, and waits for its gate.
         WorldEntity stranger = *rig.client.stores.world.Player();
         stranger.race = 5;
         rig.features.entry.PrepareWorld(packets::CharacterSelected(stranger, 0)).Detach();
       }},
      {"Загрузка файлов отменена",
       [](EntryRig& rig) {
         rig.HoldOnLoadingScreen();
         rig.client.worldEntry->Cancel();
       }},
  };
  for (const auto& [reason, cause] : cases) {
    EntryRig rig;
    cause(rig);
    rig.AwaitSignInScreen();
    EXPECT_EQ(rig.client.message, reason);
    EXPECT_EQ(rig.log.Count("OVWorldEntry failed"), 1);
    // Nothing of the entry may remain once the player is back at signing in.
    EXPECT_FALSE(rig.client.preparingWorld || rig.client.worldEntry || rig.world.preparing);
  }
}

TEST(WorldEntry, AConnectionLostWhileLoadingKeepsItsOwnTextAndFreesTheGate) {
  EntryRig rig;
  rig.HoldOnLoadingScreen();
  // Held here because its reason is read after the client has gone back to signing in.
  const auto session = rig.client.session;
  rig.servers.Kick();
  rig.AwaitSignInScreen();
  rig.player.Wait(0.1);
  EXPECT_EQ(rig.client.message, session->LastFailure());
  // The lost connection has its own text, and the entry that it ends must not put another over it
  // or count as a failure of its own.
  EXPECT_EQ(rig.log.Count("OVWorldEntry failed"), 0);

  rig.world.held = false;
  SignInTo(rig, rig.servers);
  rig.Enter();
}

TEST(WorldEntry, AnEntryThatFailsAtTheServerIsNotReportedAsReady) {
  EntryRig rig;
  rig.HoldOnLoadingScreen();
  // While it is paused, the client does not hear that the session has ended; the entry goes on and finds out by itself.
  rig.client.applicationPaused = true;
  rig.servers.CutConnections();
  rig.Until([&] { return rig.client.Stage() == SessionStage::Failed; });
  const std::string reason = rig.client.session->LastFailure();
  rig.world.held = false;
  rig.Until([&] { return !rig.client.preparingWorld; });
  EXPECT_EQ(rig.client.message, reason);
  EXPECT_LT(rig.client.worldLoadProgress, 1);
}

TEST(WorldEntry, ContentThatDoesNotStartIsTriedOnceMore) {
  SandboxServers servers;
  ClientRig rig({.configureHost = [](HostConfiguration& host) {
    host.ConfigureGameDelivery(*Uri::Parse("https://127.0.0.1:1/"), EquipmentReleaseKeyRotation::Deployed().current,
                               31);
  }});
  rig.Play("tap #auth-bootstrap-retry");
  // One failure from the start and one from the tapped retry; choosing a character below adds the
  // third.
  rig.Until([&] { return rig.log.Count("failed:HttpError") == 2; });

  rig.client.session = std::make_shared<GameSession>();
  rig.client.session->Login(servers.Host(), servers.Port(), servers.Login(), Secret(servers.Password())).Detach();
  AwaitLobby(rig);
  rig.client.session->SelectCharacter(0).Detach();
  rig.Until([&] { return rig.client.Stage() == SessionStage::Disconnected; });
  EXPECT_EQ(rig.client.message, rig.features.host.GameContentNotice());
  EXPECT_EQ(rig.log.Count("failed:HttpError"), 3);
}

TEST(WorldEntry, AStalledWorldIsGivenUp) {
  support::JumpingClock clock;
  {
    EntryRig rig({.clock = &clock});
    rig.HoldOnLoadingScreen();
    rig.Until([&] {
      clock.Advance(1);
      return !rig.client.preparingWorld;
    });
    EXPECT_EQ(rig.client.message, "Загрузка мира остановилась: нет прогресса 60 секунд. Можно повторить попытку.");
    EXPECT_EQ(rig.log.Count("watchdog · stalled"), 1);
  }
  ResetRuntime();  // the session's workers end before their clock
}

TEST(WorldEntryWatch, CountsOnlyTimeWithoutProgressInWhichTheAppRan) {
  // In each case firesAt is the second in which the watch cancels the entry. Progress that moves
  // at 30 puts the stall off to 30 + 60 = 90. A leap of 600 at second 10 is time in which the app
  // did not run, so the stall still comes at 60. A new message or a touched transfer each second
  // holds the stall off, and the limit of 300 ends the entry instead.
  const struct {
    const char* name;
    std::function<void(ClientState&, ManualClock&, int second)> each;
    int firesAt;
  } cases[] = {
      {"stalled", [](auto&, auto&, int) {}, 60},
      {"stalled", [](auto& client, auto&, int second) { client.worldLoadProgress = second >= 30 ? 0.5f : 0; }, 90},
      {"stalled", [](auto&, auto& clock, int second) { clock.Advance(second == 10 ? 600 : 0); }, 60},
      {"limit", [](auto& client, auto&, int second) { client.message = Concat(second); }, 300},
      {"limit", [](auto&, auto&, int) { AssetTransferActivity::Touch(); }, 300},
  };
  for (const auto& [name, each, firesAt] : cases) {
    support::LogLines log;
    ManualClock clock;
    ClientState client(clock);
    const CancelSource entry = client.worldEntry.emplace();
    const WorldEntryWatch watch(client, entry);
    int second = 0;
    // The watch does its work in frames, so some run after each second. The bound of 1000 ends the
    // loop if it never fires.
    while (!entry.IsCancelled() && second < 1000) {
      each(client, clock, ++second);
      clock.Advance(1);
      support::RunFrames(2);
    }
    EXPECT_EQ(second, firesAt);
    EXPECT_TRUE(watch.Fired());
    EXPECT_EQ(log.Count(Concat("watchdog · ", name)), 1);
  }
}

// The rig is a temporary and is destroyed at the end of the statement, with the entry still held.
TEST(WorldEntry, TheClientMayEndInTheMiddleOfIt) { EntryRig().HoldOnLoadingScreen(); }

TEST(ReportContext, SaysWhereThePlayerIsAndCutsTheStatus) {
  EntryRig rig;
  rig.Enter();
  rig.client.message = std::string(300, 'x');
  EXPECT_EQ(rig.log.Count(" → InWorld"), 1);
  std::string context;
  // Reports reach the lambda while this object lives; context is declared first, so it outlives
  // the subscription.
  const Subscription listening =
      CrashReports::Reported().Subscribe([&](const CrashReports::Problem& problem) { context = problem.context; });
  CrashReports::Report("ui", "something");
  EXPECT_THAT(context, testing::StartsWith("stage: InWorld\nping_ms: "));
  EXPECT_THAT(context, HasSubstr("character: " + rig.client.stores.world.Player()->name + "\nposition: "));
  // Of the 300 letters 200 are kept; the line break right after them shows the cut.
  EXPECT_THAT(context, HasSubstr(", models_hidden: 0\npreparing_world: False\nstatus: " + std::string(200, 'x') +
                                 "\nbattery: "));
}

}  // namespace
}  // namespace orvessa
