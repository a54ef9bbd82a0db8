#pragma once

#include "protocol/deployment.h"
#include "runtime/json.h"
#include "support/client/client_rig.h"
#include "support/content/content_site.h"
#include "support/engine/scripted_services.h"

namespace orvessa {

inline const std::string GoodSigner(64, 'b');

// Manifest of version 6, for a device that has version 5.
inline ApkUpdateManifest GoodManifest() {
  return {.schemaVersion = 1,
          .package = Deployment::Current().packageName,
          .versionName = "0.2.0",
          .file = "orvessa-6_a.apk",
          .sha256 = std::string(64, 'a'),
          .signerSha256 = GoodSigner,
          .notes = "",
          .versionCode = 6,
          .minVersionCode = 5,
          .bytes = 200 << 20};
}

inline std::string ArchiveOf(const ApkUpdateManifest& manifest) {
  return Concat(manifest.package, '\n', manifest.versionCode, '\n', manifest.signerSha256);
}

// A content server that offers the good manifest, and a device on which the client is run against it.
struct UpdateRig {
  UpdateRig() {
    Publish(GoodManifest(), 2);
    updater->versionCode = 5;
    updater->signers = GoodSigner;
    updater->archive = ArchiveOf(GoodManifest());
  }

  void Publish(const ApkUpdateManifest& manifest, std::uint64_t sequence) const {
    site.Offer("apk.release.json", site.signer.LegacyEnvelope("apk", sequence, ToJson(manifest)));
  }

  // Starts the client again on the same device, and waits until it has checked for updates.
  ClientRig& Start(RigOptions options = {}) {
    rig.reset();
    options.clock = &clock;
    options.dataFolder = storage.Path();
    options.prepare = [this](Device& device) { device.updater = updater; };
    options.configureHost = [this](HostConfiguration& host) {
      host.ConfigureNetwork(site.Downloads().network);
      host.ConfigureGameDelivery(site.server.Origin(), site.signer.PublicKey(), Deployment::Current().versionCode);
    };
    rig.emplace(options);
    rig->Until([&] { return !rig->features.update.Checking(); });
    Pass(0);
    return *rig;
  }

  // Advances the clock, and runs the frames in which the screen follows.
  void Pass(double seconds = 0.5) {
    clock.Advance(seconds);
    rig->player.Frame();
    for (int frame = 0; frame < 2; ++frame) rig->player.Frame(0.3);
  }

  // Accepts the offered update, and waits until the downloaded file has been checked.
  void Download() {
    rig->Play("tap #apk-start\n see #apk-cancel");
    updater->download = Updater::DownloadPhase::Done;
    Pass();
  }

  int Calls(std::string_view beginning) const {
    return int(std::ranges::count_if(updater->Calls(), [&](const auto& call) { return call.starts_with(beginning); }));
  }

  support::ContentSite site;
  support::TempFolder storage;
  ManualClock clock;
  std::shared_ptr<ScriptedUpdater> updater = std::make_shared<ScriptedUpdater>();
  std::optional<ClientRig> rig;
};

}  // namespace orvessa
