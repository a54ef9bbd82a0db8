/*
 * Starts a content host again and again on one device folder, against a local server that
 * publishes small games, and checks what is fetched, bound, kept and reported. A test publishes a
 * game, starts the host, and then reads its notice, the server's request counts, the world's files
 * and the log. The site and its storage last for the whole test while each start replaces the
 * host, so a later start finds what an earlier one left behind. Faults set on the server are
 * lifted with Behave before a test expects the server to serve again.
 */
#include <gmock/gmock.h>

#include "data/catalog/display_data_provider.h"
#include "data/languages/localization_service.h"
#include "host/content_host.h"
#include "host/delivery/planned_geometry.h"
#include "import/texture_bank/texture_bank.h"
#include "models/catalogs/external_model_content.h"
#include "runtime/preferences.h"
#include "small_game.h"
#include "support/await.h"
#include "support/engine/engine_fixture.h"
#include "support/import/textured_files.h"
#include "support/log_lines.h"
#include "world/regions/world_location_catalog.h"

namespace orvessa {
namespace {

using support::Thrown;
using testing::HasSubstr;
using testing::StartsWith;
namespace faults = support::faults;

// A start that finds everything in place ends with exactly this text. Tests compare with
// StartsWith where more words may follow it.
constexpr const char* Ready = "Игровые файлы готовы. Можно входить в игру.";

class Delivery : public EngineFixture {
 protected:
  // The language is chosen before the first start because the tests expect the item's Russian
  // name. The Publish at the end gives each test a default game to begin from.
  Delivery() {
    LocalizationService::Reset(site.storage, "ru");
    LocalizationService::Initialize();
    Publish({});
  }
  // Members are destroyed only after this body has run, so the host is ended by hand to be gone
  // before the localization is reset.
  ~Delivery() override {
    host.reset();
    LocalizationService::Reset();
  }

