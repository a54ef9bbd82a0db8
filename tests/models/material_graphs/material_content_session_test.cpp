/*
 * Publishes a captured bank on a test site and reads it back through material sessions, online and
 * offline. Publish must run before an online Open, and every session of a test shares one fetcher
 * and one store, so what one session downloads another can find. The first test follows a texture
 * from request to stored blobs; the second opens a bank of the first schema, which lacks the
 * native documents.
 */
#include <gtest/gtest.h>

#include "models/material_graphs/material_content_session.h"
#include "runtime/json.h"
#include "support/await.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"
#include "support/models/captured_bank.h"

namespace orvessa {
namespace {

using support::Await;
using support::CapturedBank;
using support::Refusal;

class MaterialSession : public testing::Test {
 protected:
  void Publish(const support::Files& files) {
    // The bank names its manifest material-manifest.json, but the release expects manifest.json,
    // so that one path is changed on the way.
    for (const auto& [path, content] : files)
      site.WriteSource("material/" + (path == "material-manifest.json" ? "manifest.json" : path), content);
    site.maker.PublishStandalone("material", {site.source / "material"});
  }
  std::shared_ptr<MaterialContentSession> Open(bool offline = false) {
    return Await(MaterialContentSession::Open(releases, store, offline, {}));
  }

  // Must stay the first member: the fetcher and the store are initialised from it in declaration
  // order and destroyed before it.
  support::ContentSite site;
  const std::shared_ptr<ReleaseFetcher> releases = std::make_shared<ReleaseFetcher>(site.NewClient().downloader);
  const std::shared_ptr<AssetReleaseStore> store =
      std::make_shared<AssetReleaseStore>(site.storage / "releases", site.signer.PublicKey());
};

TEST_F(MaterialSession, FetchesATextureWhenItIsWanted) {
  const CapturedBank bank;
  Publish(bank.Pack());
  const auto session = Open();
  ASSERT_EQ(session->TextureCount(), 7);
  const Snapshot<MaterialNodeLocation>& weave = session->TextureNode(0);
  EXPECT_EQ(weave->node.object, "Weave");
  EXPECT_EQ(session->TextureIndex(*weave), 0);
  EXPECT_EQ(Refusal([&] {
              session->TextureIndex(*session->Dependencies().Node(CapturedBank::Robe, CapturedBank::RobeHash, 1));
            }),
            "Captured source texture has no exact delivery binding");

  // Clearing the log before the offline session opens lets the zero below cover both the opening
  // and the failed texture request.
  site.server.ForgetRequests();
  const auto offline = Open(true);
  EXPECT_THROW(Await(offline->EnsureTexture(0, {}, {})), Error) << "it was never fetched";
  EXPECT_EQ(site.server.Count(), 0);

  std::vector<MaterialDownloadProgress> progress;
  const MaterialTextureRecord record =
      Await(session->EnsureTexture(*weave, [&](MaterialDownloadProgress state) { progress.push_back(state); }, {}));
  EXPECT_EQ(record.Mips().size(), 4u);
  EXPECT_EQ(site.server.Count("/blobs/"), 4);
  // The four blobs are the texture's four mip levels, one of 80 bytes and three of 32, 176 in all.
  // Progress is reported once before anything has arrived and ends with both counts complete.
  EXPECT_EQ(progress.front(), (MaterialDownloadProgress{0, 4, 0, 80 + 3 * 32}));
  EXPECT_EQ(progress.back(), (MaterialDownloadProgress{4, 4, 80 + 3 * 32, 80 + 3 * 32}));
  // This session was opened before the download and still finds the texture, because it looks in
  // the shared store.
  EXPECT_EQ(Await(offline->EnsureTexture(0, {}, {})).object, "Weave");

  const Snapshot<NativeRenderCatalog> render = Await(session->ReadNativeRenderCatalog({}));
  EXPECT_FALSE(session->BindNativeModelMaterial(bank.graphs.graphs[0], *render).IsStandaloneTexture());
  EXPECT_EQ(Await(session->ReadNativeSpecialInputs({}))->ProceduralObjectCount(), 2);
}

TEST_F(MaterialSession, EarlierReleasesHaveTexturesOnly) {
  // Has to come before Publish and the online Open, while the store has not accepted a release
  // yet.
  EXPECT_EQ(Refusal([&] { Open(true); }), "No authenticated material release has been accepted");
  support::Files files = CapturedBank().Pack();
  Bytes& document = files.at("material-manifest.json");
  MaterialDeliveryManifest manifest = FromJson<MaterialDeliveryManifest>(AsText(document));
  manifest.schemaVersion = 1;
  manifest.nativeImports = manifest.nativeRenderInputs = {};
  manifest.textures[1].exportIndex = 99;  // no graph has it
  // document refers to the entry inside files, so the edited manifest replaces the original there
  // before Publish copies it.
  document = ToBytes(ToJson(manifest));
  Publish(files);

  const auto session = Open();
  EXPECT_FALSE(session->IsCaptured(1));
  EXPECT_EQ(Refusal([&] { session->TextureNode(1); }), "Texture graph identity is not captured");
  EXPECT_EQ(Refusal([&] { Await(session->EnsureTexture(1, {}, {})); }),
            "Animation frame has no captured graph binding");
  // The bank has seven textures, so 7 is the first invalid index. A bad index throws, while an
  // uncaptured texture such as 1 just answers false.
  EXPECT_THROW(session->IsCaptured(7), RangeError);
  EXPECT_EQ(Refusal([&] { session->Dependencies(); }), "This bank has no authenticated native import catalog");
  EXPECT_EQ(Refusal([&] { Await(session->ReadNativeSpecialInputs({})); }),
            "This bank has no authenticated native import catalog");
  EXPECT_EQ(Refusal([&] { Await(session->ReadNativeRenderCatalog({})); }),
            "This bank has no native renderer input description");
}

}  // namespace
}  // namespace orvessa
