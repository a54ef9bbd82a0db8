/*
 * Tests the way of catalog texts and icons from database files to the display. The Shards tests
 * change files in a folder and read them directly through ShardedCatalog. The Delivered tests
 * publish the same rows on a test site and reach them through sessions, the display provider and
 * the icon index. There the server can be made to fail and the clock is moved by hand, so that
 * requests, pauses and failures can be checked exactly.
 */
#include <gmock/gmock.h>
#include <sqlite3.h>

#include "data/catalog/catalog_content_session.h"
#include "data/catalog/icon_index.h"
#include "data/catalog/ui_content_session.h"
#include "data/labels/game_labels.h"
#include "runtime/compression.h"
#include "runtime/json.h"
#include "support/allocations.h"
#include "support/await.h"
#include "support/content/refusals.h"
#include "support/data/display_site.h"

namespace orvessa {
namespace {

using support::Await, support::Refusal, support::DisplaySite;
using enum MobileDisplayStatus;

// The rows carry awkward cases: a doubled percent sign that is shown as one, a name that looks
// like SQL, a second locale, and a skill with parameters.
const modelling::CatalogRow Rows[] = {
    {"item", "ru", 1, 0, "Меч +5%%", "Острый", "", "icon.sword"},
    {"item", "ru", 900, 0, "Лук'; DROP TABLE texts;--"},
    {"item", "en", 1, 0, "Sword"},
    {"skill", "ru", 7, 2, "Удар", "Сила $s1", "60;4", "icon.strike"},
};
const CatalogQuery Sword{"item", "ru", 1}, Strike{"skill", "ru", 7, 2};

// A folder of databases that a test may change before a reader is told their hashes.
class Shards : public testing::Test {
 protected:
  Shards() { modelling::WriteCatalogRole(folder.Path(), Rows); }

  // Takes several statements at once, separated by semicolons. A failed ASSERT leaves only this
  // method, so the calling test still goes on.
  void Change(const std::string& file, const std::string& sql) {
    sqlite3* database = nullptr;
    sqlite3_open((folder / file).c_str(), &database);
    ASSERT_EQ(sqlite3_exec(database, sql.c_str(), nullptr, nullptr, nullptr), SQLITE_OK) << sql;
    sqlite3_close(database);
  }
  // Writes the JSON as an SQL blob literal of its zlib-packed bytes, the form in which the
  // parameters table holds it.
  static std::string Fields(std::string_view json) { return "x'" + Hex(Pack(AsBytes(json), Packing::Zlib)) + "'"; }
  // The default verifier accepts any file, so a changed database gets as far as the checks on its
  // rows. With an empty one the catalog compares size and hash with the descriptor.
  ShardedCatalog Reader(ShardedCatalog::Verifier verifier = [](auto&...) { return true; }) const {
    return {folder.Path(), FromJson<CatalogDescriptor>(AsText(ReadFile(folder / "descriptor.json", 1 << 20))),
            verifier};
  }

