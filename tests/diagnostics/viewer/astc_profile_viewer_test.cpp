/*
 * Publishes a small crate as a standalone profile on a local content site and lets an
 * ASTCProfileViewer download, keep and frame it. Results come back by two ways: status and loading
 * flags in the shared host state, and the camera target and distance through the callback. The
 * online showing fills the storage that the offline one then reads, so their order matters.
 */
#include "diagnostics/viewer/astc_profile_viewer.h"

#include <gtest/gtest.h>

#include "engine/device/device.h"
#include "engine/render/texture_format.h"
#include "modelling/carver.h"
#include "modelling/job_folder.h"
#include "support/content/content_site.h"
#include "support/engine/engine_fixture.h"

namespace orvessa {
namespace {

class ProfileViewer : public EngineFixture {
 protected:
  ProfileViewer() : EngineFixture(Pictures) {
    modelling::Carver carver;
    carver.Box({1, 2, 3}, {0.5f, 1, 1});
    modelling::Scene crate{.name = "crate"};
    crate.Add("crate", carver.shape);
    modelling::JobFolder role(site.source / "world");
    modelling::Job& job = role.AddJob("profile", "maps");
    role.AddModel(job, "geometry.glb", crate);
    role.AddFile(job, "profile.json", site.folder.ReadText("source/world/geometry.glb.profile.json"));
    role.AddFile(job, "astc-manifest.json", site.folder.ReadText("source/world/geometry.glb.astc.json"));
    role.Finish();
    site.maker.PublishStandalone("world", {site.source / "world"});
  }

  // The settings take the network, address and key from the site, and the viewer takes its
  // storage, so the site must be declared before both.
  support::ContentSite site;
  HostState host;
  const HostSettings settings{.network = site.Downloads().network,
                              .astcProfile = ReleaseSource{site.server.Origin(), site.signer.PublicKey()},
                              .astcProfileJob = "profile"};
  DeviceFacts facts = engine.device.facts;
  Ref<SceneObject> target;
  float distance = 0;
  ASTCProfileViewer viewer{
      host,
      settings,
      facts,
      site.storage,
      {[] {}, [this](Ref<SceneObject> at, float from, float, float) { target = at, distance = from; }}};
};

TEST_F(ProfileViewer, FramesTheProfileAfterACancelledTryAndAgainOffline) {
  site.server.Misbehave("blobs/", support::faults::Silence());
  const Task<> stalled = viewer.ShowASTCProfile(false);
  // Cancelling only after a blob was requested makes sure that a running download is broken off.
  StepUntil([&] { return site.server.Count("blobs/") > 0; });
  viewer.Cancel();
  Await(stalled);
  EXPECT_EQ(host.status, "Загрузка ASTC отменена");

  site.server.Behave();
  for (const bool offline : {false, true}) {
    site.server.ForgetRequests();
    Await(viewer.ShowASTCProfile(offline));
    ASSERT_TRUE(viewer.IsShowing()) << host.status;
    // The count is cleared before each round, so zero requests offline proves that the stored copy
    // was enough.
    EXPECT_EQ(site.server.Count() == 0, offline);
    EXPECT_EQ(target->Position(), Vec3(1, 2, 3));
    // The vector (0.5, 1, 1) given to Box is 1.5 long; twice that, times 1.2, gives the distance
    // 3.6.
    EXPECT_FLOAT_EQ(distance, 3 * 1.2f);
  }

  // The viewer refers to these facts and keeps no copy, so the erased format is missed at the next
  // showing.
  facts.textures.erase(TextureFormat::Astc6x6);
  Await(viewer.ShowASTCProfile(true));
  EXPECT_EQ(host.status, "Не удалось открыть ASTC: Устройство не поддерживает ASTC6×6");
  EXPECT_FALSE(host.modelLoading || viewer.IsLoading());
}

}  // namespace
}  // namespace orvessa
