#pragma once

#include <string_view>

namespace orvessa {

// The private halves of the development keys that this build made for itself, as PEM text: for the sandbox's servers,
// for tools that sign sample content, and for tests. Each is empty where the deployment names a key of its own.
class DevelopmentKeys {
 public:
  // The certificate of the sandbox's servers, issued by the pinned root for the trusted host, 127.0.0.1 and localhost.
  static std::string_view ServerCertificate();
  static std::string_view ServerKey();

  static std::string_view CurrentReleaseKey();
  static std::string_view PreviousReleaseKey();
};

}  // namespace orvessa