  const support::TempFolder folder;
};

TEST_F(Shards, AnswersWithTextsIconsAndPooledParameters) {
  // The blanks and brackets around the additional name must be gone in the answer.
  Change("entities/item-ru.sqlite", "UPDATE parameters SET fields_zlib=" +
                                        Fields(R"({"additionalname":" [ Гнев ] "})") + " WHERE table_id='item-names'");
  // An index of 1 leads to the pooled \"60;4\", for both the description and the enchantment,
  // while the \"x\" comes out as an empty name. The sublevel must change in both tables, as the
  // query below asks for sublevel 1.
  Change(
      "entities/skill-ru.sqlite",
      "UPDATE definitions SET sublevel=1; UPDATE localized_names SET sublevel=1; UPDATE parameters SET fields_zlib=" +
          Fields(R"({"desc_param":"1","enchant_desc":"1","enchant_name":"x"})") + " WHERE table_id='skill-names'");
  std::vector<std::string> verified;
  ShardedCatalog catalog = Reader([&](const FilePath&, const CatalogFile& file, const CancelToken&) {
    return verified.push_back(file.path), true;
  });
  // An unknown id gives an empty answer and leaves no entity shard open.
  EXPECT_THAT(catalog.Lookup({"item", "ru", 901}), testing::IsEmpty());
  EXPECT_EQ(catalog.CurrentShard(), "");

  const CatalogDisplayRecord sword = catalog.LookupDisplay(Sword).at(0);
  EXPECT_THAT((std::vector{sword.name, sword.additionalName, sword.description, sword.iconReference}),
              testing::ElementsAre("Меч +5%", "Гнев", "Острый", "icon.sword"));
  EXPECT_EQ(catalog.Lookup({"item", "ru", 900}).at(0).name, "Лук'; DROP TABLE texts;--");
  const CatalogDisplayRecord strike = catalog.LookupDisplay({"skill", "ru", 7, 2, 1}).at(0);
  EXPECT_THAT((std::vector{strike.descriptionParameters, strike.enchantDescription, strike.enchantName}),
              testing::ElementsAre("60;4", "60;4", ""));
  // The item shard was asked twice in a row but verified once: a shard that is already open is not
  // checked again.
  EXPECT_THAT(verified, testing::ElementsAre("shared.sqlite", "entities/item-ru.sqlite", "entities/skill-ru.sqlite"));

  catalog.Dispose();
  EXPECT_THROW(catalog.Lookup(Sword), DisposedError);
}

TEST_F(Shards, RefusesRowsThatBreakTheirRules) {
  const std::string shard = "entities/skill-ru.sqlite";
  const Bytes sound = ReadFile(folder / shard, 1 << 20);
  // An empty text means that no refusal is expected: a skill without its localized name is still
  // answered. The recursive statement adds 512 copies to the one definition, and these 513 rows
  // exceed the limit.
  const std::pair<std::string, const char*> cases[] = {
      {"DELETE FROM localized_names", ""},
      {"UPDATE definitions SET line=NULL", "Required catalog integer is NULL"},
      {"UPDATE definitions SET line='first'", "SQLite value is not an integer"},
      {"DELETE FROM parameters", "Catalog parameters missing"},
      {"INSERT INTO parameters SELECT * FROM parameters", "Duplicate catalog parameter source"},
      {"DELETE FROM parameters WHERE table_id='skill-names'", "Invalid catalog zlib container or size limit"},
      {"UPDATE parameters SET fields_zlib=" + Fields(R"({"desc_param":"+1"})"), "Invalid desc_param pool index"},
      {"INSERT INTO localized_names SELECT * FROM localized_names", "Ambiguous localized display identity"},
      {"WITH RECURSIVE n(i) AS (SELECT 1 UNION SELECT i+1 FROM n WHERE i<512) INSERT INTO definitions SELECT d.* FROM "
       "definitions d, n",
       "Catalog entity result exceeds limit"},
      {"DROP TABLE definitions", "SQLite prepare failed: no such table: main.definitions"},
  };
  for (const auto& [sql, refusal] : cases) {
    // Each case starts from the sound bytes, or the damage of earlier cases would add up and hide
    // which rule refused.
    WriteFileSafely(folder / shard, sound);
    Change(shard, sql);
    EXPECT_EQ(Refusal([&] { Reader().LookupDisplay(Strike); }), refusal) << sql;
  }
}

TEST_F(Shards, OpensNoFileThatIsNotTheDescribedOneAndKeepsTheOpenShard) {
  ShardedCatalog catalog = Reader({});
  catalog.Lookup(Sword);
  Bytes shard = ReadFile(folder / "entities/skill-ru.sqlite", 1 << 20);
  // Changes one bit and keeps the length, so only the hash can tell.
  shard.back() ^= 1;
  WriteFileSafely(folder / "entities/skill-ru.sqlite", shard);
  EXPECT_EQ(Refusal([&] { catalog.Lookup(Strike); }), "Catalog file SHA-256 differs");
  // A shorter file has another hash as well, yet it is refused for its size: the size is compared
  // first.
  shard.pop_back();
  WriteFileSafely(folder / "entities/skill-ru.sqlite", shard);
  EXPECT_EQ(Refusal([&] { catalog.Lookup(Strike); }), "Catalog file byte size differs");
  // The failed attempts to open the skill shard have not displaced the item shard.
  EXPECT_EQ(catalog.CurrentShard(), "entities/item-ru.sqlite");
  EXPECT_EQ(Refusal([&] { Reader([](auto&...) { return false; }).Lookup(Sword); }),
            "Prepared catalog file identity differs");
}

// Publishes the rows anew for each test, so a test may republish damaged files without touching
// the others.
class Delivered : public testing::Test, protected DisplaySite {
 protected:
  Delivered() { PublishCatalog(Rows); }

