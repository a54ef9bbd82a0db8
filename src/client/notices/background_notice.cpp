/*
 * Connects the client's pause state to the status notification and asks for the notification
 * permission. A pause in the world first seeds the session with a status taken from the stores,
 * then hands that session to the notice; any other update resumes the notice if there is one. The
 * permission check runs apart from this, from the frame loop.
 */
#include "client/notices/background_notice.h"

#include "client/notices/background_status_notice.h"
#include "client/notices/warn_of_failure.h"
#include "engine/device/permissions.h"
#include "runtime/preferences.h"
#include "state/inventory/automation.h"

namespace orvessa {
namespace {

constexpr std::string_view PermissionAsked = "notice.permission.asked";

BackgroundCharacterStatus OwnStatus(const WorldStores& stores) {
  BackgroundCharacterStatus status;
  status.autoFarmKnown = stores.automation.HasSettings();
  // The settings are read only once they are known, so that unknown automation shows as plainly
  // alive, and not as switched off.
  status.autoFarm = status.autoFarmKnown && stores.automation.Settings().active;
  const WorldEntity* player = stores.world.Player();
  if (!player) return status;
  status.name = player->name;
  status.level = player->level;
  status.hp = player->hp;
  status.maxHp = player->maxHp;
  status.mp = player->mp;
  status.maxMp = player->maxMp;
  status.cp = player->cp;
  status.maxCp = player->maxCp;
  status.dead = player->dead || stores.world.lifecycle.Deaths().Contains(player->objectId);
  return status;
}

}  // namespace

BackgroundNotice::BackgroundNotice(engine::Device& device, ClientState& client) : device(device), client(client) {}

BackgroundNotice::~BackgroundNotice() { StopTasks(); }

void BackgroundNotice::UpdateBackgroundNotice(bool paused) {
  WarnOfFailure("[GameConnection] status notice: ", [&] {
    if (paused && device.connectionNotice && client.Stage() == SessionStage::InWorld) {
      // Seeding comes before Pause, because the notice's thread may read the session as soon as
      // Pause has stored it.
      client.session->SeedBackgroundStatus(client.stores.world.PlayerId(), OwnStatus(client.stores));
      if (!notice) notice = std::make_unique<BackgroundStatusNotice>(device.connectionNotice, client.clock);
      notice->Pause(client.session);
    } else if (notice) {
      notice->Resume();
    }
  });
}

void BackgroundNotice::RequestNotificationPermissionOnce() {
  if (permissionChecked || client.applicationPaused || client.preparingWorld) return;
  if (client.Stage() != SessionStage::InWorld) return;
  // Set even if the device has no permission service, so that later frames return at the first
  // check.
  permissionChecked = true;
  if (device.permissions) RequestPermission().Detach();
}

Task<> BackgroundNotice::RequestPermission() {
  try {
    if (device.permissions->Has(engine::Permission::Notifications) || Prefs().GetInt(PermissionAsked) != 0) co_return;
    // Saved before the request, so that an app which ends while the question is open does not ask
    // again.
    Prefs().Set(PermissionAsked, 1);
    Prefs().Save();
    co_await device.permissions->Request(engine::Permission::Notifications);
  } catch (const std::exception& error) {
    LogWarning("[GameConnection] notification permission: ", error.what());
  }
}

}  // namespace orvessa
