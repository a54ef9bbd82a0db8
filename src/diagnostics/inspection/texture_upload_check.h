#pragma once

#include <optional>
#include <string>

#include "diagnostics/inspection/etc2_device_check.h"
#include "host/host_state.h"

namespace orvessa {

// The button behind which a tester finds ETC2DeviceCheck, with its last answer. Main thread.
class TextureUploadCheck final : public MainTasks {
 public:
  // `packagedRoot`: what is shipped with the program.
  TextureUploadCheck(HostState& host, const std::string& packagedRoot) : host(host), packagedRoot(packagedRoot) {}
  ~TextureUploadCheck() { StopTasks(); }

  // Does nothing while it runs.
  Task<> CheckTextureUpload();
  bool IsBusy() const { return busy; }
  const std::string& Status() const { return status; }  // one line; empty before the first
  const std::optional<ETC2DeviceCheck::Proof>& LastProof() const { return proof; }

 private:
  HostState& host;
  const std::string& packagedRoot;
  std::optional<ETC2DeviceCheck::Proof> proof;
  std::string status;
  bool busy = false;
};

}  // namespace orvessa
