#pragma once

#include <mutex>
#include <string>

#include "content/trust/asset_manifest_verifier.h"
#include "host/host_configuration.h"
#include "protocol/deployment.h"
#include "sandbox/sandbox_content.h"

namespace orvessa {

// The sample game's content server, which can be told to lose or damage files.
class LossyNetwork : public HttpTransport {
 public:
  // Makes the host use this network, for RigOptions::configureHost.
  static auto Delivering(std::shared_ptr<LossyNetwork> network) {
    return [network = std::move(network)](HostConfiguration& host) {
      host.ConfigureNetwork(network);
      host.ConfigureGameDelivery(SandboxContent::Origin(), EquipmentReleaseKeyRotation::Deployed().current,
                                 Deployment::Current().versionCode);
    };
  }

  explicit LossyNetwork(std::string lost = {}) : lost(std::move(lost)) {}

  Task<HttpResponse> Send(HttpRequest request, CancelToken token) override {
    std::unique_lock lock(gate);
    const auto asksFor = [&](const std::string& part) {
      return !part.empty() && request.uri.Text().find(part) != std::string::npos;
    };
    if (asksFor(lost))
      request.uri = Uri::Parse(SandboxContent::Origin().Text() + "nothing").value();
    else if (asksFor(damaged))
      request.uri = lastBlob.value();
    else if (asksFor("blobs/"))
      lastBlob = request.uri;
    lock.unlock();
    return real->Send(std::move(request), std::move(token));
  }
  // From now on, requests whose address contains `part` find no file. Empty: none.
  void Lose(std::string part) {
    std::lock_guard lock(gate);
    lost = std::move(part);
  }
  // From now on, requests whose address contains `part` get the bytes of another file. Empty: none.
  void Damage(std::string part) {
    std::lock_guard lock(gate);
    damaged = std::move(part);
  }

 private:
  SandboxContent content;
  std::shared_ptr<HttpTransport> real = content.Network();
  std::mutex gate;
  std::string lost, damaged;
  std::optional<Uri> lastBlob;
};

}  // namespace orvessa
