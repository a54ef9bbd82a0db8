/*
 * Plays the script of each listed scene in the whole application, drawing offscreen against the
 * sandbox, and then reads the log for faults. A new scene needs its name in the included list and
 * a script of the same name.
 */
#include <gmock/gmock.h>

#include "app/application.h"
#include "runtime/resources.h"
#include "support/client/installed_game.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

constexpr std::string_view SceneNames[] = {
#include "scene_names.inc"
};

class Scenes : public testing::TestWithParam<std::string_view> {};
// GoogleTest allows only letters, digits and underscores in test names, so hyphens are replaced.
// The script is still found by the unchanged name.
INSTANTIATE_TEST_SUITE_P(, Scenes, testing::ValuesIn(SceneNames),
                         [](const auto& info) { return Replace(info.param, "-", "_"); });

TEST_P(Scenes, PlayToTheirEndWithoutAFault) {
  const support::TempFolder folder;
  // Created before the application and destroyed after it, so lines from its start and its
  // shutdown are caught as well.
  const support::LogLines log;
  Application application({.engine = {.graphics = Graphics::Offscreen},
                           .dataFolder = WithInstalledGame(folder / "data"),
                           .sandbox = true,
                           .picturesOnly = true,
                           .script = ResourceFolder().parent_path() / "scenes/scripts" / Concat(GetParam(), ".script"),
                           .pick = ResourceFolder() / "MobileInterface/MenuIcons/clan.png"});
  EXPECT_TRUE(application.Run());
  // The length of a frame depends on the machine: compiling shaders in software may wake the watchdog.
  EXPECT_THAT(log.All(LogLevel::Error), testing::Each(testing::StartsWith("OVWatchdog")));
  EXPECT_THAT(log.All(LogLevel::Exception), testing::IsEmpty());
  EXPECT_EQ(log.Count("[Problem] packet"), 0);
}

}  // namespace
}  // namespace orvessa
