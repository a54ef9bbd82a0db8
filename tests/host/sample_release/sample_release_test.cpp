/*
 * Starts a host against the sandbox's content server and walks through the sample game's own
 * tables, checking that what they name can be looked up in the release: names, icons, models and
 * land. The helpers read content that startup binds, so they can run only once startup has ended
 * and the icon index is loaded. A separate test makes a release from the sample sources in a
 * temporary folder and needs no host.
 */
#include <gmock/gmock.h>

#include "data/catalog/catalog_content_session.h"
#include "data/catalog/display_data_provider.h"
#include "data/catalog/icon_index.h"
#include "host/content_host.h"
#include "import/astc/astc_content_files.h"
#include "models/catalogs/external_model_content.h"
#include "protocol/deployment.h"
#include "release/release_maker.h"
#include "runtime/resources.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "sample_game/places.h"
#include "sample_game/skills.h"
#include "sandbox/sandbox_content.h"
#include "support/engine/engine_fixture.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"
#include "world/regions/world_location_catalog.h"

namespace orvessa {
namespace {

// The release that the build has published, opened as a player's client opens it.
class SampleRelease : public EngineFixture {
 protected:
  // Checks that the catalog has the name in both languages, and the icon if there is to be one.
  void ExpectShown(const char* kind, int id, int level, const sample::Text& name, bool hasIcon = true) {
    SCOPED_TRACE(Concat(kind, " ", id, " level ", level));
    for (const auto& [locale, expected] : {std::pair("ru", name.ru), std::pair("en", name.en)}) {
      const auto records = Await(content.gameCatalog->LookupDisplay({kind, locale, id, level, 0}, {}));
      // A failed ASSERT leaves only this helper: the other language is skipped, and the test goes
      // on with its next entry.
      ASSERT_EQ(records.size(), 1u);
      EXPECT_EQ(records[0].name, expected);
      // Without an icon to expect, icons is not touched at all.
      EXPECT_TRUE(!hasIcon || icons->TryBinding(records[0].iconReference)) << records[0].iconReference;
    }
  }
  // Checks that the model is in the catalog, and that its delivered job has the files that an import would read.
  void ExpectModel(const std::string& job) {
    // Several items and bodies may share a job. It is entered before the checks, so each job is
    // loaded once and a bad one is reported once.
    if (!checked.insert(job).second) return;
    ASSERT_TRUE(host.HasNetworkModel(job)) << job;
    content.externalModels->ValidateModelJob(*Await(content.models.session->LoadJob(job, {})));
    Await(ASTCContentFiles::Bind(content.models.session, job, content.externalModels->Geometry(job).path, {}));
  }
  // An item with a weapon family needs a weapon binding, and one whose slot is an armour slot
  // needs a binding for every body. An item with neither passes without a check.
  void ExpectWornModels(const sample::Item& item) {
    SCOPED_TRACE(item.name.en);
    if (!item.family.empty()) {
      const auto weapon = host.Lookup().WeaponBindingLookup()(item.id);
      ASSERT_TRUE(weapon);
      EXPECT_EQ(weapon->family, item.family);
      for (const WeaponVisualPart& part : WeaponVisualBinding::Parts(*weapon)) ExpectModel(part.job);
    }
    if (!ArmorAppearanceRules::Slot(int(item.slot))) return;
    // Armour is bound per body profile, so the same item can lead to different jobs. The first
    // body without a binding ends the loop.
    for (const sample::Body& body : sample::Bodies()) {
      const auto armor =
          Await(host.Lookup().ArmorBindingLookup()(std::string(body.profile), int(item.slot), item.id, {}));
      ASSERT_TRUE(armor) << body.profile;
      for (const ArmorBindingPart& part : armor->parts) ExpectModel(part.job);
    }
  }

  support::LogLines log;
  // Declared before host, which works in this folder, so the folder is removed only after the host
  // is gone.
  support::TempFolder folder;
  SandboxContent server;
  ContentHost host{engine, folder.Path()};
  // Taken before startup; being a reference, it shows what startup binds later.
  const BoundContent& content = host.State().content;
  // Set by the test after startup. ExpectShown needs it for everything that has an icon.
  Snapshot<MobileIconIndex> icons;
  std::set<std::string> checked;
};

TEST_F(SampleRelease, HasTheNameIconAndModelOfAllThatTheSandboxUses) {
  // Network and delivery have to be configured before Start, which begins to fetch the content.
  host.configuration.ConfigureNetwork(server.Network());
  host.configuration.ConfigureGameDelivery(SandboxContent::Origin(), EquipmentReleaseKeyRotation::Deployed().current,
                                           Deployment::Current().versionCode);
  host.Start();
  Await(host.StartupEnded());
  // Stops the test here with the host's own notice, since all that follows reads bound content.
  ASSERT_TRUE(host.GameContentReady()) << host.GameContentNotice();
  icons = Await(content.gameDisplay->LoadIconIndex());

  for (const sample::Item& item : sample::Items()) {
    ExpectShown("item", item.id, 0, item.name);
    ExpectWornModels(item);
  }
  ASSERT_TRUE(content.externalModels->GroundItem(sample::item::Ostra));
  ExpectModel(*content.externalModels->GroundItem(sample::item::Ostra));
  for (const sample::Skill& skill : sample::Skills()) {
    // Levels count from 1 and include the last: a skill with 3 levels is looked up at 1, 2 and 3.
    for (int level = 1; level <= skill.levels; ++level) ExpectShown("skill", skill.id, level, skill.name);
  }
  for (const sample::NpcTemplate& npc : sample::NpcTemplates()) {
    ExpectShown("npc", npc.id, 0, npc.name, false);
    // The flying mount comes with the program.
    if (npc.kind != sample::NpcKind::FlyingMount) ExpectModel(host.Lookup().NetworkNPCModel(npc.id).value());
  }
  for (const sample::Body& body : sample::Bodies()) {
    ExpectModel(body.Job());
    // Item id 0 in the leg slot gives the trousers a body has without an item there.
    const auto trousers =
        Await(host.Lookup().ArmorBindingLookup()(std::string(body.profile), int(sample::Slot::Legs), 0, {}));
    // The trousers come with the program.
    const std::string job = trousers.value().parts.at(0).job;
    EXPECT_TRUE(host.HasNetworkModel(job) && HasResource("StarterArmor/" + job, "glb")) << body.profile;
  }
  for (const sample::Tile& tile : sample::Tiles)
    EXPECT_TRUE(content.regions.jobs.Contains(content.worldLocations->Find({tile.x, tile.y})))
        << tile.x << "_" << tile.y;
  // Read at the end, so the log covers startup and every lookup above.
  EXPECT_THAT(log.All(LogLevel::Info), testing::Contains(testing::StartsWith("OVWorldPacks prefetched")));
  EXPECT_THAT(log.All(LogLevel::Warning), testing::IsEmpty());
}

// As docs/operators.md begins.
TEST(SampleSources, MakeAReleaseOfAnOperatorsOwn) {
  const support::TempFolder tree;
  const auto sequences = ReleaseMaker(tree.Path(), ReleaseSigner::Development())
                             .PublishAll(ResourceFolder().parent_path() / "sample_game");
  EXPECT_THAT(sequences, testing::Contains(testing::Key("game")));
}

}  // namespace
}  // namespace orvessa
