#pragma once

#include "protocol/deployment.h"
#include "runtime/uri.h"

namespace orvessa {

// Where content may come from.
struct AssetTransportPolicy {
  // HTTPS; without TLS only what lies below the two origins that the deployment names for it.
  static bool IsAllowed(const Uri& uri, const Deployment& deployment = Deployment::Current());
  // Exactly one of those two.
  static bool IsMigrationChannel(const Uri& uri, const Deployment& deployment = Deployment::Current());
  // Allowed, and a folder: its path ends with "/", and it has no user, query or fragment.
  static bool IsContentDirectory(const Uri& uri, const Deployment& deployment = Deployment::Current());
};

// When content last arrived, anywhere in the process: it tells a stalled download from a slow one.
struct AssetTransferActivity {
  static void Touch();
  static double SecondsSinceLast();  // infinite before the first
};

}  // namespace orvessa
