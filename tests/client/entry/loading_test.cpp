/*
 * Checks what the player sees while something loads, and the bookkeeping behind it.
 * LoadingProgress turns stage reports into one rising value, LoadingGlide smooths it for the bar,
 * and LoadingTips fills the wait. The screens for map downloads, world faults and network failures
 * are driven through a rig by setting the state of its OpenWorld. LoadClocks and the lobby warm-up
 * are checked by their log lines, flags and stored preferences, with a manual clock where exact
 * times matter.
 */
#include <gtest/gtest.h>

#include "actors/templates/template_rules.h"
#include "content/transfer/network_failure_report.h"
#include "controls/control_features.h"
#include "data/languages/localization_service.h"
#include "engine/render/drawing.h"
#include "entry_rig.h"
#include "host/delivery/size_text.h"
#include "import/pacing/world_import_budget.h"
#include "measure/perf_flags.h"
#include "runtime/preferences.h"
#include "runtime/resources.h"
#include "support/content/content_site.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/scripted_services.h"

namespace orvessa {
namespace {

using testing::HasSubstr;

float FillOf(const ClientRig& rig) { return rig.player.Get(".loading-fill")->Inline(style::Width)->value; }

TEST(LoadingProgress, StagesShareTheScaleAndItNeverGoesBack) {
  LoadingProgress progress;
  progress.Begin(LoadingPlan::Entry, 0);
  // The stages of Entry share one bar: Files at half gives 0.14 and ends at 0.2. A finished
  // Content stage does not reach past 0.14 and changes nothing, and NaN counts as the start of
  // World, which is where Files ends.
  EXPECT_FLOAT_EQ(progress.Report(LoadingStage::Files, 0.5f, 1), 0.14f);
  EXPECT_FLOAT_EQ(progress.StageEnd(), 0.2f);
  EXPECT_FLOAT_EQ(progress.Report(LoadingStage::Content, 1, 2), 0.14f);
  EXPECT_FLOAT_EQ(progress.Report(LoadingStage::World, NAN, 3), 0.2f);

  EXPECT_FALSE(progress.Continue(LoadingPlan::Entry, 4, 60)) << "nobody handed it over";
  // HandOff at 10 with a limit of 60 lets the same plan go on at 70 but not at 71; another plan
  // starts from zero even in time.
  for (const auto& [plan, at, continues] :
       {std::tuple(LoadingPlan::Entry, 70, true), {LoadingPlan::Entry, 71, false}, {LoadingPlan::Region, 11, false}}) {
    progress.Begin(LoadingPlan::Entry, 0);
    progress.Report(LoadingStage::Files, 1, 5);
    progress.HandOff(10);
    EXPECT_EQ(progress.Continue(plan, at, 60), continues);
    EXPECT_FLOAT_EQ(progress.Value(), continues ? 0.2f : 0);
  }
  EXPECT_FLOAT_EQ(progress.Report(LoadingStage::World, 7, 12), 0.95f);
  progress.Complete(13);
  EXPECT_EQ(progress.Report(LoadingStage::Files, 0, 14), 1);

  // Finished parts plus the share of the current one: (3 + 50/100) / 6 = 0.583. With an unknown
  // total, -1, the last two numbers give the share: (0 + 3/4) / 6 = 0.125.
  EXPECT_NEAR(LoadingProgress::ContentFraction(3, 6, 50, 100, 0, 9), 0.583, 1e-3);
  EXPECT_FLOAT_EQ(LoadingProgress::ContentFraction(0, 6, 50, -1, 3, 4), 0.125f);
  EXPECT_EQ(LoadingProgress::ContentFraction(6, 6, 0, -1, 0, 0), 1);
}

TEST(LoadingGlide, CatchesUpCreepsToTheEndOfTheStageAndIsNeverFull) {
  LoadingProgress progress;
  LoadingGlide glide;
  const auto after = [&](int ticks) {
    float shown = 0;
    for (int i = 0; i < ticks; ++i) shown = glide.Glide(progress, progress.Value(), 0.1);
    return shown;
  };
  progress.Begin(LoadingPlan::Entry, 0);
  progress.Report(LoadingStage::Files, 0.5f, 0);
  EXPECT_FLOAT_EQ(glide.Glide(progress, progress.Value(), 30), 0.07f) << "a long frame counts as a tenth of a second";
  // Two seconds carry the bar past the reported 0.14, and it creeps on towards StageEnd, 0.2,
  // without a new report.
  EXPECT_THAT(after(20), testing::AllOf(testing::Gt(0.14f), testing::Lt(0.17f)));
  EXPECT_FLOAT_EQ(after(1000), 0.2f);
  progress.Complete(0);
  EXPECT_FLOAT_EQ(after(1000), 0.995f);
  progress.Begin(LoadingPlan::Region, 0);
  EXPECT_LT(after(1), 0.01f);
}

TEST(LoadingScreen, StaysUntilTheWorldCanBeDrawnAtOnce) {
  EntryRig rig({.graphics = Graphics::Offscreen, .width = 800, .height = 360});
  rig.PressEnter();
  rig.Until([&] { return rig.engine.drawing.isCovered; });
  // The comparison runs before the return, so the frame on which the cover goes is checked too.
  rig.Until([&] {
    EXPECT_EQ(rig.Sees("#world-load-fill"), rig.engine.drawing.isCovered);
    return !rig.engine.drawing.isCovered;
  });
  EXPECT_TRUE(rig.client.InWorld());
}

TEST(LoadingScreen, KeepsItsBarAndItsTipAcrossRebuilds) {
  EntryRig rig;
  rig.HoldOnLoadingScreen();
  rig.player.Wait(2);
  const float fill = FillOf(rig);
  const std::string tip = rig.player.Text(".loading-tip");
  EXPECT_THAT(fill, testing::AllOf(testing::Gt(49), testing::Lt(78)));

  // Forces a rebuild of the interface. The fill may differ by 0.1, since the glide goes on; the
  // tip's opacity of 1 shows that it did not fade in anew.
  rig.features.ui.toolkitDirty = true;
  rig.player.Frame();
  EXPECT_NEAR(FillOf(rig), fill, 0.1);
  EXPECT_EQ(rig.player.Text(".loading-tip"), tip);
  EXPECT_EQ(rig.player.Get(".loading-tip")->Resolved(style::Opacity), 1);
  EXPECT_FALSE(rig.Sees(".loading-sweep"));

  // A sweep count of 5000 against a total of 4000 is held at the total, so the text never passes
  // 100%.
  rig.world.activity = {.worldPackDownload = {{.status = "Карты: 3%"}}, .cacheSweep = {{5000, 4000}}};
  rig.Play("see Карты: 3%\n see 100% (4\u00a0000 из 4\u00a0000)");
}

// A bare panel with the tips of a pack of the test's own.
struct TipsOf {
  // The members, tips included, exist before the pack is written, so LoadingTips has to read it no
  // earlier than Build, and the resource folder must be set by then.
  explicit TipsOf(std::string_view json) {
    std::filesystem::create_directories(folder.Path() / "LoadingTips");
    WriteFileSafely(folder.Path() / "LoadingTips/tips.json", AsBytes(json));
    ui.AddSheet(".loading-tip-more { position: absolute; left: 0; top: 0; right: 0; bottom: 0; }");
    SetResourceFolder(folder.Path());
    tips.Build(ui.Root());
    ui.Frame();
  }

