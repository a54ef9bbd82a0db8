/*
 * Shows a diagnosis of a network failure and feeds it with live facts. NetworkStatePublisher
 * registers the source for the network type and publishes the state of the game connection.
 * BuildNetworkCard starts a probe and shows the resulting texts. The two meet only in the static
 * state of NetworkFailureReport.
 */
#include "client/entry/network_card.h"

#include "content/transfer/network_failure_report.h"
#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "engine/engine.h"
#include "protocol/localization.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.5;
constexpr int NoPing = -1;

NetworkFailureReport::Reachability ReachabilityOf(NetworkWatch& network) {
  using enum NetworkFailureReport::Reachability;
  switch (network.Reachability()) {
    case NetworkWatch::NoNetwork: return None;
    case NetworkWatch::Local: return LocalNetwork;
    // Every state other than the two above counts as mobile data.
    default: return MobileData;
  }
}

}  // namespace

void BuildNetworkCard(const Ref<Element>& parent, std::string_view error) {
  // Errors that the report can't explain get no card and start no probe.
  if (!NetworkFailureReport::Explains(error)) return;
  NetworkFailureReport::StartProbe();
  const Ref<Element> card = ToolkitUI::Box(parent, "net-diagnosis");
  const Ref<Label> verdict = ToolkitUI::Text(card, "", "net-verdict");
  const Ref<Label> details = ToolkitUI::Text(card, "", "dim net-details");
  // The copy button needs a screen to copy through; without one, the card has only its texts.
  if (const std::shared_ptr<Screen> screen = Engine::Current().device.screen) {
    // The text is fetched on the click, so the copy holds the findings of that moment.
    const auto copy = [screen] { screen->Copy(NetworkFailureReport::Text()); };
    ToolkitUI::HudButton(card, L::T("Скопировать отчёт"), copy, {.name = "net-copy", .classes = "net-copy"});
  }
  const auto refresh = [verdict, details] {
    verdict->SetText(NetworkFailureReport::Verdict());
    details->SetText(NetworkFailureReport::Details());
  };
  // Fills the empty labels at once; the timer then follows the probe while the card is open.
  refresh();
  card->Every(RefreshSeconds, refresh, RefreshSeconds);
}

// The system is asked only when a check starts: asking it in every frame would be too slow.
NetworkStatePublisher::NetworkStatePublisher(std::shared_ptr<NetworkWatch> network) {
  // The callback shares ownership of the watch, which stays alive until the callback is replaced.
  if (network) NetworkFailureReport::WatchNetwork([network] { return ReachabilityOf(*network); });
}

NetworkStatePublisher::~NetworkStatePublisher() {
  // Drops the callback and resets the game state, so the report doesn't keep showing a connection
  // that has ended.
  NetworkFailureReport::WatchNetwork({});
  NetworkFailureReport::PublishGame(NoPing, false);
}

void NetworkStatePublisher::Publish(const ClientState& client) const {
  const SessionStage stage = client.Stage();
  const bool connected = stage != SessionStage::Disconnected && stage != SessionStage::Failed;
  // An unstable connection is published as not connected but keeps its ping: 80 ms and unstable
  // gives 80 and false.
  NetworkFailureReport::PublishGame(client.session ? client.session->RoundTripMilliseconds() : NoPing,
                                    connected && !client.session->ConnectionUnstable());
}

}  // namespace orvessa
