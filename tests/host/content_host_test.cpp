/*
 * Starts a content host on a temporary folder of manifests and models, and checks which models it
 * hands out and what it says when it refuses. Each test writes its packages, configures the host,
 * starts it, waits for the start to end and then loads models or reads the host's state.
 * Configuration has to come before the start, so a test that needs another one replaces the host,
 * while the files in the folder stay.
 */
#include "host/content_host.h"

#include <gmock/gmock.h>

#include "content/trust/sha256_digest.h"
#include "protocol/localization.h"
#include "runtime/json.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/glb_file.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using support::Thrown;
using testing::HasSubstr;

// Models are told apart by the name of a bone.
std::string ModelWithBone(std::string_view name) {
  return std::string(AsText(*gltf::GlbFile::Flag().With(R"("hip")", JsonQuote(name)).Pack()));
}

// Searches the object and everything below it, as a bone may sit at any depth.
bool Holds(const SceneObject& object, std::string_view name) {
  return object.name == name ||
         std::ranges::any_of(object.Children(), [&](auto* child) { return Holds(*child, name); });
}

// Has the form of a SHA-256 in lower-case hex, so it passes the check on configuring and fails
// only when compared with a real file.
const std::string SomeHash(64, 'a');
const AssetReleaseKey Key = EquipmentReleaseKeyRotation::Deployed().current;

std::string HashOf(std::string_view text) { return FastSha256::Hash(AsBytes(text)).Hex(); }
Uri Address(std::string_view text) { return *Uri::Parse(text); }

// Built once, so that the hash and size in the manifests belong to the very bytes that are
// packaged.
const std::string& Glb() {
  static const std::string file = ModelWithBone("packaged");
  return file;
}

Job ModelJob(std::string id) {
  static const Output body{"body.glb", HashOf(Glb()), std::ssize(Glb())};
  return {std::move(id), Job::Models, Job::Converted, {body}};
}

std::vector<Job> NumberedJobs(std::string_view prefix, int count) {
  std::vector<Job> jobs;
  for (int i = 0; i < count; ++i) jobs.push_back(ModelJob(Concat(prefix, i)));
  return jobs;
}

// By default SampleContent has two converted models and one that failed, and CollisionContent has
// an empty manifest. Each test starts with a configured host that has not been started.
class HostTest : public EngineFixture {
 protected:
  HostTest() {
    L::Publish("en", std::make_shared<L::Pack>());  // in Russian the game says less about a failure
    Package("SampleContent",
            {ModelJob("character-melf"), ModelJob("character-mfighter"), {"raw", Job::Models, "failed"}});
    Package("CollisionContent", {});
    Renew();
  }

  // The published language packs outlive the test, so they are withdrawn for the tests that
  // follow.
  ~HostTest() override { L::Publish({}, nullptr); }

  // Writes packaged content, and returns the hash of its manifest.
  std::string Package(const std::string& directory, std::vector<Job> jobs, int version = 1) {
    // The hash is taken from the same text that is written, and can be passed on to the
    // configuration as the expected one.
    const std::string manifest = ToJson(Manifest{version, std::move(jobs)});
    folder.Write(directory + "/manifest.json", manifest);
    folder.Write(directory + "/body.glb", Glb());
    return HashOf(manifest);
  }
  // The old host is destroyed before the new one is built, so references to its configuration or
  // settings must not be used afterwards.
  HostConfiguration& Renew() {
    host.emplace(engine, folder.Path());
    host->configuration.ConfigurePackagedRoot(folder.Path());
    return host->configuration;
  }
  // Starts the host. Returns why that failed, or an empty text.
  std::string Start() {
    host->Start();
    Await(host->StartupEnded());
    // The general opening words are cut off, so that the tests can compare the bare reason.
    return host->State().metadataReady ? "" : Replace(host->State().status, "Не удалось открыть ресурс: ", "");
  }
  bool LoadsWithBone(std::string job, std::string_view bone) {
    return Holds(*Await(host->Models().LoadNetworkAvatar(std::move(job), {})), bone);
  }
  std::string FailureOf(std::string job) {
    return Thrown([&] { Await(host->Models().LoadNetworkAvatar(job, {})); });
  }