  // Publishes the same files with another text in one of them.
  void Republish(const std::string& kind, const std::string& file, std::string_view what, std::string_view with) {
    const FilePath path = site.source / kind / file;
    WriteFileSafely(path, Replace(AsText(ReadFile(path, 1 << 20)), what, with));
    site.maker.PublishStandalone(kind, {site.source / kind});
  }
  // Makes one page of 6 by 6 pixels with four bytes each. That is a single ASTC block, hence the
  // 16 bytes expected of a page below.
  void PublishSprites(std::vector<modelling::AtlasSprite> sprites) {
    PublishAtlas(std::vector<modelling::AtlasPage>{{{6, 6, std::vector<std::uint8_t>(6 * 6 * 4)}, std::move(sprites)}});
  }
};

TEST_F(Delivered, ASessionFetchesWhatIsAskedForAndNothingAfterItsClose) {
  const auto session = OpenCatalog();
  EXPECT_TRUE(session->HasLocale("en"));
  // Forgets what opening the session has fetched, so that the count below covers the two look-ups
  // alone.
  site.server.ForgetRequests();
  std::vector<int> ready;
  const auto observer = [&](CatalogLoadProgress progress) { ready.push_back(progress.readyFiles); };
  EXPECT_THAT(Await(session->Lookup({"npc", "ru", 1}, {}, observer)), testing::IsEmpty());
  EXPECT_EQ(Await(session->Lookup(Sword, {}, observer)).at(0).resources.at(0).reference, "icon.sword");
  EXPECT_THAT(ready, testing::ElementsAre(0, 1, 2));
  EXPECT_EQ(site.server.Count(), 2);

  std::vector<std::string> steps;
  // The files are counted from 0 although the look-ups above have already fetched some of the
  // catalog. The byte counts agree only in the last report.
  Await(session->PrepareLocale("ru", {}, [&](int files, int total, std::int64_t bytes, std::int64_t all) {
    steps.push_back(Concat(files, "/", total, bytes == all ? " whole" : ""));
  }));
  EXPECT_THAT(steps, testing::ElementsAre("0/3", "1/3", "2/3", "3/3 whole"));
  EXPECT_THROW(Await(session->Lookup({"item OR 1", "ru", 1}, {})), ArgumentError);

  // Closing again returns the same task. It takes effect at once: the next look-up is refused
  // before anyone has awaited the close.
  EXPECT_EQ(session->Close(), session->Close());
  EXPECT_THROW(Await(session->LookupDisplay(Sword, {})), DisposedError);
  Await(session->Close());
}

TEST_F(Delivered, ADescriptorThatLiesAboutASizeOpensNoSession) {
  const auto size = InfoOf(site.source / "catalog/shared.sqlite")->size;
  // The descriptor is published with its wrong size without complaint; the lie is found when a
  // session opens.
  Republish("catalog", "descriptor.json", Concat("\"bytes\":", size), Concat("\"bytes\":", size + 1));
  EXPECT_EQ(Refusal([&] { OpenCatalog(); }), "Catalog source/delivery identity differs");
}

TEST_F(Delivered, ADatabaseThatHasChangedBehindItsDescriptorIsNotPublished) {
  // Both words have five letters, so the size still fits and only the hash gives the change away.
  // Here publishing itself refuses.
  EXPECT_THAT(Refusal([&] { Republish("catalog", "shared.sqlite", "Sword", "Blade"); }),
              testing::StartsWith("A file differs from its descriptor: "));
}

TEST_F(Delivered, TheProviderNeverWaitsAndItsCacheAllocatesNothing) {
  const auto provider = Activate();
  const MobileDisplayKey key("item", "ru", 1);
  // The first question only starts the look-up. The revision rises to 1 when its answer has
  // arrived.
  EXPECT_EQ(provider->Get(key).status, Loading);
  EXPECT_EQ(provider->LoadingLookups(), 1);
  MainThread::RunUntil([&] { return provider->Revision() == 1; });

  // Counting starts after the answer is in the cache, so it covers the repeated question alone.
  const support::Allocations allocations;
  const DisplayAnswer answer = MobileDisplayOverlay::Find("item", 1);
  EXPECT_EQ(allocations.Count(), 0);
  EXPECT_EQ(answer.record->name, "Меч +5%");
  EXPECT_EQ(Settled("item", 2).status, Missing);
  // The provider serves one locale; a key of another is a caller's mistake and not a missing
  // record.
  EXPECT_THROW(provider->Get({"item", "en", 1}), ArgumentError);

  // These 510 answers and those for items 1 and 2 make 512, which still fit. One more drops item
  // 1, although it was read just before.
  for (int id = 1000; id < 1510; ++id) Settled("npc", id);
  EXPECT_EQ(provider->Get(key).status, Ready);
  Settled("npc", 1);                                                  // the 513th answer
  EXPECT_EQ(provider->FindLabel("item", 1).record->name, "Меч +5%");  // a list may ask for more names than that
  EXPECT_EQ(provider->Get(key).status, Loading);
  Await(provider->Retire());
  EXPECT_EQ(provider->Get({"npc", "ru", 1}).status, Retired);
}

TEST_F(Delivered, RetiringEndsLookUpsThatHangAndDropsTheirAnswers) {
  const auto provider = Activate();
  site.server.ForgetRequests();
  site.server.Misbehave("blobs/", support::faults::Silence());
  for (int id = 1; id <= 100; ++id) EXPECT_EQ(provider->Find("item", id).status, Loading);
  // Waits until a request has reached the silent server, so that there is a hanging look-up for
  // Retire to end.
  MainThread::RunUntil([&] { return site.server.Count() > 0; });
  Await(provider->Retire());
  // An ended look-up counts neither as an answer nor as a failure.
  EXPECT_EQ(provider->Revision(), 0);
  EXPECT_EQ(provider->LastFailure(), "");
}

TEST_F(Delivered, TroubleWithTheNetworkIsTriedAgainEverLater) {
  PublishSprites({{"icon.Icon.sword", 0, 0, 6}});
  const auto provider = Activate();
  site.server.Misbehave("blobs/", support::faults::Nothing());
  // The pause doubles from 5 to 40 and then stays at 60. Half a second before its end the old
  // failure is still given, for the index even as the same task; once it is over, the next round
  // asks the network again.
  for (const double pause : {5, 10, 20, 40, 60, 60}) {
    EXPECT_EQ(Settled("item", 1).status, Failed);
    EXPECT_THROW(Await(provider->LoadIconIndex()), IoError);
    const auto failed = provider->LoadIconIndex();
    clock.Advance(pause - 0.5);
    EXPECT_EQ(provider->Find("item", 1).status, Failed) << pause;
    EXPECT_EQ(provider->LoadIconIndex(), failed) << pause;
    clock.Advance(0.5);
  }
  site.server.Behave();
  EXPECT_EQ(Settled("item", 1).status, Ready);
  const Snapshot<MobileIconIndex> index = Await(provider->LoadIconIndex());
  for (const char* spelling : {"ICON.icon.Sword", "icon.lcon.sword"})
    EXPECT_TRUE(index->TryBinding(spelling)) << spelling;
  EXPECT_FALSE(index->TryBinding("icon.LCON.sword"));
}

TEST_F(Delivered, ADamagedDatabaseStaysFailedAndItsItemsKeepAName) {
  // The damaged database has a valid signature, so only SQLite can notice.
  const FilePath shard = site.source / "catalog/entities/item-ru.sqlite";
  Bytes bytes = ReadFile(shard, 1 << 20);
  const std::string sound = support::HashOf(bytes);
  // The first 100 bytes are SQLite's file header. They stay, so the file still looks like a
  // database while the rest is unreadable.
  std::fill(bytes.begin() + 100, bytes.end(), 0xFF);
  WriteFileSafely(shard, bytes);
  Republish("catalog", "descriptor.json", sound, support::HashOf(bytes));

  const auto provider = Activate();
  EXPECT_EQ(Settled("item", 1).status, Failed);
  EXPECT_THAT(provider->LastFailure(), testing::StartsWith("SQLite "));
  // An hour is far longer than the longest pause after network trouble, yet the item still has
  // only its substitute name: time alone does not mend this failure.
  clock.Advance(3600);
  EXPECT_EQ(MobileGameLabels().TryItem(1), (GameLabel{"Предмет #1", true}));
  EXPECT_EQ(Settled("skill", 7, 2).status, Ready);
  // Starts only what has failed: the skill's answer stays ready while the item loads again.
  provider->RetryFailures();
  EXPECT_EQ(provider->Find("skill", 7, 2).status, Ready);
  EXPECT_EQ(provider->Find("item", 1).status, Loading);
}

TEST_F(Delivered, AnAtlasThatLiesOrRepeatsANameGivesNoIndex) {
  EXPECT_EQ(Refusal([&] { Await(Activate()->LoadIconIndex()); }), "Каталог иконок не подключён к версии ресурсов.");
  // The names differ only in case, which look-ups ignore, so neither sprite could be chosen.
  PublishSprites({{"icon.a", 0, 0, 3}, {"icon.A", 3, 3, 3}});
  EXPECT_EQ(Refusal([&] { Await(Activate()->LoadIconIndex()); }), "Invalid or ambiguous qualified icon index");

  const auto first = OpenIcons();
  const auto atlas = Await(first->LoadAtlas(0, {}));
  EXPECT_EQ(Await(first->ReadPage(atlas, 0, {})).size(), 16);
  // An atlas can be used only with the session that loaded it, even if another session has the
  // same release open.
  EXPECT_EQ(Refusal([&] { Await(OpenIcons()->EnsurePage(atlas, 0, {})); }), "Atlas belongs to another release session");

  // Five pixels need as many blocks as six: only the picture's own header shows the difference.
  PublishSprites({{"icon.a", 0, 0, 3}});
  Republish("ui", "icons.json", "\"width\":6", "\"width\":5");
  const auto icons = OpenIcons();
  EXPECT_EQ(Refusal([&] { Await(icons->ReadPage(Await(icons->LoadAtlas(0, {})), 0, {})); }),
            "Invalid ASTC 6x6 dimensions, profile or payload");
}

}  // namespace
}  // namespace orvessa