  // Publishes the game in the way the build does.
  GameSnapshotIdentity Publish(const SmallGame& game, int rendererAbi = 3) {
    game.Write(site);
    // With onlyIfChanged, publishing the same game twice returns the identity of the release that
    // is already there, with the sequence 1800000000. A changed game gives a newer release.
    return site.Publish({.rendererAbi = rendererAbi, .leastSequence = 1'800'000'000, .onlyIfChanged = true});
  }
  // Starts the program again on the same device.
  void Begin(int versionCode = 46) {
    // The old host goes first, so that its last requests are not counted for the new start and two
    // hosts do not work on the same storage.
    host.reset();
    site.server.ForgetRequests();
    host.emplace(engine, site.storage);
    host->configuration.ConfigureNetwork(site.Downloads().network);
    // The version code decides whether this program can use a release: 46 accepts renderer ABI 3,
    // while a test below passes 33 and is refused.
    host->configuration.ConfigureGameDelivery(site.server.Origin(), site.signer.PublicKey(), versionCode);
    host->Start();
  }
  // Starts the program, and returns the notice at the end of its start.
  std::string Start(int versionCode = 46) {
    Begin(versionCode);
    return After(host->StartupEnded());
  }
  // Serves starts, retries and checks alike. The notice changes while the work goes on, so it is
  // read only when the task has ended.
  std::string After(Task<> work) {
    Await(work);
    return host->GameContentNotice();
  }
  std::string ItemName() {
    DisplayAnswer answer;
    // The first answers may be provisional, so frames pass until one is final. A final answer
    // without a record gives an empty name.
    StepUntil([&] { return (answer = MobileDisplayOverlay::Find("item", SmallGame::Coat)).IsFinal(); });
    return answer.record ? answer.record->name : "";
  }
  // The host's state, for values that the world's features would set.
  HostState& State() { return const_cast<HostState&>(host->State()); }
  // Belongs to the present host, so ask for it again after each start instead of keeping the
  // reference.
  const std::shared_ptr<ContentDeliverySession>& World() { return State().content.regions.session; }
  bool HasWorldFile(const std::string& path) { return InfoOf(World()->Root() / path).has_value(); }
  // Blobs are requested by the hash of their content, so this hash is enough to count or spoil the
  // requests for one source file. Publish rewrites the sources: take the hash of an old file
  // before publishing the next game.
  std::string BlobOf(const std::string& source) { return support::HashOf(ReadFile(site.source / source, Mebibyte)); }

  const std::string pack = Concat(SmallGame::Town, "/pack/region.ovr");
  support::LogLines log;
  support::ContentSite site;
  // Declared last and therefore destroyed first, while the site and the log that it works with
  // still exist.
  std::optional<ContentHost> host;
};

TEST_F(Delivery, AFirstStartFetchesWhatAStartNeedsAndBindsIt) {
  Begin();
  // Begin returns before the content is bound. Until then a lookup throws, so a caller can't
  // mistake missing content for an item without a model.
  EXPECT_FALSE(host->GameContentReady());
  EXPECT_EQ(Thrown([&] { host->Lookup().WeaponBindingLookup(); }),
            "InvalidOperationError: Каталог экипировки ещё загружается");
  std::vector<std::string> told;
  // Opening the notice hands back the function that takes its lines. It is replaced before the
  // test first waits, so that the lines of the download reach this vector.
  host->Delivery().packs.openNotice = [&](std::string) {
    return [&](std::string line, auto...) { told.push_back(line); };
  };
  EXPECT_THAT(After(host->StartupEnded()), StartsWith(Ready));
  EXPECT_TRUE(host->GameContentReady() && !host->GameContentBusy() && !host->Activity().worldPackDownload);
  EXPECT_THAT(told, testing::Contains("Можно свернуть игру — загрузка продолжится"));

  EXPECT_TRUE(HasWorldFile(pack));
  EXPECT_EQ(site.server.Count(BlobOf("models/models/weapon-1/weapon-1.glb")), 0) << "models and chunks come on demand";
  EXPECT_EQ(ItemName(), "Плащ");
  // The index places the wood on tile 21, 22 and the town on tile 22, 22.
  EXPECT_EQ(State().content.worldLocations->Find({21, 22}), "world-21-22");
  const ModelLookup& lookup = host->Lookup();
  // The small game binds its sword as "Dual", so one model is expected with two attachments.
  EXPECT_EQ(lookup.WeaponBindingLookup()(SmallGame::Sword).value().attachments->size(), 2u);
  EXPECT_EQ(Await(lookup.ArmorBindingLookup()("melf", 10, SmallGame::Coat, {})).value().parts.at(0).mesh, "set.coat");
  EXPECT_TRUE(Await(lookup.ArmorBindingLookup()("melf", 11, 0, {}))) << "the program's own trousers";
  EXPECT_EQ(lookup.NetworkNPCModel(SmallGame::Wolf), "npc-wolf");
  // The small game binds no NPC of this number, yet the lookup still gives a name, with the number
  // in it.
  EXPECT_EQ(lookup.NetworkNPCModel(20130), "npc-20130");
  EXPECT_THAT(log.All(LogLevel::Warning), testing::IsEmpty());

  // The catalog has a row for each language, so the switch needs no new start.
  LocalizationService::SetLanguage("en");
  EXPECT_EQ(ItemName(), "Coat");
  // The overlay is reached through static functions, so it has to disappear together with the host
  // that installed it.
  host.reset();
  EXPECT_FALSE(MobileDisplayOverlay::Current());
}

TEST_F(Delivery, ALaterStartOnlyAsksForTheReleaseAndNeedsNoServer) {
  Start();
  // Begin forgets earlier requests, so the counts below belong to the second start alone.
  EXPECT_EQ(Start(), Ready);
  ASSERT_EQ(site.server.Count(), 1);
  EXPECT_EQ(site.server.Count("game.release.json"), 1);

  // Silence, a redirect and error codes must all lead to the same result: the release on the
  // device is used, and the player sees no failure.
  for (const support::Fault& fault :
       {faults::Nothing(), faults::Redirect(), faults::Status(404), faults::Status(500), faults::Status(503)}) {
    site.server.Behave();
    site.server.Misbehave("", fault);
    EXPECT_EQ(Start(), Ready);
    EXPECT_EQ(ItemName(), "Плащ");
  }
  // One line for each of the five faults. The two starts before the loop reached the server and
  // added none.
  EXPECT_EQ(log.Count("offline start"), 5);
}

TEST_F(Delivery, AFullVerificationMendsWhatTheReceiptHides) {
  Start();
  // The request must be made before the file is deleted, because an ordinary start relies on the
  // receipt and would not look for the missing file.
  host->Delivery().ScheduleFullGameContentVerification();
  const std::string hash = BlobOf("ui/page-0/mip-0.astc");
  host.reset();
  DeleteFile(site.cache / DeliveredFile::Of(hash, 1).path);
  EXPECT_THAT(Start(), StartsWith(Ready));
  // Only the deleted file has to come again, and the request for a verification is used up once it
  // has succeeded.
  EXPECT_EQ(site.server.Count(hash), 1);
  EXPECT_EQ(Prefs().GetInt(DeliveryStartup::VerifyKey), 0);
}

TEST_F(Delivery, AFullVerificationWaitsForTheServer) {
  Start();
  host->Delivery().ScheduleFullGameContentVerification();
  // The start must succeed without the server, but it may not count as the verification. The key
  // stays 1 over that start and falls to 0 after the next one that reaches the server.
  site.server.Misbehave("", faults::Nothing());
  EXPECT_EQ(Start(), Ready);
  EXPECT_EQ(Prefs().GetInt(DeliveryStartup::VerifyKey), 1);
  site.server.Behave();
  EXPECT_THAT(Start(), StartsWith(Ready));
  EXPECT_EQ(Prefs().GetInt(DeliveryStartup::VerifyKey), 0);
}

TEST_F(Delivery, ANewerReleaseIsFoundByACheckAndAppliedByTheNextStart) {
  const GameSnapshotIdentity first = Publish({});
  EXPECT_EQ(first.ToString(), first.ManifestSHA256() + "/1800000000") << "what has not changed is not published again";
  Start();
  DeliveryStartup& delivery = host->Delivery();
  EXPECT_EQ(After(delivery.CheckGameContentUpdates()), "Установлена актуальная версия ресурсов.");
  // No newer release was found, so scheduling leaves no request for the next start.
  delivery.ScheduleGameContentUpdate();
  EXPECT_FALSE(delivery.GameContentApplyRequested());

  // Taken now, because the next Publish replaces the source file and with it the hash.
  const std::string oldNames = BlobOf("catalog/shared.sqlite");
  Publish({.itemName = "Накидка"});
  site.maker.DeleteOldScopes();
  EXPECT_EQ(ListFolder(site.tree / "releases/catalog").size(), 1u);
  site.server.ForgetRequests();
  EXPECT_THAT(After(delivery.CheckGameContentUpdates()), StartsWith("Обновление найдено."));
  // A check reads only what describes the release. It fetches no blobs and leaves the old names in
  // use until the next start.
  EXPECT_EQ(site.server.Count("blobs/"), 0);
  EXPECT_EQ(ItemName(), "Плащ");
  delivery.ScheduleGameContentUpdate();
  EXPECT_TRUE(delivery.GameContentApplyRequested());

  // The sweep spares files that were written in the last minutes.
  const FilePath oldBlob = site.cache / DeliveredFile::Of(oldNames, 1).path;
  host.reset();
  // Moves the file's time back by 3600 seconds, an hour, so that the sweep no longer spares it as
  // recent.
  SetWritten(oldBlob, InfoOf(oldBlob).value().written - 3600 * TicksPerSecond);
  EXPECT_THAT(Start(), StartsWith(Ready));
  EXPECT_EQ(ItemName(), "Накидка");
  EXPECT_FALSE(host->Delivery().HasGameContentUpdate() || host->Delivery().GameContentApplyRequested());
  // Only the item's name has changed, so the models and world roles are the same as before and are
  // not asked for again.
  EXPECT_EQ(site.server.Count("releases/models/") + site.server.Count("releases/world/"), 0);
  EXPECT_FALSE(InfoOf(oldBlob));
  // A third start on an unchanged release must not sweep again: the count stays at two, one for
  // each release.
  Start();
  EXPECT_EQ(log.Count("OVCacheSweep release="), 2) << "once for each release";
}

TEST_F(Delivery, AReleaseThatCannotBeUsedSaysWhyAndCanBeTriedAgain) {
  // Each game has one flaw in its map index: the name of the job in the first, the name of the
  // file in the second.
  const std::pair<SmallGame, std::string> broken[] = {
      {{.indexJob = "index"}, "Внешнему миру требуется точный индекс карт"},
      {{.indexFile = "index.json"}, "Неверный индекс карт выпуска"}};
  for (const auto& [game, reason] : broken) {
    Publish(game);
    EXPECT_EQ(Start(), "Не удалось открыть ресурс: " + reason);
    EXPECT_TRUE(host->GameContentCanRetry() && !host->GameContentReady());
    // A retry runs on the same host and fails for the same reason, but its notice begins with
    // other words than that of a start.
    EXPECT_EQ(After(host->RetryGameContentStartup()), "Не удалось подготовить ресурсы: " + reason);
  }
  Publish({.itemName = "Накидка"});
  EXPECT_THAT(Start(33), StartsWith("Не удалось открыть ресурс: ")) << "this client has an older renderer";
  // A refused release must leave nothing bound, not even the parts that could have been opened.
  EXPECT_FALSE(State().content.gameSnapshot);

  site.server.Misbehave("releases/catalog/", faults::Status(404));
  EXPECT_THAT(Start(), StartsWith("Не удалось открыть ресурс: ")) << "a whole role is missing";
  EXPECT_TRUE(host->GameContentCanRetry() && !State().content.gameSnapshot);
  EXPECT_EQ(After(host->RetryGameContentStartup()), "Не удалось подготовить ресурсы: Asset response status 404");
  site.server.Behave();

  // The release itself can be read, but one blob arrives with content that does not match its
  // hash.
  site.server.Misbehave(BlobOf("catalog/shared.sqlite"), faults::WrongHash());
  EXPECT_THAT(Start(), HasSubstr("SHA-256"));
  site.server.Behave();
  EXPECT_THAT(After(host->RetryGameContentStartup()), StartsWith(Ready));
  EXPECT_FALSE(host->GameContentCanRetry());
}

TEST_F(Delivery, ACancelledDownloadGoesOnFromWhatItHas) {
  const std::string packBlob = BlobOf("world/" + pack);
  // The stalled answer keeps the pack's download open, so the cancellation surely falls in the
  // middle of it.
  site.server.Misbehave(packBlob, faults::Stall());
  Begin();
  StepUntil([&] { return site.server.Count(packBlob) > 0; });
  // The pack's large file alone has 50,000 bytes, so a greater total shows that other files are
  // counted with it.
  EXPECT_GT(host->Activity().worldPackDownload.value().totalBytes, 50'000);
  host->Delivery().CancelGameContentUpdate();
  // A cancelled start ends as a completed task with its own notice and does not throw.
  EXPECT_EQ(After(host->StartupEnded()), "Подготовка отменена. Скачанные файлы сохранены.");
  EXPECT_FALSE(host->Activity().worldPackDownload);

  site.server.Behave();
  site.server.ForgetRequests();
  EXPECT_EQ(After(host->RetryGameContentStartup()), Ready);
  // Requests for all roles less those for the world. Zero means that the first attempt had already
  // stored what describes the other roles.
  EXPECT_EQ(site.server.Count("releases/") - site.server.Count("releases/world/"), 0);
  EXPECT_TRUE(HasWorldFile(pack));
}

TEST_F(Delivery, ItEndsQuietlyAtAnyMomentOfAStart) {
  // Each round destroys the host of the round before in the middle of its start: the first after
  // revision 2 is reached, the second after revision 3, and so on. The loop ends when a start gets
  // through to ready content.
  for (int notices = 1; !host || !host->GameContentReady(); ++notices) {
    Begin();
    // The second condition is for a start that completes with fewer notices than asked for, which
    // would otherwise be waited for in vain.
    StepUntil([&] { return host->GameContentRevision() > notices || host->StartupEnded().IsCompleted(); });
    ASSERT_FALSE(host->GameContentCanRetry()) << host->GameContentNotice();
  }
  EXPECT_THAT(log.All(LogLevel::Error), testing::IsEmpty());
}

TEST_F(Delivery, PacksReplaceTheirOwnChunksAndAFailedPrefetchOnlyWaitsForTheNextStart) {
  site.server.Misbehave(BlobOf("world/" + pack), faults::Status(404));
  // The pack is only a prefetch, so its loss is logged and does not keep the player out.
  EXPECT_THAT(Start(), StartsWith(Ready));
  EXPECT_EQ(log.Count("OVWorldPacks prefetch failed"), 1);
  const auto plan = std::make_shared<GameDownloadPlan>();
  const std::string townChunk = Concat(SmallGame::Town, "/chunk.glb"),
                    woodChunk = Concat(SmallGame::Wood, "/chunk.glb");
  // Without its pack the town must be loaded from the single chunk, like the wood, which has no
  // pack at all.
  Await(AddGeometry(plan, World(), "world-22-22", townChunk, {}));
  Await(AddGeometry(plan, World(), "world-21-22", woodChunk, {}));
  // Two chunks and two companions make four. Both regions use the same crate and picture, so their
  // two mips are the same files and bring the total to six.
  EXPECT_EQ(plan->FileCount(), 6) << "each with its companion, and the two mips once";
  Await(plan->Ensure({}));
  ASSERT_TRUE(HasWorldFile(townChunk));

  site.server.Behave();
  Start();
  EXPECT_TRUE(HasWorldFile(pack) && HasWorldFile(woodChunk));
  // The pack now holds the town, so its loose chunk is removed. The wood has no pack and keeps its
  // own.
  EXPECT_FALSE(HasWorldFile(townChunk));
  EXPECT_EQ(support::FilesIn(World()->Root() / "textures").size(), 2u) << "the wood still needs them";

  // The town now has two pack.json files. The start reports that this world has no packs and goes
  // on.
  Publish({.groundSeed = 2, .secondPack = true});
  Start();
  EXPECT_EQ(log.Count("OVWorldPacks none in this world version"), 1);
}

TEST_F(Delivery, ARefreshAppliesANewerReleaseButNeverInTheWorld) {
  Start();
  // The last argument lets the caller say whether the refresh is still wanted. Left empty, it sets
  // no such condition.
  const auto refresh = [&](std::function<bool()> current = {}) {
    return host->Delivery().RefreshWorldCatalog([] { return true; }, {}, current);
  };
  EXPECT_FALSE(Await(refresh()));
  EXPECT_THAT(host->GameContentNotice(), StartsWith("Каталог карт актуален."));

  Publish({.itemName = "Накидка", .groundSeed = 2});
  // In the world the refresh returns false without an exception and only marks the newer release
  // as waiting, because content in use must not be exchanged there.
  State().networkWorld = true;
  EXPECT_FALSE(Await(refresh()));
  EXPECT_THAT(host->GameContentNotice(), HasSubstr("Выйдите из мира"));
  EXPECT_TRUE(host->Activity().newerReleaseWaits);
  State().networkWorld = false;
  // A caller who no longer wants the result gets a cancellation, and the old names stay bound.
  EXPECT_THROW(Await(refresh([] { return false; })), CancelledError);
  EXPECT_EQ(ItemName(), "Плащ");

  // Stands for a load that is still running. The refresh has to wait until it ends, which the
  // reset below brings about.
  std::optional<HostOperation> loading(std::in_place, State());
  const Task<bool> waiting = refresh();
  StepUntil([&] { return host->GameContentNotice().starts_with("Завершение предыдущей загрузки"); });
  loading.reset();
  EXPECT_TRUE(Await(waiting));
  EXPECT_EQ(ItemName(), "Накидка");
  EXPECT_TRUE(host->GameContentReady() && HasWorldFile(pack) && !host->Activity().newerReleaseWaits);
}

TEST_F(Delivery, APrefetchIsSharedWithTheLoadAndEndsWithItsContent) {
  Start();
  AppearancePreparation& appearances = host->Appearances();
  EXPECT_FALSE(appearances.CaptureAppearancePreparation()) << "without a texture bank";
  const support::SmallBank paint;
  support::WriteAll(site.tree / "textures", paint.files);
  State().content.gameTextureBank = Await(TextureBank::OpenRemote(
      *site.server.Origin().Resolve("textures/"), site.storage / "bank",
      support::Declared(paint.files, "manifest.json"), {}, PartialBanks::Refused, site.Downloads()));
  // Ties the prefetch to the content bound at this moment, which the end of the test relies on.
  const auto context = appearances.CaptureAppearancePreparation();
  ModelCatalogFile geometry = State().content.externalModels->Geometry("weapon-1");
  site.server.ForgetRequests();
  const Task<std::int64_t> prefetch = appearances.PrepareAppearanceFiles(context, "weapon-1", geometry, {});
  EXPECT_TRUE(host->Models().NetworkAvatarFilesInFlight("weapon-1"));
  // Joins the prefetch already under way. The single request for the geometry below shows that the
  // file was not fetched twice.
  Await(host->Models().PrepareNetworkAvatarFiles("weapon-1"));
  // The result counts the companion files too, so it exceeds the size of the geometry alone.
  EXPECT_GT(Await(prefetch), geometry.bytes);
  EXPECT_EQ(site.server.Count(geometry.sha256), 1);
  // The load must now manage with the files on the device, as every request would fail.
  site.server.Misbehave("", faults::Status(404));
  EXPECT_TRUE(Await(host->Models().LoadNetworkAvatar("weapon-1", {})));
  site.server.Behave();

  // One byte more than the catalog says is enough for the geometry to be refused.
  ++geometry.bytes;
  const auto again = [&] { Await(appearances.PrepareAppearanceFiles(context, "weapon-1", geometry, {})); };
  EXPECT_EQ(Thrown(again), "DataError: Appearance geometry identity changed");
  host->SetStreamingPaused(true);
  EXPECT_FALSE(appearances.CaptureAppearancePreparation());
  host->SetStreamingPaused(false);
  Publish({.itemName = "Накидка"});
  ASSERT_TRUE(Await(host->Delivery().RefreshWorldCatalog([] { return true; }, {})));
  // The geometry is still one byte off, so a cancellation instead of the DataError shows that the
  // outdated context is noticed first.
  EXPECT_THROW(again(), CancelledError);
}

TEST_F(Delivery, ARefreshThatFailsLeavesTheContentInUse) {
  Start();
  // A copy, to be compared with what is bound after both failures.
  const GameSnapshot before = State().content.gameSnapshot;
  Publish({.itemName = "Накидка", .indexFile = "index.json"});
  EXPECT_THAT(Thrown([&] { Await(host->Delivery().RefreshWorldCatalog([] { return true; }, {})); }),
              HasSubstr("Неверный индекс карт выпуска"));

  // The player enters the world while the new catalog is being opened.
  Publish({.itemName = "Накидка"});
  const Task<bool> overtaken = host->Delivery().RefreshWorldCatalog([] { return true; }, {});
  // Metadata that is no longer ready marks the moment when the old catalog has been put aside and
  // the new one is not yet in place.
  StepUntil([&] { return !State().metadataReady; });
  State().networkWorld = true;
  // Entering the world wins over the refresh, which must then put the old content back, as the
  // checks below require.
  EXPECT_THROW(Await(overtaken), CancelledError);
  State().networkWorld = false;

  EXPECT_EQ(State().content.gameSnapshot, before);
  EXPECT_TRUE(host->GameContentReady());
  EXPECT_EQ(ItemName(), "Плащ");
}

}  // namespace
}  // namespace orvessa
