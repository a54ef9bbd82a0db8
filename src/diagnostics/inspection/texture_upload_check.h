#pragma once

#include <optional>
#include <string>

#include "diagnostics/inspection/etc2_device_check.h"
#include "host/host_state.h"

namespace orvessa {

// Runs ETC2DeviceCheck for a tester's button, and keeps the last result. Main thread.
class TextureUploadCheck final : public MainTasks {
 public:
  // `packagedRoot` is the folder of the files that are shipped with the program.
  TextureUploadCheck(HostState& host, const std::string& packagedRoot) : host(host), packagedRoot(packagedRoot) {}
  ~TextureUploadCheck() { StopTasks(); }

  // Does nothing while a check is running.
  Task<> CheckTextureUpload();
  bool IsBusy() const { return busy; }
  const std::string& Status() const { return status; }  // one line; empty before the first check
  const std::optional<ETC2DeviceCheck::Proof>& LastProof() const { return proof; }

 private:
  HostState& host;
  const std::string& packagedRoot;
  std::optional<ETC2DeviceCheck::Proof> proof;
  std::string status;
  bool busy = false;
};

}  // namespace orvessa
