/*
 * Cleans up after a world load that threw, and keeps two facts for the interface: the region that
 * the catalog lacked, and the preparation during which the old world may stay in view. Changes
 * made here set ui.toolkitDirty, so that the interface takes them up.
 */
#include "client/entry/world_region_recovery.h"

#include <utility>

#include "client/entry/world_preparation.h"
#include "protocol/localization.h"
#include "runtime/log.h"

namespace orvessa {

void WorldRegionRecovery::RecoverFaultedWorldLoad(std::string_view kind, const std::exception& error) {
  LogWarning(kind, " faulted · ", ErrorName(error), " · ", error.what(), '\n', DescribeError(error));
  if (!client.preparingWorld) return;
  // The source leaves the client before Cancel runs below, so that code woken by the cancellation
  // already finds no entry in charge.
  const std::optional<CancelSource> entry = std::exchange(client.worldEntry, std::nullopt);
  client.preparingWorld = client.busy = false;
  ui.toolkitDirty = true;
  if (client.Stage() == SessionStage::InWorld)
    client.message = client.worldLoadError = L::T("Загрузка локации прервалась: ") + error.what();
  if (entry) LogFailure("OVWorldEntry cancelling a faulted load", [&] { entry->Cancel(); });
}

void WorldRegionRecovery::ObserveWorldRegionFailure(const std::exception* error) {
  unavailableWorldRegion.reset();
  // The exact type is what makes the static_cast valid.
  if (error && IsExactly<WorldRegionUnavailableError>(*error))
    unavailableWorldRegion.emplace(static_cast<const WorldRegionUnavailableError&>(*error));
  ui.toolkitDirty = true;
}

void WorldRegionRecovery::KeepWorldInView(const CancelSource& entry) {
  worldReuseEntry = entry;
  ui.toolkitDirty = true;
}

void WorldRegionRecovery::ReleaseWorldFromView(const CancelSource& entry) {
  // A preparation that ends late must not release the view that a newer one has claimed.
  if (worldReuseEntry != entry) return;
  worldReuseEntry.reset();
  ui.toolkitDirty = true;
}

bool WorldRegionRecovery::WorldRegionReuseVisible() const {
  const WorldEntity* player = client.stores.world.Player();
  return worldReuseEntry && MayReport(client, *worldReuseEntry) && !client.applicationPaused &&
         client.Stage() == SessionStage::InWorld && player && !player->dead;
}

}  // namespace orvessa
