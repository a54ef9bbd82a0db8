#pragma once

#include <memory>

#include "engine/base.h"
#include "engine/device/device.h"
#include "runtime/task.h"
#include "session/client_state.h"

namespace orvessa {

class BackgroundStatusNotice;

// The client's side of the notice that stands while the app is behind others: when it is shown, and the permission
// that it needs. Each does nothing on a device without its service.
class BackgroundNotice final : public MainTasks {
 public:
  BackgroundNotice(engine::Device& device, ClientState& client);
  ~BackgroundNotice();

  // After the session has changed its background mode.
  void UpdateBackgroundNotice(bool paused);
  // In every frame. The player is asked once for each installation, when he first stands in the world.
  void RequestNotificationPermissionOnce();

 private:
  Task<> RequestPermission();

  engine::Device& device;
  ClientState& client;
  std::unique_ptr<BackgroundStatusNotice> notice;  // from the first pause in the world
  bool permissionChecked = false;
};

}  // namespace orvessa