  support::TempFolder folder;
  PanelTester ui;
  LoadingTips tips{ui.GetEngine()};
};

TEST(LoadingTips, FadeOutAndGiveWayToAnother) {
  TipsOf screen(
      R"({"seconds": 3, "tips": [{"text": [{"lang": "ru", "v": "a"}]}, {"text": [{"lang": "de", "v": "b"}]}]})");
  PanelTester& ui = screen.ui;
  // In a turn of 3 s the tip still shows at 2.2 s and is fading at 2.7 s; the text changes after
  // that, which the inner loop awaits for up to 40 frames. Each tip has a single language, ru or
  // de, and both are shown all the same.
  for (int turn = 0; turn < 6; ++turn) {
    const std::string tip = ui.Text(".loading-tip");
    ui.Wait(2.2);
    EXPECT_TRUE(ui.Root()->Find(".loading-tip--visible"));
    ui.Wait(0.5);
    EXPECT_FALSE(ui.Root()->Find(".loading-tip--visible"));
    for (int i = 0; i < 40 && ui.Text(".loading-tip") == tip; ++i) ui.Frame();
    EXPECT_EQ(ui.Text(".loading-tip"), tip == "a" ? "b" : "a");
  }
}

TEST(LoadingTips, TheCardOpensOnATapAndOutlastsARebuild) {
  TipsOf screen(R"({"seconds": 2, "tips": [{"text": [{"lang": "ru", "v": "tip"}], "more": {"image": "Absent",
      "text": [{"lang": "RU", "v": ""}, {"lang": "de", "v": "mehr"}, {"lang": "EN", "v": "more"}]}}]})");
  PanelTester& ui = screen.ui;
  EXPECT_EQ(screen.tips.Load().seconds, 15);
  ui.Tap(".loading-tip");
  // The first pass rebuilds with the card open and then taps it shut; the second rebuilds and
  // finds it gone.
  for (const bool open : {true, false}) {
    ui.Root()->Clear();
    screen.tips.Build(ui.Root());
    ui.Frame();
    ASSERT_EQ(bool(ui.Root()->Find("#loading-tip-more")), open);
    if (!open) break;
    // The empty Russian text is passed over for the English one, whose code is matched in capitals
    // too, and not for the German one that stands before it.
    EXPECT_EQ(ui.Text(".loading-tip-more-text"), "more");
    ui.Tap("#loading-tip-more");
  }
}

