#pragma once

#include "protocol/deployment.h"
#include "runtime/uri.h"

namespace orvessa {

// Origins that content may come from.
struct AssetTransportPolicy {
  // True for HTTPS; without TLS only for addresses below the two that the deployment lists for it.
  static bool IsAllowed(const Uri& uri, const Deployment& deployment = Deployment::Current());
  // True for exactly one of those two addresses.
  static bool IsMigrationChannel(const Uri& uri, const Deployment& deployment = Deployment::Current());
  // True for an allowed address of a folder: its path ends with "/", and it has no user, query or fragment.
  static bool IsContentDirectory(const Uri& uri, const Deployment& deployment = Deployment::Current());
};

// When content last arrived, anywhere in the process: it tells a stalled download from a slow one.
struct AssetTransferActivity {
  static void Touch();
  static double SecondsSinceLast();  // infinite before the first
};

}  // namespace orvessa
