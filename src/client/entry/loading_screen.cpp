/*
 * Builds the loading bar with its status lines and refreshes them on a timer. Each tick moves the
 * glide towards the client's load progress, then updates the fill, the dots and the host's
 * activity lines. The glide and the tips belong to the screen object rather than to the built
 * elements, so a rebuild continues from the same position.
 */
#include "client/entry/loading_screen.h"

#include <algorithm>
#include <utility>

#include "client/entry/loading_box.h"
#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr double GlideTick = 0.016, SecondsForDot = 0.45;
constexpr std::string_view Dots = "...";

std::string SweepText(const CacheSweepProgress& sweep) {
  if (sweep.planned < 1) return L::T("Очистка кэша после обновления (один раз)…");
  // Capped so that the percentage can't pass 100 if more was processed than planned. For example,
  // 50 of 200 gives 25%.
  const std::int64_t processed = std::min(sweep.processed, sweep.planned);
  return L::F("Очистка кэша после обновления (один раз): {0}% ({1} из {2})", processed * 100 / sweep.planned,
              Format(Culture::Current(), "{0:N0}", processed), Format(Culture::Current(), "{0:N0}", sweep.planned));
}

}  // namespace

struct LoadingScreen::View {
  Ref<Element> fill;
  Ref<Label> dots, sweep, maps;
  double lastTick = 0;
};

void LoadingScreen::BuildEnteringProgress(const Ref<Element>& parent, const Ref<Element>& screen) {
  const LoadingBox box(parent, L::T("Загрузка"));
  box.fill->SetName("world-load-fill");
  View view{.fill = box.fill,
            .dots = ToolkitUI::Ignored(ToolkitUI::Text(box.titleRow, "", "loading-title-dots")),
            .sweep = box.AddLine("", "auth-status loading-sweep"),
            .maps = box.AddLine("", "auth-status loading-sweep"),
            .lastTick = engine.frame.now};
  // Sets the width and the visibility of the lines at once; no time has passed since lastTick, so
  // the bar doesn't move.
  Advance(view);
  // The callback owns its copy of the view and is mutable, because lastTick must persist from one
  // tick to the next.
  box.frame->Every(GlideTick, [this, view]() mutable { Advance(view); });

  // A new load closes the card left from the previous one. This must come before Build, which
  // reopens a card that is still marked as open.
  if (std::exchange(tipsGeneration, load.Progress().Generation()) != load.Progress().Generation()) tips.CloseMore();
  tips.Build(screen);
}

void LoadingScreen::Advance(View& view) {
  const double now = engine.frame.now;
  const float shown = glide.Glide(load.Progress(), client.worldLoadProgress, now - std::exchange(view.lastTick, now));
  view.fill->Set(style::Width, Percent(shown * 100));
  // Cycles through zero to three dots: at 1.0 s, 1.0 / 0.45 truncates to 2, so two dots are shown.
  view.dots->SetText(Dots.substr(0, TruncateTo<std::int64_t>(now / SecondsForDot) % (Dots.size() + 1)));
  ShowActivity(view);
}

void LoadingScreen::ShowActivity(View& view) const {
  const HostActivity& activity = world.Activity();
  view.sweep->Show(activity.cacheSweep.has_value());
  if (activity.cacheSweep) view.sweep->SetText(SweepText(*activity.cacheSweep));
  view.maps->Show(activity.worldPackDownload.has_value());
  if (activity.worldPackDownload) view.maps->SetText(activity.worldPackDownload->status);
}

}  // namespace orvessa