TEST(LoadingTips, ABrokenPackCostsOnlyTheTips) {
  support::LogLines log;
  EXPECT_EQ(TipsOf(R"({"tips": [{"text": 5)").ui.Root()->Count(), 0);
  EXPECT_EQ(log.Count("Loading tips unreadable: "), 1);
}

TEST(LoadingTips, TheBuiltInOnesSpeakEveryLanguage) {
  PanelTester ui;
  LoadingTips tips(ui.GetEngine());
  ASSERT_GT(tips.Load().tips.size(), 1u);
  for (const auto& language : LocalizationService::Languages()) {
    const auto speaks = testing::Contains(testing::Field(&LoadingTips::Entry::lang, language.code));
    for (const LoadingTips::Tip& tip : tips.Load().tips) {
      EXPECT_THAT(tip.text, speaks) << tip.id;
      EXPECT_THAT(tip.more ? tip.more->text : tip.text, speaks) << tip.id;
    }
  }
}

TEST(ContentScreens, TheMapDownloadStandsInForTheForm) {
  OpenWorld world;
  ClientRig rig({.world = &world});
  // A reference into the optional, so the changes below reach the screen. Resetting activity ends
  // its life, and it is not used after that.
  WorldPackProgress& download = world.activity.worldPackDownload.emplace(WorldPackProgress{.state = "Ищем карты"});
  rig.Play("see Ищем карты\n gone #auth-login");
  EXPECT_EQ(FillOf(rig), 0);
  // One byte below 2^30 still reads as 1023 МБ, cut and not rounded up; one byte more turns the
  // unit, and 1 of 4 ГБ is 25%.
  download = {.readyBytes = (1 << 30) - 1, .totalBytes = 1ll << 32};
  rig.Play("see 1023 МБ / 4,00 ГБ · 2");
  download.readyBytes = 1 << 30;
  rig.Play("see 1,00 ГБ / 4,00 ГБ · 25%");
  EXPECT_EQ(FillOf(rig), 25);
  world.activity = {};
  rig.Play("see #auth-login");
}

TEST(ContentScreens, AfterTheMapDownloadTheFormHoldsWhatWasTyped) {
  OpenWorld world;
  ClientRig rig({.world = &world});
  rig.Play("tap #auth-login\n text mirta\n tap #auth-password\n text secret");
  world.activity.worldPackDownload = {.state = "Ищем карты"};
  rig.Play("see Ищем карты\n gone #auth-login");
  world.activity = {};
  rig.Play("see #auth-login");
  EXPECT_EQ(rig.player.Get<TextField>("#auth-login")->Value(), "mirta");
  EXPECT_EQ(rig.player.Get<TextField>("#auth-password")->Value(), "secret");
}

TEST(ContentScreens, AFaultInTheWorldShowsItsPanelAndTheWaysOutThatExist) {
  EntryRig rig;
  rig.Enter();
  WorldRegionRecovery& recovery = rig.features.regionRecovery;
  recovery.RecoverFaultedWorldLoad("OVWorldRegion", IoError("late"));
  EXPECT_TRUE(rig.client.InWorld()) << "no preparation ran";

  // Sets up by hand the state of a running preparation. The kept CancelSource shares its state
  // with the client's, so the cancel can be seen here.
  const CancelSource preparation = rig.client.worldEntry.emplace();
  rig.client.preparingWorld = rig.client.busy = true;
  recovery.RecoverFaultedWorldLoad("OVWorldRegion", IoError("нет места"));
  rig.Play("see Загрузка локации прервалась: нет места");
  EXPECT_TRUE(preparation.IsCancelled());
  EXPECT_FALSE(rig.client.busy || rig.Sees(".net-diagnosis"));
  EXPECT_TRUE(rig.Sees("#world-load-retry"));
  rig.features.controls->movement.state.gate.Block(0, {});
  rig.player.Frame();
  EXPECT_FALSE(rig.Sees("Подгружается территория.")) << "nothing is loading any more";

  std::vector<bool> refreshes;
  // Records the argument in place of a real refresh, which tells the two buttons apart: the second
  // one asks to leave the world.
  recovery.refreshMissingWorldRegion = [&](bool exitWorld) {
    refreshes.push_back(exitWorld);
    return Task<>::Done();
  };
  rig.world.delivers = true;
  const WorldRegionUnavailableError missing(20, 21, "release");
  recovery.ObserveWorldRegionFailure(&missing);
  rig.Play("see #catalog-refresh");
  EXPECT_FALSE(rig.Sees("#catalog-leave-and-refresh"));
  rig.world.activity.newerReleaseWaits = true;
  rig.Play("tap #catalog-refresh\n tap #catalog-leave-and-refresh");
  EXPECT_THAT(refreshes, testing::ElementsAre(false, true));

  rig.Play("tap #world-load-leave\n see #auth-login");
  EXPECT_FALSE(rig.client.session || rig.world.open || rig.Sees("#catalog-refresh"));
}