  support::LogLines log;
  support::TempFolder folder;
  // Declared last and so destroyed first, while the folder and the log still exist.
  std::optional<ContentHost> host;
};

TEST_F(HostTest, KnowsTheConvertedJobsAndHandsOutOnlyFilesThatMatchTheirHash) {
  host->Start();
  EXPECT_TRUE(host->GameContentReady());
  Await(host->StartupEnded());
  EXPECT_TRUE(LoadsWithBone("character-melf", "packaged"));
  EXPECT_FALSE(host->HasNetworkModel("raw"));
  EXPECT_EQ(host->State().selectedModel, 1);
  EXPECT_THAT(FailureOf("raw"), HasSubstr("Модель ещё не включена в APK: raw"));

  // The same model loaded a moment ago, so this shows that the hash is checked on every load and
  // not just at the start.
  folder.Write("SampleContent/body.glb", ModelWithBone("tampered"));
  EXPECT_THAT(FailureOf("character-melf"), HasSubstr("DataError"));
}

// The file that the escaping path leads to exists and has the right hash, so only the path itself
// can be the reason for refusing it. The start still succeeds, as the failure belongs to that one
// model.
TEST_F(HostTest, AManifestCannotLeadOutOfItsFolder) {
  Job escaping = ModelJob("escaping");
  escaping.outputs[0].path = "../CollisionContent/body.glb";
  const std::string manifest = ToJson(Manifest{1, {escaping, ModelJob("moved")}});
  // The additional key is put into the finished JSON as text, and must not move the model away
  // from the packaged folder.
  folder.Write("SampleContent/manifest.json",
               Replace(manifest, R"("id":"moved")", Concat(R"("id":"moved","localRoot":)", JsonQuote("/nowhere"))));
  ASSERT_EQ(Start(), "");
  EXPECT_THAT(FailureOf("escaping"), HasSubstr("DataError"));
  EXPECT_TRUE(LoadsWithBone("moved", "packaged"));
}

// A folder of character models needs 1 to 32 entries and version 1. Each entry must be converted,
// have an output and an id with the right prefix, and repeat no id, not even one from
// SampleContent such as character-melf.
TEST_F(HostTest, FurtherFoldersMustKeepToTheirRules) {
  Job unconverted = ModelJob("character-a"), empty = ModelJob("character-a");
  unconverted.status = "failed";
  empty.outputs.clear();
  const std::string badEntry = "Character model entry incomplete/repeated", bad = "Character model manifest invalid";
  const struct {
    std::vector<Job> jobs;
    int version;
    std::string failure;
  } cases[] = {
      {NumberedJobs("character-", 32), 1, ""},
      {NumberedJobs("character-", 33), 1, bad},
      {{}, 1, bad},
      {NumberedJobs("character-", 1), 2, bad},
      {NumberedJobs("armor-", 1), 1, badEntry},
      {{ModelJob("character-melf")}, 1, badEntry},
      {{ModelJob("character-a"), ModelJob("character-a")}, 1, badEntry},
      {{unconverted}, 1, badEntry},
      {{empty}, 1, badEntry},
  };
  for (const auto& [jobs, version, failure] : cases) {
    Renew().ConfigureCharacterModels("CharacterModels", Package("CharacterModels", jobs, version));
    EXPECT_EQ(Start(), failure) << jobs.size();
  }

  // The manifest is the one left by the last case, but already its hash differs, so its entries
  // are not what the message is about.
  Renew().ConfigureCharacterModels("CharacterModels", SomeHash);
  EXPECT_EQ(Start(), "UI blob SHA-256 differs");

  Package("AdditionalModels", {ModelJob("barrel")});
  Renew().ConfigureAdditionalModels("AdditionalModels");
  host->configuration.ConfigureArmorModels("ArmorModels", Package("ArmorModels", {ModelJob("armor-1")}));
  // All packages contain the same bytes, so the bone cannot tell them apart. With this copy gone,
  // both models can only come from their own folders.
  DeleteFile(folder / "SampleContent/body.glb");
  ASSERT_EQ(Start(), "");
  EXPECT_TRUE(LoadsWithBone("barrel", "packaged") && LoadsWithBone("armor-1", "packaged"));
}

