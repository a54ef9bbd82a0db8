/*
 * Walks the client through the screens on the way into the game and out of it, and checks that
 * their main parts fit on four display sizes, two in Russian and two in English. A test brings an
 * EntryRig to a state by holding, failing or changing something in it, then hands it to Look,
 * which lays that state out for the four sizes, measures the named elements and, if asked, saves
 * pictures. Look ends in Russian and at the 800 by 360 that Options begins with, so the steps
 * between two looks run on one known screen.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "content/transfer/network_failure_report.h"
#include "data/languages/localization_service.h"
#include "entry_rig.h"
#include "sandbox/packets/inventory_packets.h"

namespace orvessa {
namespace {

// Sizes are in pixels and scale is pixels per unit, so 2400 by 1080 at 3 is laid out as 800 by
// 360.
struct ScreenKind {
  int width, height;
  float scale;
  const char* language;
};
constexpr ScreenKind Screens[] = {
    {800, 360, 1, "ru"}, {1280, 720, 1, "ru"}, {2400, 1080, 3, "en"}, {1024, 768, 1, "en"}};

// Drawing is slow without a GPU, so pictures are made only when ORVESSA_PICTURES is set. The layout is always checked.
const bool Draws = std::getenv("ORVESSA_PICTURES") != nullptr;

void Look(ClientRig& rig, std::string_view name, std::initializer_list<const char*> mustFit) {
  for (const auto& [width, height, scale, language] : Screens) {
    LocalizationService::SetLanguage(language);
    rig.Resize(width, height, scale);
    for (int i = 0; i < 4; ++i) rig.player.Frame(0.1);
    for (const char* selector : mustFit) {
      // Compared in units, hence the division by scale. A collapsed element would lie within the
      // bounds too, so the height must be above zero.
      const Rect box = rig.player.Get(selector)->PanelRect();
      EXPECT_TRUE(box.x >= 0 && box.y >= 0 && box.x + box.width <= float(width) / scale &&
                  box.y + box.height <= float(height) / scale && box.height > 0)
          << name << ": " << selector << " at " << width << 'x' << height;
    }
    if (Draws) rig.Picture(Concat("entry-", name, '-', width));
  }
  LocalizationService::SetLanguage("ru");
  rig.Resize(800, 360, 1);
}

RigOptions Options() { return {.graphics = Draws ? Graphics::Offscreen : Graphics::None, .width = 800, .height = 360}; }

TEST(EntryScreens, FitEveryScreenOnTheWayIn) {
  EntryRig rig(Options());
  rig.HoldOnLoadingScreen();
  Look(rig, "loading", {".entering-progress", ".loading-tip"});
  rig.Until([&] {
    rig.player.Frame(3);
    return rig.Sees(".loading-tip--more");
  });
  rig.player.Tap(".loading-tip");
  Look(rig, "tip", {".loading-tip-more-card", ".loading-tip-more-text"});
  // The failure is set before the hold ends, so that the waiting load runs into it.
  rig.world.failure = std::make_exception_ptr(WorldRegionUnavailableError(22, 22, ""));
  rig.world.held = false;
  rig.AwaitSignInScreen();
  Look(rig, "no-region", {".toolkit-notice-card"});
  rig.Play("key Escape");
  Look(rig, "close", {"#close-game-confirmation", "#close-game-confirm"});
  rig.Play("key Escape");
  // 1300 << 20 is 1,363,148,800, which still fits an int; from 2048 on it would not.
  rig.world.activity.worldPackDownload = {.readyBytes = 412 << 20, .totalBytes = 1300 << 20};
  Look(rig, "maps", {".entering-progress"});
}

TEST(EntryScreens, FitEveryScreenOnTheWayOut) {
  EntryRig rig(Options());
  rig.Enter();
  // The packet carries the new total, so the gain is 1,284,300 whatever he had before.
  rig.servers.Send(packets::Currency(rig.client.stores.inventorySkills.Ostra() + 1'284'300, 1));
  rig.servers.Fail(SandboxStep::Return, SandboxFault::Refuse());
  rig.OpenExitWindow();
  rig.Play("tap #exit-quit\n see .exit-notice");
  Look(rig, "exit", {"#exit-game-window", "#exit-report-time", "#exit-quit"});

  rig.features.regionRecovery.retryWorldRegion = [] { return Task<>::Done(); };
  rig.client.worldLoadError = "Загрузка локации прервалась: нет места на диске";
  Look(rig, "failed", {".auth-window", "#world-load-retry", "#world-load-leave"});
  NetworkFailureReport::Record({*Uri::Parse("https://127.0.0.1:1/"), MakeHttpTransport({}), "blobs/3f/3fa9"},
                               IoError("Connection reset"));
  rig.client.worldLoadError = "Asset transfer failed";
  Look(rig, "network", {".auth-window", "#world-load-retry"});
}

}  // namespace
}  // namespace orvessa