TEST(NetworkCard, ExplainsAFailedTransferWithWhatTheDeviceAndTheGameSay) {
  // With a running clock, the session would soon check the network as well, and then blame the game server.
  ManualClock clock;
  EntryRig rig({.clock = &clock, .prepare = [](Device& device) {
                  PutScripted<ScriptedNetwork>(device.network).reachability = NetworkWatch::NoNetwork;
                  PutScripted<ScriptedScreen>(device.screen);
                }});
  rig.Enter();
  support::ContentSite site;
  site.server.Misbehave("blobs", support::faults::Cut());
  const auto downloader = std::make_shared<AssetBlobDownloader>(site.server.Origin(), site.cache, site.Downloads());
  const Task<FilePath> download = downloader->Fetch(AssetBlobIdentity(site.OfferBlob(support::Noise(1000, 1))), {});
  rig.Until([&] { return download.IsCompleted(); });
  // A genuine error from the downloader becomes the world's failure before the teleport, which
  // then runs into it and brings up the card.
  rig.world.failure = download.Error();
  rig.servers.RunCommand("teleport isle");
  rig.Play("see Truncated asset HTTPS response\n see на телефоне нет интернета");
  rig.Play("see Игровой сервер: на связи\n tap #net-copy");
  EXPECT_THAT(rig.engine.device.screen->Paste(), testing::AllOf(HasSubstr("нет интернета"), HasSubstr("truncated")));
}

TEST(LoadClocks, TheWorldCountsAsLoadedWhenNothingHasBeenMissingForACheck) {
  EntryRig rig;
  rig.Enter();
  ManualClock clock;
  // A client of its own with a manual clock, lent the rig's live session, so that the checks fall
  // at exact times.
  ClientState client(clock);
  client.session = rig.client.session;
  client.stores.world.Entity(0);
  LoadClocks clocks(client, rig.world);
  const auto check = [&](WorldBacklog backlog, int templateLoads = 0, double seconds = 0.25) {
    rig.world.backlog = backlog;
    clock.Advance(seconds);
    clocks.ObserveWorldClock(templateLoads);
  };

  // The position is logged rounded, 1.4 to 1 and -2.6 to -3. The second Begin closes the first
  // clock as replaced.
  clocks.BeginWorldClock("region", {1.4f, 0, -2.6f});
  clocks.BeginWorldClock("teleport", {});
  EXPECT_EQ(rig.log.Count("kind=region at=1,-3 outcome=replaced ready=- "), 1);
  // With checks 250 ms apart, there are holes at 500 and 750 and none at 1000, hence view and
  // circle; the two template loads seen at 500 are gone by 750, hence actors. Reduced chunks do
  // not count as holes but leave sharp unset: at 31,000 the clock still runs, and the next check,
  // at 31,250, closes it.
  check({});
  check({.missingCircleChunks = 9}, 2);
  check({.missingViewChunks = 1, .missingCircleChunks = 4});
  check({.reducedChunks = 3});
  check({.reducedChunks = 3}, 0, 30);
  EXPECT_EQ(rig.log.Count("kind=teleport"), 0);
  check({.reducedChunks = 3});
  EXPECT_EQ(rig.log.Count("outcome=ok ready=250 view=1000 circle=1000 actors=750 sharp=- total=31250 peak_view=1 "
                          "peak_circle=9 peak_actors=2 reduced=3 uploads=0"),
            1);

  clocks.BeginWorldClock("region", {});
  check({.missingViewChunks = 1}, 0, 121);
  EXPECT_EQ(rig.log.Count("outcome=timeout"), 1);
}