// Delivered models take the place of the packaged ones instead of joining them, so character-melf
// is no longer known.
TEST_F(HostTest, DeliveredModelsReplaceThePackagedOnesAndOpenAgainOffline) {
  support::ContentSite site;
  site.WriteSource("models/models/character-forc/body.glb", AsBytes(ModelWithBone("delivered")));
  site.maker.PublishStandalone("models", {site.source / "models"});
  // Every call builds a new host, so the offline turn cannot live on models that an earlier host
  // held in memory.
  const auto deliver = [&](bool offline) {
    Renew().ConfigureNetwork(MakeHttpTransport(site.server.ClientOptions()));
    host->configuration.ConfigureContentDelivery(site.server.Origin(), {}, site.signer.PublicKey(), offline);
  };
  // The order matters: the first turn fetches the content that the second one opens without a
  // single request.
  for (const bool offline : {false, true}) {
    site.server.ForgetRequests();
    deliver(offline);
    ASSERT_EQ(Start(), "");
    EXPECT_FALSE(host->HasNetworkModel("character-melf"));
    EXPECT_TRUE(LoadsWithBone("character-forc", "delivered"));
    EXPECT_EQ(site.server.Count() == 0, offline);
  }

  // Additional packaged models are refused at the start, not on configuring, when models are
  // delivered.
  deliver(true);
  host->configuration.ConfigureAdditionalModels("AdditionalModels");
  EXPECT_EQ(Start(), "Packaged additional models require local preview");
}

// Each of the three starts fails for another reason and logs it exactly once, which the count at
// the end confirms.
TEST_F(HostTest, AStartThatCannotSucceedSaysWhy) {
  Renew().ConfigureWorldNPCs("WorldNPC", SomeHash);
  EXPECT_THAT(Start(), HasSubstr("world-npcs.json"));

  // Nothing is expected to listen on port 1 of this machine, so the delivery fails without any
  // outside network. Such a failure leaves a retry open, and its status is also the notice shown.
  Renew().ConfigureGameDelivery(Address("https://127.0.0.1:1/game/"), Key, 31);
  EXPECT_NE(Start(), "");
  EXPECT_FALSE(host->GameContentReady());
  EXPECT_TRUE(host->GameContentCanRetry());
  EXPECT_EQ(host->GameContentNotice(), host->State().status);

  Package("SampleContent", {});
  Renew();
  EXPECT_EQ(Start(), "Проверенные модели отсутствуют");
  // Even after the start has failed, opening the world gives the answer for resources that are
  // still loading.
  EXPECT_EQ(Thrown([&] { Await(host->OpenNetworkWorld({}, {}, {}, {})); }),
            "InvalidOperationError: Ресурсы ещё загружаются");
  EXPECT_EQ(log.Count("The start-up failed"), 3);
}

// Destroying the host in the middle of its start must cancel an opening that still waits, rather
// than leave it waiting for ever, and must log no warning.
TEST_F(HostTest, EndsSilentlyInTheMiddleOfItsStart) {
  host->Start();
  const Task<> opening = host->OpenNetworkWorld({}, {}, {}, {});
  // Has to be read before the reset, as the cancelled task would count as completed afterwards.
  const bool open = !opening.IsCompleted();  // a busy machine may have finished opening
  host.reset();
  if (open) EXPECT_THROW(Await(opening), CancelledError);
  EXPECT_THAT(log.All(LogLevel::Warning), testing::IsEmpty());
}

