/*
 * Decides which addresses content may be loaded from, and keeps the process-wide time at which
 * content last arrived.
 */
#include "content/transfer/asset_transport_policy.h"

#include <atomic>
#include <limits>

#include "runtime/clock.h"
#include "runtime/reset.h"

namespace orvessa {
namespace {

std::atomic<double>& LastActivity() {
  constexpr double Never = -std::numeric_limits<double>::infinity();
  // The reset is registered once, on first use. Starting at minus infinity makes SecondsSinceLast
  // infinite until Touch is called.
  static std::atomic<double> last = (AddRuntimeReset([] { LastActivity() = Never; }), Never);
  return last;
}

bool LiesBelow(const Uri& uri, const std::string& originText) {
  // A text that cannot be parsed as an address has nothing below it.
  const auto origin = Uri::Parse(originText);
  return origin && uri.Origin() == origin->Origin() && uri.Path().starts_with(origin->Path());
}

}  // namespace

bool AssetTransportPolicy::IsAllowed(const Uri& uri, const Deployment& deployment) {
  return uri.Scheme() == "https" || (uri.Scheme() == "http" && (LiesBelow(uri, deployment.migrationOrigin) ||
                                                                LiesBelow(uri, deployment.legacyOrigin)));
}

bool AssetTransportPolicy::IsMigrationChannel(const Uri& uri, const Deployment& deployment) {
  return Uri::Parse(deployment.migrationOrigin) == uri || Uri::Parse(deployment.legacyOrigin) == uri;
}

bool AssetTransportPolicy::IsContentDirectory(const Uri& uri, const Deployment& deployment) {
  // The slash matters when names are resolved against the folder: without it the last segment
  // would be replaced.
  return IsAllowed(uri, deployment) && uri.UserInfo().empty() && uri.Query().empty() && uri.Fragment().empty() &&
         uri.Path().ends_with('/');
}

void AssetTransferActivity::Touch() { LastActivity() = Clock::System().Now(); }

double AssetTransferActivity::SecondsSinceLast() {
  // Read first, because a Touch after the clock was read could make the difference negative.
  const double last = LastActivity();
  return Clock::System().Now() - last;
}

}  // namespace orvessa
