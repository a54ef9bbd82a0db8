/*
 * Builds the views for content that is missing, still downloading or failed to start. The download
 * and bootstrap views fill themselves once while being built and then refresh on a timer. The
 * failure panel also embeds the catalog recovery buttons and the network card. The buttons hand
 * the work to the host, to the callbacks stored in recovery or to disconnect.
 */
#include "client/entry/content_screens.h"

#include <utility>

#include "client/entry/loading_box.h"
#include "client/entry/loading_progress.h"
#include "client/entry/network_card.h"
#include "host/content_host.h"
#include "host/delivery/size_text.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr double BootstrapTick = 0.1, DownloadTick = 0.25;

// Falls back to the state text while the total is unknown. The percentage is truncated, not
// rounded: a fill of 0.375 reads 37%, and 100% appears only once the fill reaches 1.
std::string AmountText(const WorldPackProgress& download, float fill) {
  if (download.totalBytes < 1) return download.state;
  return Concat(SizeText(download.readyBytes), " / ", SizeText(download.totalBytes), " · ", TruncateTo<int>(fill * 100),
                '%');
}

}  // namespace

void ContentScreens::BuildWorldLoadFailure(const Ref<Element>& parent) {
  const Ref<Element> panel = ToolkitUI::Box(parent, "world-load-failure");
  ToolkitUI::Text(panel, L::T("Не удалось загрузить локацию"), "section");
  ToolkitUI::Text(panel, client.worldLoadError, "auth-status");

  const Ref<Element> actions = ToolkitUI::Box(panel, "row auth-actions");
  if (recovery.retryWorldRegion) {
    toolkit.Request(actions, L::T("Повторить"), recovery.retryWorldRegion,
                    {.name = "world-load-retry", .kind = ButtonKind::Primary, .enabled = !client.busy});
  }
  // The message is cleared after the disconnect, so that a text set during that call goes too.
  const auto leave = [this] {
    disconnect({});
    client.message.clear();
  };
  toolkit.Button(actions, L::T("Выход"), leave, {.name = "world-load-leave", .kind = ButtonKind::Weighty});
  BuildWorldCatalogRecovery(panel, !client.busy);
  BuildNetworkCard(panel, client.worldLoadError);  // last, because the card is as high as a phone's screen
}

void ContentScreens::BuildWorldPackDownload(const Ref<Element>& parent) {
  const LoadingBox box(parent, L::T("Загрузка карт мира"));
  const Ref<Label> amount = box.AddLine("");
  box.AddLine(L::T("Можно свернуть игру — загрузка продолжится"));
  const auto refresh = [this, bar = box.fill, amount] {
    const std::optional<WorldPackProgress>& download = world.Activity().worldPackDownload;
    // Once the download is gone, the bar and the text keep their last values until the view is
    // replaced.
    if (!download) return;
    const float fill = LoadingProgress::DownloadFraction(download->readyBytes, download->totalBytes, 0, 0);
    bar->Set(style::Width, Percent(fill * 100));
    amount->SetText(AmountText(*download, fill));
  };
  // Fills the view at once; otherwise the amount would stay blank until the first tick.
  refresh();
  box.frame->Every(DownloadTick, refresh, DownloadTick);
}

void ContentScreens::BuildGameContentBootstrap(const Ref<Element>& parent) {
  const Ref<Element> group = ToolkitUI::Box(parent, "auth-bootstrap");
  group->SetName("auth-bootstrap");
  const Ref<ui::Button> retry = toolkit.Request(ToolkitUI::Box(group, "row auth-actions"), L::T("Повторить"),
                                                [this] { return host.RetryGameContentStartup(); },
                                                {.name = "auth-bootstrap-retry", .classes = "auth-cancel"});
  auto refresh = [this, parent, group, retry, previousReady = host.GameContentReady()]() mutable {
    const bool ready = host.GameContentReady();
    // The exchange stores the new value and yields the old one, so the interface is invalidated
    // once per change in either direction, not on every tick.
    if (std::exchange(previousReady, ready) != ready) toolkit.invalidate();
    const bool canRetry = !ready && host.GameContentCanRetry();
    group->Show(canRetry);
    parent->ToggleClass("auth-retrying", canRetry);
    // While the client is busy the button stays visible but cannot be pressed.
    retry->SetEnabled(canRetry && !client.busy);
  };
  refresh();
  group->Every(BootstrapTick, refresh, BootstrapTick);
}

void ContentScreens::BuildWorldCatalogRecovery(const Ref<Element>& parent, bool ready) {
  // The callback is tested here because the buttons below call it unchecked, and calling an empty
  // std::function throws.
  if (!recovery.UnavailableWorldRegion() || !world.UsesGameDelivery() || !recovery.refreshMissingWorldRegion) return;
  const Ref<Element> actions = ToolkitUI::Box(parent, "row auth-actions catalog-recovery");
  const auto offer = [&](const std::string& text, bool exitWorld, ButtonOptions options) {
    // Captures exitWorld by value, because the button runs this after the surrounding function has
    // returned.
    const auto refresh = [this, exitWorld] { return recovery.refreshMissingWorldRegion(exitWorld); };
    options.enabled = ready && !host.GameContentBusy();
    toolkit.Request(actions, text, refresh, options);
  };
  offer(L::T("Проверить карты и повторить"), false, {.name = "catalog-refresh", .kind = ButtonKind::Primary});
  if (client.Stage() == SessionStage::InWorld && world.Activity().newerReleaseWaits)
    offer(L::T("Выйти и обновить карты"), true, {.name = "catalog-leave-and-refresh", .kind = ButtonKind::Weighty});
}

}  // namespace orvessa