TEST(LoadClocks, ImportsHurryOnlyWhileTheFirstViewHasHolesAndTheFlagIsOn) {
  EntryRig rig;
  rig.Enter();
  ManualClock clock;
  ClientState client(clock);
  client.session = rig.client.session;
  client.stores.world.Entity(0);
  LoadClocks clocks(client, rig.world);
  const struct {
    const char* what;
    int flag, holes;
    double seconds;
    bool hurries;
  } cases[] = {{"holes", 1, 1, 20, true},
               {"the flag is switched off", 0, 1, 1, false},
               {"the view is whole", 1, 0, 1, false},
               {"it has lasted too long", 1, 1, 23, false}};
  for (const auto& [what, flag, holes, seconds, hurries] : cases) {
    PerfFlags::Set("holeburst", 1);
    clocks.BeginWorldClock("region", {});
    clocks.ObserveWorldClock(0);
    PerfFlags::Set("holeburst", flag);
    // One chunk of the circle stays missing, so the load is not over even where the view is whole.
    // Two checks of 20 s, 40 in all, still hurry; two of 23 s, 46 in all, do not.
    rig.world.backlog = {.missingViewChunks = holes, .missingCircleChunks = 1};
    for (int check = 0; check < 2; ++check) {
      clock.Advance(seconds);
      clocks.ObserveWorldClock(0);
    }
    EXPECT_EQ(LoadingSituation::Now().fillBurst, hurries) << what;
  }
  PerfFlags::Set("holeburst", 0);
}

TEST(LobbyWarmUp, TheBodyOfTheLastRunIsLoadedBeforeTheSignIn) {
  support::TempFolder folder;
  const RigOptions options{.prepare = [](Device& device) { device.facts.memoryMb = 3072; },
                           .dataFolder = folder.Path()};
  std::string body;
  {
    // The inner scope ends the first run before the second starts on the same data folder, where
    // the body was remembered.
    EntryRig rig(options);
    rig.Until([&] { return rig.log.Count("kind=lobby chars=5 outcome=ok") == 1; });
    body = rig.features.preview.Model();
  }
  ClientRig rig(options);
  rig.Until([&] { return rig.features.actors.templates.contains(body); });
  EXPECT_EQ(rig.log.Count("lobby warm jobs=3 creation=False"), 1) << "the body and what it wore";

  const LobbyWarmUp& warmUp = rig.features.lobbyWarmUp;
  // Newest first and without repeats: c, named twice, moves to the front, and the hat shared by
  // all stands once, behind it.
  for (const char* job : {"a", "b", "c", "d", "e", "f", "g", "c"}) warmUp.RememberLobbyBody(job, {"", "hat"});
  EXPECT_THAT(warmUp.LobbyWarmModels(), testing::ElementsAre("c", "hat", "g", "f", "e", "d", "b", "a"));
  std::vector<std::string> gear;
  // Of twenty pieces the stored text stops after the fifteenth, and the list to warm holds 12.
  for (int i = 1; i <= 20; ++i) gear.push_back(Concat(i));
  warmUp.RememberLobbyBody("z", gear);
  EXPECT_THAT(Prefs().GetText("lobby.warm"), testing::EndsWith("|14|15"));
  EXPECT_EQ(warmUp.LobbyWarmModels().size(), 12u);
}

using TemplateRules = EngineFixture;

TEST_F(TemplateRules, ABareBodyStandsInUntilThePlayersOwnCanBePublished) {
  ActorState actors;
  EXPECT_FALSE(TryPlaceholderModel(actors, "bare", "own"));
  // Indexing the map creates the entry, which is enough for the template to count as loaded.
  actors.templates["bare"];
  EXPECT_EQ(TryPlaceholderModel(actors, "bare", "own"), "bare");
  EXPECT_FALSE(TryPlaceholderModel(actors, "bare", "bare") || TryPlaceholderModel(actors, "", "wolf"));
  EXPECT_TRUE(ShowsPlaceholder(actors, "bare", "bare", "own", true));
  actors.templates["own"];
  // Once the own template is loaded, the last argument decides: with true the placeholder ends,
  // with false it stays. A body other than the bare one is no placeholder.
  EXPECT_FALSE(TryPlaceholderModel(actors, "bare", "own") || ShowsPlaceholder(actors, "bare", "bare", "own", true));
  EXPECT_TRUE(ShowsPlaceholder(actors, "bare", "bare", "own", false));
  EXPECT_FALSE(ShowsPlaceholder(actors, "bare", "other", "own", false));
}

}  // namespace
}  // namespace orvessa
