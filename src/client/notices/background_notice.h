#pragma once

#include <memory>

#include "engine/base.h"
#include "engine/device/device.h"
#include "runtime/task.h"
#include "session/client_state.h"

namespace orvessa {

class BackgroundStatusNotice;

// Decides when to show the status notification while another app is in front, and requests the permission for it. Does
// nothing on a device without these services.
class BackgroundNotice final : public MainTasks {
 public:
  BackgroundNotice(engine::Device& device, ClientState& client);
  ~BackgroundNotice();

  // Call after the session has changed its background mode.
  void UpdateBackgroundNotice(bool paused);
  // Call in every frame. The player is asked once per installation, on first entering the world.
  void RequestNotificationPermissionOnce();

 private:
  Task<> RequestPermission();

  engine::Device& device;
  ClientState& client;
  std::unique_ptr<BackgroundStatusNotice> notice;  // created at the first pause in the world
  bool permissionChecked = false;
};

}  // namespace orvessa