// The first number of a tile falls as x grows, the second rises with z, and both are rounded down
// from 20 and 18 at the origin. So 0.01 in x already gives 19, and -0.01 in z gives 17. The next
// edge in x lies between -327.6 and -327.7.
TEST_F(HostTest, WithoutMapsTheWorldNamesTheMissingTile) {
  host->Start();
  const std::pair<Vec3, const char*> cases[] = {
      {{0, 0, 0}, "20_18"}, {{0.01f, 5, -0.01f}, "19_17"}, {{-327.6f, 0, 0}, "20_18"}, {{-327.7f, 0, 1480}, "21_22"}};
  for (const auto& [position, tile] : cases) {
    std::string said;
    const Task<> opening = host->OpenNetworkWorld(position, {}, [&](const std::string& text) { said = text; }, {});
    EXPECT_EQ(Thrown([&] { Await(opening); }),
              Concat("WorldRegionUnavailableError: Область ", tile,
                     " отсутствует в текущем каталоге карт. Проверьте обновление ресурсов."));
    EXPECT_EQ(said, "Выбор карты по позиции персонажа…");
  }
  // A position that is not a number must end in the same kind of error, not in some tile.
  EXPECT_THROW(Await(host->OpenNetworkWorld({NAN, 0, 0}, {}, {}, {})), WorldRegionUnavailableError);
}

// An origin must use https, end in a slash, and have no query, fragment or user name. Each refused
// call must leave the settings as they were, so the host can still start afterwards.
TEST_F(HostTest, ARefusedConfigurationChangesNothing) {
  HostConfiguration& configuration = host->configuration;
  const HostSettings& settings = configuration.Settings();
  const Uri good = Address("https://content.invalid/a/");
  for (const char* origin :
       {"https://content.invalid/a", "https://content.invalid/a/?b", "https://content.invalid/a/#b",
        "https://me@content.invalid/a/", "http://content.invalid/a/"}) {
    EXPECT_EQ(Thrown([&] { configuration.ConfigureUIDelivery(Address(origin), Key); }),
              "ArgumentError: Invalid UI HTTPS origin");
    EXPECT_EQ(Thrown([&] { configuration.ConfigureContentDelivery(good, Address(origin), Key, true); }),
              "ArgumentError: Invalid 3D HTTPS origin");
  }
  EXPECT_ANY_THROW(configuration.ConfigureContentDelivery(good, good, {"id", "AQAB", "AQAB"}, true));
  // One less than the 31 that the same call accepts in the test of failing starts.
  EXPECT_ANY_THROW(configuration.ConfigureGameDelivery(good, Key, 30));
  EXPECT_THROW(configuration.ConfigureASTCProfile(good, Key, "", true), ArgumentError);
  // A hash has to be in lower case, and a directory must not lead out of the root.
  EXPECT_THROW(configuration.ConfigureArmorModels("ArmorModels", ToUpper(SomeHash)), ArgumentError);
  EXPECT_THROW(configuration.ConfigureArmorModels("../ArmorModels", SomeHash), ArgumentError);
  EXPECT_FALSE(settings.ui || settings.models || settings.game || settings.astcProfile || settings.contentOfflineCache);
  ASSERT_EQ(Start(), "");

  // The host has been started by now, so even a valid change comes too late.
  EXPECT_EQ(Thrown([&] { configuration.ConfigureContentASTC(true); }),
            "InvalidOperationError: Configure ASTC content before gallery startup");
  EXPECT_THROW(configuration.ConfigureNativeNPC(SomeHash), ArgumentError);

  // The references taken above belong to the host replaced here, so the rest goes through host
  // again. Configuring a catalogue then clears the armour folder that was set before it.
  Renew().ConfigureArmorModels("ArmorModels", SomeHash);
  host->configuration.ConfigureModelCatalog("ArmorBankCatalog", "ArmorBank", SomeHash);
  EXPECT_EQ(host->configuration.Settings().armorModels.directory, "");
}

}  // namespace
}  // namespace orvessa
