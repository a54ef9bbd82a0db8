/*
 * Starts the client against an HTTP release server in place of ready files, and checks what it
 * says when the game content does not come. One test lets the server answer with nothing and looks
 * at the lobby's message; the other stalls the blobs, cancels the update in mid download, and
 * retries it once the server behaves. FromServer gives the rig its transport and delivery
 * settings.
 */
#include <gtest/gtest.h>

#include "protocol/deployment.h"
#include "sandbox/sandbox_content.h"
#include "support/client/signing_in.h"
#include "support/content/release_server.h"

namespace orvessa {
namespace {

struct FirstStart : testing::Test {
  std::function<void(HostConfiguration&)> FromServer() {
    return [this](HostConfiguration& host) {
      host.ConfigureNetwork(MakeHttpTransport(server.ClientOptions()));
      host.ConfigureGameDelivery(server.Origin(), EquipmentReleaseKeyRotation::Deployed().current,
                                 Deployment::Current().versionCode);
    };
  }

  // Kept in the fixture, so that it outlives the rig of a test, whose transport talks to it.
  support::ReleaseServer server{SandboxContent::BuiltTree()};
};

TEST_F(FirstStart, TheLobbySaysWhyItHasNoFiles) {
  server.Misbehave("", support::faults::Nothing());
  SandboxServers servers{{.inhabitants = 0}};
  ClientRig rig({.graphics = Graphics::Offscreen, .width = 800, .height = 360, .configureHost = FromServer()});
  // Waits for the first attempt to have failed, so that the lobby is entered with a reason to
  // show.
  rig.Until([&] { return rig.features.host.GameContentCanRetry(); });
  SignInTo(rig, servers);
  rig.Play("see HTTPS request failed");
  rig.Picture("lobby-without-files-phone");
}

TEST_F(FirstStart, ThatIsCancelledOffersAWayToTryAgain) {
  server.Misbehave("blobs/", support::faults::Stall(), support::ReleaseServer::Always, 20);
  ClientRig rig({.graphics = Graphics::Offscreen, .width = 800, .height = 360, .configureHost = FromServer()});
  ContentHost& host = rig.features.host;
  rig.Until([&] {
    const std::optional<GameUpdateProgress>& progress = host.GameContentProgress();
    return progress && progress->stage == GameUpdateStage::Downloading;
  });
  EXPECT_FALSE(rig.Sees("#auth-bootstrap-retry"));
  rig.Resize(1280, 720, 1);

  host.Delivery().CancelGameContentUpdate();
  rig.Play("see Подготовка отменена. Скачанные файлы сохранены.\n see #auth-bootstrap-retry");
  rig.Picture("first-start-cancelled");
  rig.Resize(800, 360, 1);
  rig.Play("see #auth-bootstrap-retry");
  rig.Picture("first-start-cancelled-phone");
  // Must come before the tap, or the retry would meet the stalled blobs again.
  server.Behave();  // on a phone, too, the button is reached without scrolling
  rig.Play("tap #auth-bootstrap-retry");
  rig.Until([&] { return host.GameContentReady(); });
  rig.Play("gone #auth-bootstrap-retry\n see #auth-enter");
}

}  // namespace
}  // namespace orvessa
