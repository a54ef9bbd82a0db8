/*
 * Steps an engine and a content host by hand, against a sandbox server, until the land around a
 * chosen viewpoint has settled. The constructor configures and starts the host; each Visit then
 * places the eye, has the files fetched, opens the world and follows the player's feet until
 * loading has been quiet for a while. Every wait runs through Until, which drives the frames
 * itself and throws when engine time runs out.
 */
#pragma once

#include <functional>
#include <thread>

#include "engine/render/drawing.h"
#include "engine/scene/scene.h"
#include "host/content_host.h"
#include "host/streamed_world.h"
#include "protocol/deployment.h"
#include "sample_game/footing.h"
#include "sandbox/sandbox_content.h"
#include "support/temp_folder.h"
#include "world/drawing/world_chunk_draw_merge.h"
#include "world/engine_position.h"
#include "world/world_features.h"

namespace orvessa {

// The delivered sample land without anybody in it, seen from behind a player. A program that uses it must link the
// sandbox and depend on the target sample_release.
class LandTour {
 public:
  struct View {
    const char* name;
    sample::Point at;
    float facing;
  };
  static constexpr View Views[] = {
      {"square", sample::places::Square, sample::South},
      {"fountain", {82620, 148150, -3470}, 262},
      {"gate-street", {81900, 148000, -3470}, sample::West},
      {"gate", {79900, 148010, -3470}, 8},
      {"meadow", {79500, 148000, -3470}, 190},
      {"quay", {82700, 149900, -3680}, 125},
      {"harbour", {82560, 151200, -3680}, 262},
      {"border", {66100, 148000, -3560}, sample::West},
      {"bridge", {64300, 148000, -3560}, 184},
      {"towpath", {63690, 149000, -3740}, 250},
      {"glade", {58200, 148030, -3560}, 185},
      {"isle", {82560, 166800, -3680}, 112},
      {"pass", {82010, -115150, -1000}, 92},
  };

  explicit LandTour(Engine& engine) : engine(engine) {
    camera.nearPlane = 0.015f;
    engine.scene.mainCamera = camera;
    camera.SetEnabled(false);
    // The host gets its server and its delivery before Start, since starting already depends on
    // them.
    host.configuration.ConfigureNetwork(server.Network());
    host.configuration.ConfigureGameDelivery(SandboxContent::Origin(), EquipmentReleaseKeyRotation::Deployed().current,
                                             Deployment::Current().versionCode);
    host.Start();
    Await(host.StartupEnded());
  }

  // Moves the camera to the view, and waits until everything in sight has loaded. Only the last frames are drawn.
  void Visit(const View& view) {
    constexpr float Behind = 1.2f, EyeHeight = 0.38f, Pitch = 9;
    const Vec3 feet = EnginePosition({view.at.x, view.at.y, view.at.z});
    // Facings count from South, so the square, which faces South, gets a turn of 0. The rotation
    // comes before the position, which is derived from Forward.
    eye->SetRotation(Turn({Pitch, view.facing - sample::South, 0}));
    eye->SetPosition(feet + Vec3(0, EyeHeight, 0) - eye->Forward() * Behind);
    camera.SetEnabled(false);
    Await(host.EnsureNetworkFiles(feet, "", {}, {}));
    Await(host.OpenNetworkWorld(feet, {}, {}, {}));
    host.CompleteNetworkWorldPreparation();
    // Counting from now makes even a view that is already loaded stay quiet for the full rest
    // before it is accepted.
    double busyAt = engine.frame.now;
    Until([&] {
      host.World().FollowNetworkPlayer(feet);
      const WorldBacklog& backlog = host.Backlog();
      // Each exchange stores this frame's count and yields that of the last check. When an earlier
      // condition holds, the later exchanges are skipped, so their change shows up in a following
      // frame.
      if (host.World().NetworkStreamPending() || backlog.missingCircleChunks + backlog.pendingTextureUploads > 0 ||
          engine.scene.Roots().size() != std::exchange(roots, engine.scene.Roots().size()) ||
          WorldChunkDrawMerge::DeferredCount() != std::exchange(merges, WorldChunkDrawMerge::DeferredCount()))
        busyAt = engine.frame.now;
      return engine.frame.now - busyAt > RestSeconds;
    });
    camera.SetEnabled(true);
    // Taken after the camera is enabled, so that only a drawing begun with the camera on ends the
    // wait.
    const std::int64_t asked = Nanoseconds();
    Until([&] { return engine.drawing.statistics.started > asked; });
  }

  // The order matters: the host is built from the folder's path and goes before the folder and the
  // server do, and the camera is a component of the eye.
  Engine& engine;
  support::TempFolder folder;
  SandboxContent server;
  WorldFeatures scenery{engine};
  ContentHost host{engine, folder.Path()};
  Owned<SceneObject> eye{SceneObject::Create("Eye")};
  Camera& camera = eye->Add<Camera>();

 private:
  // A rest of 1.5 seconds spans about six of these choices.
  static constexpr double RestSeconds = 1.5, PatienceSeconds = 180;  // streaming chooses four times a second

  // Asks `done` before the first step, so a condition that already holds costs no frame.
  void Until(const std::function<bool()>& done) {
    for (const double began = engine.frame.now; !done(); std::this_thread::yield()) {
      if (engine.frame.now - began > PatienceSeconds) throw TimeoutError("The land does not come to rest");
      host.Update();
      engine.Step();
    }
  }
  // Wait comes only after completion, because blocking earlier would stop the frames that Until
  // drives.
  void Await(Task<> task) {
    Until([&] { return task.IsCompleted(); });
    task.Wait();
  }

  std::size_t roots = 0;
  int merges = 0;
};

}  // namespace orvessa
