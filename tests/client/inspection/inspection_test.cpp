#include <gmock/gmock.h>

#include "client/client_features.h"
#include "content/trust/game_release_json.h"
#include "content/trust/signed_asset_envelope.h"
#include "diagnostics/inspection/inspection_panels.h"
#include "engine/device/device.h"
#include "engine/scene/scene_object.h"
#include "protocol/deployment.h"
#include "runtime/base64.h"
#include "sandbox/sandbox_content.h"
#include "support/client/client_rig.h"
#include "world/camera/gallery_camera.h"

namespace orvessa {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// The folder of a role of the sample game, which serves as an origin of its own.
Uri OriginOf(std::string_view role) {
  const Bytes file = ReadFile(SandboxContent::BuiltTree() / "game.release.json", Mebibyte);
  const Bytes game = FromBase64(AssetEnvelopeJson::Decode(file).manifestBase64);
  for (const GameReleaseRole& reference : GameReleaseJson::Decode(game).roles) {
    if (reference.role == role) return SandboxContent::Origin().Resolve(reference.originPath).value();
  }
  throw KeyNotFoundError(Concat("The sample game has no role ", role));
}

struct Content {
  SandboxContent server;
};

// The whole client without game delivery, with the sample game's content for its developers.
class InspectionTest : public testing::Test, Content, public ClientRig {
 protected:
  explicit InspectionTest(int width = 1280, int height = 720)
      : ClientRig({.graphics = Graphics::Offscreen, .configureHost = [this](auto& host) {
                     const AssetReleaseKey key = EquipmentReleaseKeyRotation::Deployed().current;
                     host.ConfigureNetwork(server.Network());
                     host.ConfigureUIDelivery(SandboxContent::Origin(), key);
                     host.ConfigureCatalogDelivery(SandboxContent::Origin(), key);
                     host.ConfigureMaterialDelivery(SandboxContent::Origin(), key);
                     host.ConfigureContentDelivery({}, {}, key, false, OriginOf("collision"));
                   }}) {
    Until([&] { return features.host.State().metadataReady; });
  }

  void Finish(const Task<>& task) {
    Until([&] { return task.IsCompleted(); });
  }

  InspectionPanels& panels = *features.inspection;
};

TEST_F(InspectionTest, GoesThroughAllPanels) {
  Finish(panels.ui.OpenAuthenticated(false));
  EXPECT_THAT(panels.ui.Status(), StartsWith("Страница 0 · "));
  Picture("inspection-atlas");
  engine.device.facts.dpi = 320;
  Resize(1600, 720, 2);
  Picture("inspection-atlas-phone");
  Finish(panels.ui.SelectPage(1));
  panels.ui.Close();

  Finish(panels.catalog.OpenAuthenticated(false));
  EXPECT_THAT(panels.catalog.Status(), StartsWith("Найдено записей: 1"));
  Picture("inspection-catalog");
  panels.catalog.Close();

  Finish(panels.material.OpenAuthenticated(false));
  EXPECT_THAT(panels.material.Status(), StartsWith("64×64 · 7 mip-уровней"));
  Picture("inspection-material");
  panels.material.Close();

  const RoleContent& collisions = features.host.State().content.collisions;
  Finish(panels.collision.Open("", {}, collisions.session, "world-22-22",
                               "collisions/world-22-22/collision-streaming.json"));
  EXPECT_THAT(panels.collision.Status(), StartsWith("Ячейка 3_4: 26 моделей, 1 частей окружения"));
  features.view.Open();
  GalleryCamera& camera = features.view.Orbit();
  camera.SetGameplayView(false);
  Finish(panels.collision.ShowCell(1));
  camera.SetTarget(*panels.collision.Shown(), 12, 80, 0.3f);
  player.Wait(2);
  Picture("inspection-collisions");
}

TEST(Inspection, IsNotThereForPlayers) {
  ClientRig rig({.sampleGame = true});
  rig.Until([&] { return rig.features.host.GameContentReady(); });
  EXPECT_FALSE(rig.features.inspection);
}

}  // namespace
}  // namespace orvessa
