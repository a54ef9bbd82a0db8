/*
 * Runs the application as a user starts it, from command-line words and a script, and judges it by
 * its result, its log, the files it leaves and its last picture. Play puts the common options
 * behind those of the test and then sets the graphics directly. The data folder is a temporary one
 * for each test.
 */
#include <gmock/gmock.h>

#include "app/application.h"
#include "content/delivery/content_delivery_session.h"
#include "engine/bitmap.h"
#include "support/await.h"
#include "support/engine/pictures.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

AppOptions Parse(std::vector<std::string> words) {
  return AppOptions::Parse(std::vector<std::string_view>(words.begin(), words.end()));
}

class Visit : public testing::Test {
 protected:
  bool Play(const FilePath& script, Graphics graphics, std::vector<std::string> more = {}) {
    more.insert(more.end(), {"--size", "800x360", "--data", folder / "data", "--script", script});
    AppOptions options = Parse(more);
    options.engine.graphics = graphics;
    return Application(options).Run();
  }

  support::TempFolder folder;
  support::LogLines log;
};

TEST_F(Visit, FromAWrongPasswordToTheExit) {
  // Found from the running executable through Linux's /proc, so the working directory doesn't
  // matter.
  const FilePath script = RealPath("/proc/self/exe").parent_path() / "../scripts/visit.script";
  ASSERT_TRUE(Play(script, Graphics::Offscreen, {"--sandbox", "--screenshot", folder / "last.png"}));

  EXPECT_GT(log.Count("LoginRejectedError"), 0);
  EXPECT_THAT(log.All(LogLevel::Error), testing::IsEmpty());
  EXPECT_EQ(log.Count("guess"), 0);
  EXPECT_NE(ContentDeliverySession::TileDescriptorBudget(), 48 << 20);  // the default for a device of unknown memory
  // The word must not reach the disk either, so each file below the data folder is searched,
  // whatever its type.
  for (const FileInfo& file : ListFolder(folder / "data", true)) {
    if (!file.folder) EXPECT_THAT(AsText(ReadFile(file.path, 1 << 26)), Not(testing::HasSubstr("guess"))) << file.path;
  }

  const Bitmap last = KeepPicture("the-end-of-a-visit", DecodePng(ReadFile(folder / "last.png", 1 << 24)));
  EXPECT_EQ(std::tie(last.width, last.height), std::tuple(800, 360));
  EXPECT_THAT(PixelAt(last, 400, 10), Not(IsAbout({0, 0, 0}, 10)));
}

TEST_F(Visit, AScriptThatIsNotPlayedToItsEndIsAFailure) {
  EXPECT_FALSE(Play(folder.Write("unknown", "frames 2\ndance"), Graphics::None));
  // The application closes at the second line, so the third is not reached, and that counts as a
  // failure like the unknown command above.
  EXPECT_FALSE(Play(folder.Write("early", "key Escape\ntap #close-game-confirm\nsee #auth-login"), Graphics::None));
  EXPECT_EQ(log.Count("[Script] "), 2);
}

TEST_F(Visit, OnlyARunThatEndsByItselfDoesWithoutADisplay) {
  // Changes the environment of the whole process, so tests that run later in it find no display
  // either.
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(name);
  EXPECT_TRUE(Play(folder.Write("short", "frames 1"), Graphics::Window));
  EXPECT_THROW(Application(Parse({"--data", folder / "data"})), StartError);
}

TEST_F(Visit, DoesNotBeginWithoutADataFolder) {
  // The parent of the data folder is a regular file, so the folder can't be created.
  EXPECT_THROW(Application({.engine = {.graphics = Graphics::None}, .dataFolder = folder.Write("file", "") / "data"}),
               StartError);
}

TEST(AppOptions, RefusesWhatItCannotUse) {
  const std::vector<std::string> table[] = {
      {"--size", "1280"}, {"--size", "0x5"}, {"--frames"}, {"--frames", "-1"}, {"sandbox"}};
  for (const auto& words : table) EXPECT_THROW(Parse(words), ArgumentError) << words[0];
  EXPECT_EQ(Parse({"--frames", "30"}).frames, 30);
}

}  // namespace
}  // namespace orvessa
