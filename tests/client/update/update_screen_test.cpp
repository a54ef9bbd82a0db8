/*
 * Walks the update window through its stages on several displays, in Russian and English, and
 * checks at each stage that the action buttons can be reached without scrolling. The test plays
 * the updater by setting its fields, and Look then runs a pass, probes the buttons and, if asked,
 * saves a picture. A stage changes just some of the fields and inherits the rest from the stages
 * before it, so their order matters.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "update_rig.h"

namespace orvessa {
namespace {

struct Display {
  int width, height;
  float scale;
  const char* language;
};

// GoogleTest finds this by argument-dependent lookup, so it must stay in the namespace of Display.
// It names a failing parameter, as in 2400-ru.
void PrintTo(const Display& display, std::ostream* out) { *out << display.width << '-' << display.language; }

// With ORVESSA_PICTURES set, a picture of each stage is saved.
class UpdateScreenTest : public testing::TestWithParam<Display>, public UpdateRig {
 protected:
  // Checks that the player need not scroll to find a button.
  void Look(std::string_view state) {
    Pass();
    const Ref<Panel> panel = rig->player.GetPanel();
    const Ref<Element> box = FindOnScreen(panel, "#apk-update");
    // A failed assertion leaves Look alone, so the test still goes on to its next stage.
    ASSERT_TRUE(box) << state;
    for (const Ref<Element>& button : box->FindAll(".dialog-action")) {
      const Rect place = button->PanelRect();
      // A point two units inside the far corner: a button at x 100 with width 50 is probed at x
      // 148. If its right or lower edge is cut off or covered, the pick finds something else.
      const Vec2 corner(place.x + place.width - 2, place.y + place.height - 2);
      EXPECT_TRUE(button->Contains(panel->Pick(corner))) << state << ": " << button->Name();
    }
    // Width and language alone tell the displays apart here, so a new display that shares both
    // would get the same picture names.
    if (draws) rig->Picture(Concat("update-", GetParam().width, '-', GetParam().language, '-', state));
  }

  // The pointer becomes a bool, so the variable counts as set even with an empty value.
  const bool draws = std::getenv("ORVESSA_PICTURES");
};

TEST_P(UpdateScreenTest, EveryStageKeepsItsButtonsInReach) {
  const Display& display = GetParam();
  Start({.graphics = draws ? Graphics::Offscreen : Graphics::None,
         .width = display.width,
         .height = display.height,
         .scale = display.scale,
         .deviceLanguage = display.language});
  rig->features.document.root->Find("#auth-notice")->Set(style::Opacity, 0);  // about the missing content
  Look("1-available");
  rig->Play("tap #apk-start");
  updater->received = 120 << 20;
  Pass(100);
  Look("2-downloading");
  updater->canInstall = false;
  Look("3-downloading-unpermitted");
  updater->download = Updater::DownloadPhase::Done;
  Look("4-permission");
  updater->canInstall = true;
  Look("5-installing");
  updater->install = Updater::InstallPhase::Confirm;
  Look("6-confirming");
  updater->install = Updater::InstallPhase::Failed;
  updater->installError = "status:5:INSTALL_FAILED_UPDATE_INCOMPATIBLE";
  Look("7-failed");
  Download();
  updater->install = Updater::InstallPhase::Success;
  Look("8-installed");
}

INSTANTIATE_TEST_SUITE_P(Displays, UpdateScreenTest,
                         testing::Values(Display{800, 360, 1, "ru"}, Display{800, 360, 1, "en"},
                                         Display{1280, 720, 1, "ru"}, Display{2400, 1080, 2.75f, "ru"},
                                         Display{1024, 768, 1, "en"}, Display{720, 1280, 2, "ru"}));

}  // namespace
}  // namespace orvessa
