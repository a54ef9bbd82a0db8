#pragma once

#include <gmock/gmock.h>

#include "content/delivery/content_delivery_session.h"
#include "host/geometry/bank_geometry.h"
#include "host/geometry/geometry_import.h"
#include "host/host_configuration.h"
#include "host/host_world.h"
#include "small_land.h"
#include "support/content/content_site.h"
#include "support/engine/engine_fixture.h"
#include "support/log_lines.h"

namespace orvessa {

// The host's world on the small land, which a server on loopback delivers to a device with 8 GB.
class WorldFixture : public EngineFixture {
 protected:
  static constexpr Vec3 Middle{-150, 0, 150};     // in c4_3
  static constexpr Vec3 AtBorder{-300, 0, 150};   // in c0_3
  static constexpr Vec3 Beyond{-400, 0, 150};     // in the western neighbour
  static constexpr Vec3 FarAway{-100, 0, -2500};  // in world-20-10
  static constexpr const char *Home = "world-20-18", *West = "world-21-18";
  enum class Source { Delivered, Packaged };

  explicit WorldFixture(Source source = Source::Delivered,
                        void (*writeLand)(const std::filesystem::path&) = WriteSmallLand);

  Task<> Open(Vec3 position, CancelToken token = {}, WorldHost::Surface surface = WorldHost::Surface::Required);
  void Enter(Vec3 position);
  // Runs frames of play, in which the world follows the player, until `done` holds.
  void PlayUntil(const std::function<bool()>& done);
  // Runs frames until the world has chosen chunks again and found nothing to load.
  void Settle();
  // Walks as the controls do: asks for each step, and takes it only onto ground. Returns the number of frames that the
  // player had to wait.
  int WalkTo(Vec3 target, float stride = 1);
  void Close();

  // Returns the part of a request's path that identifies the chunk's geometry.
  std::string BlobOf(const std::string& job, const std::string& chunk) const;
  const LoadedRegion& Main() const { return *world->stream.main; }

  support::ContentSite site;
  support::LogLines log;
  HostState host;
  HostSettings settings;
  ContentJobs jobs{host};
  BankGeometry bank{host, jobs, site.storage};
  GeometryImport geometry{host, jobs, bank, settings, site.storage};
  std::optional<HostWorld> world;
  Vec3 player{};
  SceneObject& eye = SceneObject::Create("Camera");
};

}  // namespace orvessa
