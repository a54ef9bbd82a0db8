/*
 * Tests templates that come from engine bundles: how they are chosen and lent, when their bundles
 * close, and when a catalog is refused. The fixture describes two bundles in a catalog, publishes
 * both as one job and opens them through the host. Loaded models hold their bundle and the bundles
 * it needs. Space is given back only after the models are retired and the lookup is trimmed.
 */
#include "engine/animation/clip_player.h"
#include "engine/device/device.h"
#include "host/models/model_lookup.h"
#include "model_site.h"
#include "models/bundles/mobile_bundle_resources.h"
#include "models/templates/avatar_template_resources.h"
#include "runtime/wait.h"
#include "runtime/zip.h"
#include "support/models/container_file.h"

namespace orvessa {
namespace {

using support::ContainerFile;
using support::Thrown;

// The bundle "people" has the templates; their texture lies in "paint", of another group.
class Bundles : public ModelSite {
 protected:
  // Must say phone before anything is opened, because other devices get no bundles at all.
  Bundles() {
    engine.device.facts.isPhone = true;
    AddBundle("paint", "world", {"textures/" + ContainerFile::TextureHash, support::AstcLevel(12)}, {});
    AddBundle("people", "actors", {"assets/banner.ovm", ContainerFile::Banner().Pack()}, {"paint"});
    for (const char* id : {"character-elf", "character-equipped-elf", "character-dwarf", "npc-wolf"})
      catalog.visuals.push_back({id, "people", "assets/banner.ovm", 0, true});
    // Names an asset that the bundle lacks, for the load that must fail.
    catalog.visuals.push_back({"npc-lost", "people", "assets/lost.ovm"});
  }

  void AddBundle(const std::string& id, const char* group, ZipSource entry, std::vector<std::string> needs) {
    const ZipSource entries[] = {{"bundle.json", ToBytes(std::string_view(R"({"format":1,"engine":"1.0"})"))},
                                 std::move(entry)};
    files[id + ".bundle"] = MakeZip(entries);
    // The size is declared from the finished file, so later changes to either one make them
    // disagree. The 1000 is what the bundle reserves while it is open.
    catalog.bundles.push_back({id, group, support::Declared(files, id + ".bundle"), 1000, std::move(needs)});
  }

  void Open() {
    files["mobile-visuals.json"] = ToBytes(ToJson(catalog));
    // Lets a test open a changed catalog again without listing the job of its earlier attempt.
    listed.clear();
    AddJob("models", "mobile-visuals-astc", "model-index", files);
    Bind();
    host.content.mobileVisuals = Await(MobileBundleResources::Open(host.content.models.session, {}));
  }

  support::Files files;
  MobileVisualCatalog catalog{1, "Android", "astc", engine.device.facts.engineVersion};
  ModelLookup lookup{host};
};

TEST_F(Bundles, LendTemplatesAndCloseWhenNobodyHoldsThem) {
  Open();
  MobileBundleResources& bundles = *host.content.mobileVisuals;
  // The elf has a plain and an equipped body, and only the equipped one is listed. The dwarf has
  // just the plain one, and the wolf is no character.
  EXPECT_THAT(lookup.MobileStartupBodies(), testing::ElementsAre("character-dwarf", "character-equipped-elf"));
  EXPECT_EQ(Await(bundles.PrepareAsync("npc-wolf", {})), bundles.Index().DownloadBytes());
  // Preparing downloads the files but opens no bundle, so nothing is reserved yet.
  EXPECT_EQ(bundles.ReservedBytes("actors"), 0);

  const auto both = Await(WhenAll(std::vector{LoadModel("npc-wolf"), LoadModel("character-dwarf")}));
  EXPECT_EQ(both[0]->name, "npc-wolf");
  EXPECT_FALSE(both[0]->IsActive());
  EXPECT_TRUE(both[0]->Find<ClipPlayer>()->State("wave"));
  const Ref<Texture> texture = TextureBelow(*both[0]);
  EXPECT_EQ(texture.Get(), TextureBelow(*both[1]));
  EXPECT_EQ(Thrown([&] { Await(LoadModel("npc-lost")); }),
            "DataError: Mobile template object is absent from the bundle");

  AvatarTemplateResources::Retire(both[0]);
  lookup.TrimMobileResources();
  // The dwarf still needs both bundles, so 1000 stays reserved for each group although the wolf is
  // gone.
  EXPECT_EQ(std::pair(bundles.ReservedBytes("actors"), bundles.ReservedBytes("world")), std::pair(1000L, 1000L));
  AvatarTemplateResources::Retire(both[1]);
  // Retiring the last model does not free the texture by itself. The trim that follows closes the
  // bundles.
  EXPECT_TRUE(texture);
  lookup.TrimMobileResources();
  EXPECT_FALSE(texture);
  EXPECT_EQ(bundles.ReservedBytes("world"), 0);
}

TEST_F(Bundles, ClosedInTheMiddleOfALoadTheyLeaveNothing) {
  Open();
  // One full load first, so that objects which stay afterwards are already in the count.
  AvatarTemplateResources::Retire(Await(LoadModel("npc-wolf")));
  lookup.TrimMobileResources();
  const int objects = LiveObjectCount();
  // Ends the load after no frame, after one, after two and so on, until a load is complete before
  // it is ended.
  for (int frames = 0, through = 0; !through; ++frames) {
    host.content.mobileVisuals = Await(MobileBundleResources::Open(host.content.models.session, {}));
    const Task<Ref<SceneObject>> load = LoadModel("npc-wolf");
    Step(frames);
    through = load.IsCompleted();
    // The order of a real unbinding: listeners hear of it first, then the bundles are disposed of.
    host.ContentUnbinding.Raise();
    std::exchange(host.content.mobileVisuals, nullptr)->Dispose();
    if (!through) EXPECT_THROW(Await(load), Error);
    StepUntil([&] { return LiveObjectCount() == objects; });
  }
}

TEST_F(Bundles, AreOnlyForThePhoneAndTheEngineThatTheyWereMadeFor) {
  catalog.engineVersion = "0.9.0";
  EXPECT_EQ(Thrown([&] { Open(); }), "DataError: Mobile visual catalog targets another runtime");
  catalog.engineVersion = engine.device.facts.engineVersion;
  // The first bundle is now declared one byte longer than its file.
  ++catalog.bundles[0].file.bytes;
  EXPECT_EQ(Thrown([&] { Open(); }), "DataError: Bundle differs from signed role");
  // The wrong size is still in the catalog, so the new message shows that undeclared files are
  // looked for first.
  files["extra.bundle"] = Bytes(1);
  EXPECT_EQ(Thrown([&] { Open(); }), "DataError: Mobile job contains undeclared payloads");

  const auto found = [&] { return Await(MobileBundleResources::Open(host.content.models.session, {})); };
  // The catalog published last is still faulty. A null result instead of an exception shows that
  // an unsuitable device is turned away before the catalog is judged.
  engine.device.facts.isPhone = false;
  EXPECT_FALSE(found());
  engine.device.facts.isPhone = true;
  engine.device.facts.textures.erase(TextureFormat::Astc8x8);
  EXPECT_FALSE(found()) << "it would want the job for ETC2";
}

}  // namespace
}  // namespace orvessa
