/*
 * Sends real key presses and clicks through an X server to a window of the engine, and checks what
 * two text fields make of them. The test runs in two processes: the outer one starts the same
 * program again on a virtual display, and the inner one opens the window and types. The exit code
 * of the inner one decides the outer test.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "engine/render/display.h"
#include "engine/ui/controls.h"
#include "support/engine/panel_tester.h"

namespace engine::ui {
namespace {

// Set only for the inner run; without it the program would go on starting itself.
constexpr const char* InsideMark = "ORVESSA_TEST_DISPLAY";

class RealPlayer {
 public:
  explicit RealPlayer(PanelTester& ui) : ui(ui) {}

  // Runs xdotool, and then frames until its keys have had their effect.
  testing::AssertionResult Do(const std::string& arguments, const std::function<bool()>& done) {
    // The locale lets xdotool read the Cyrillic arguments as UTF-8, and the timeout ends a search
    // for a window that never appears.
    if (std::system(("LC_ALL=C.UTF-8 timeout 60 xdotool " + arguments).c_str()) != 0)
      return testing::AssertionFailure() << "xdotool failed";
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    // The keys may arrive after xdotool has ended, so frames run until the effect shows.
    for (ui.Frame(); !done(); ui.Frame()) {
      if (std::chrono::steady_clock::now() > deadline) return testing::AssertionFailure() << "no effect: " << arguments;
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return testing::AssertionSuccess();
  }

 private:
  PanelTester& ui;
};

void TypeInAWindow() {
  ASSERT_EQ(std::system("setxkbmap ru"), 0);
  PanelTester ui({320, 200}, Graphics::Window);
  ASSERT_EQ(ui.GetEngine().display.Kind(), Graphics::Window);
  ui.GetEngine().display.SetTitle("Typing");
  // At this height the point 100, 50 lies in the first field.
  ui.AddSheet("text-field { height: 100px; }");
  const Ref<TextField> first = ui.Root()->Add<TextField>(), second = ui.Root()->Add<TextField>();
  Screen& screen = *ui.GetEngine().device.screen;
  ui.Frame();

  // Without a window manager, the window has to be given the focus.
  RealPlayer player(ui);
  ASSERT_TRUE(player.Do("search --sync --onlyvisible --name Typing windowfocus mousemove --window %1 100 50",
                        [&] { return ui.GetEngine().HasFocus() && ui.GetEngine().input.Pointer().x == 100; }));
  ASSERT_TRUE(player.Do("click 1", [&] { return first->HasFocus(); }));
  ASSERT_TRUE(player.Do("type 'Привет ёжик'", [&] { return first->Value() == "Привет ёжик"; })) << first->Value();
  // In the Russian layout the keys of C and V carry these letters.
  ASSERT_TRUE(player.Do("key ctrl+shift+Left ctrl+Cyrillic_es", [&] { return screen.Paste() == "ёжик"; }));
  // Pasting twice shows that the second paste goes in after the first.
  ASSERT_TRUE(player.Do("key Tab ctrl+Cyrillic_em ctrl+Cyrillic_em", [&] { return second->Value() == "ёжикёжик"; }))
      << second->Value();
  // The word is still selected when the focus returns, so the letter replaces it.
  ASSERT_TRUE(player.Do("key shift+Tab Cyrillic_ya", [&] { return first->Value() == "Привет я"; })) << first->Value();
}

// The test starts its own program once more, on a display of its own.
TEST(RealKeys, RussianIsTypedSelectedCopiedPastedAndTabbed) {
  if (std::getenv(InsideMark)) return TypeInAWindow();
  // GTEST_OUTPUT is dropped so that the inner run does not write over the outer one's report.
  const std::string command =
      Concat("env -u WAYLAND_DISPLAY -u GTEST_OUTPUT SDL_VIDEODRIVER=x11 XMODIFIERS=@im=none ", InsideMark,
             "=1 xvfb-run -a -s '-screen 0 640x480x24 -noreset' '",
             std::filesystem::read_symlink("/proc/self/exe").string(), "' --gtest_filter=RealKeys.*");
  EXPECT_EQ(std::system(command.c_str()), 0);
}

}  // namespace
}  // namespace engine::ui
