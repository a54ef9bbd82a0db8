/*
 * Runs the engine against a private X server and compares the pixels that server shows with those
 * the engine says it drew. Variable points SDL at the server through the environment, which has to
 * happen before the Engine is made, and puts the old value back afterwards. Locals are destroyed
 * in reverse order, so the engine is gone before its server is stopped.
 */
#include <SDL2/SDL.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>

#include "engine/device/device.h"
#include "runtime/clock.h"
#include "support/engine/drawing_fixture.h"
#include "support/temp_folder.h"

namespace engine {
namespace {

constexpr int Width = 320, Height = 180;

// An X server without a monitor, exactly as large as the window. It keeps what it shows in a file.
class XServer {
 public:
  XServer() {
    int ends[2];
    if (pipe(ends) != 0) throw IoError("No pipe");
    const std::string answerTo = std::to_string(ends[1]),
                      size = std::to_string(Width) + "x" + std::to_string(Height) + "x24";
    process = fork();
    if (process == 0) {
      // The server ends with the test process, even if that crashes and no destructor runs.
      prctl(PR_SET_PDEATHSIG, SIGTERM);
      execlp("Xvfb", "Xvfb", "-displayfd", answerTo.c_str(), "-screen", "0", size.c_str(), "-fbdir",
             folder.Path().c_str(), "-nocursor", "-noreset", "-nolisten", "tcp", nullptr);
      // Reached only if the program could not be started; _exit skips the exit handlers copied
      // from the parent.
      _exit(1);
    }
    // With this end still open here, the loop below would wait forever for a server that failed to
    // start.
    close(ends[1]);
    for (char digit; read(ends[0], &digit, 1) == 1 && digit != '\n';) number += digit;
    close(ends[0]);
  }
  ~XServer() {
    // A failed fork leaves -1, and kill with -1 would signal every process it may reach.
    if (process <= 0) return;
    kill(process, SIGTERM);
    waitpid(process, nullptr, 0);
  }

  // The file ends with the pixels: blue, green, red and a spare byte, top row first.
  Bitmap Shown() const {
    const std::string file = folder.ReadText("Xvfb_screen0");
    Bitmap shown{Width, Height};
    // Other data comes before the pixels, so count back from the end: 320 * 180 * 4 = 230400
    // bytes.
    for (std::size_t at = file.size() - Width * Height * 4; at < file.size(); at += 4)
      shown.pixels.insert(shown.pixels.end(), {Byte(file[at + 2]), Byte(file[at + 1]), Byte(file[at]), 255});
    shown.FlipRows();
    return shown;
  }

  std::string number;  // of the display; empty: the server did not start

 private:
  support::TempFolder folder;
  pid_t process;
};

class Variable {
 public:
  Variable(const char* name, const std::string& value) : name(name) {
    // Copied, as setenv may overwrite what getenv returned. It stays empty if the variable did not
    // exist, so that the destructor removes the variable again.
    if (const char* old = std::getenv(name)) before = old;
    setenv(name, value.c_str(), 1);
  }
  ~Variable() { before ? setenv(name, before->c_str(), 1) : unsetenv(name); }

 private:
  const char* name;
  std::optional<std::string> before;
};

class SkyAndBall {
 public:
  explicit SkyAndBall(Graphics graphics) : engine({graphics, Width, Height}) {
    SceneObject::Create("camera").Add<Camera>();
    engine.drawing.surroundings.sky = sky;
    auto& renderer = SceneObject::Create("ball").Add<MeshRenderer>();
    renderer.Owner().SetPosition({1, 0.5f, 3});
    renderer.mesh = ball;
    renderer.materials = {paint};
    engine.Step(0.02);
  }

  void Hear(SDL_WindowEventID what) {
    SDL_Event event{.window = {.type = SDL_WINDOWEVENT, .event = Uint8(what)}};
    SDL_PushEvent(&event);
    engine.Step(0.02);
  }

  // Declared before the mesh and the materials, because it must exist when they are created and
  // outlive them.
  Engine engine;

 private:
  Owned<Mesh> ball = Mesh::Create(MeshData::Sphere(), false);
  Owned<Material> paint = Material::Create(*engine.resources.ShaderAt("Engine/Lit"), "paint");
  Owned<Material> sky = Material::Create(*engine.resources.ShaderAt("Engine/GradientSky"), "sky");
};

TEST(DisplayTest, AWindowShowsWhatIsDrawnOffscreenUnlessItIsMinimised) {
  const Bitmap offscreen = SkyAndBall(Graphics::Offscreen).engine.display.ReadScreen();
  const Variable driver("SDL_VIDEODRIVER", "x11"), software("LIBGL_ALWAYS_SOFTWARE", "1");
  const XServer server;
  ASSERT_NE(server.number, "") << "Xvfb did not start";
  const Variable display("DISPLAY", ":" + server.number);
  SkyAndBall window(Graphics::Window);
  ASSERT_EQ(window.engine.display.Kind(), Graphics::Window);
  const Bitmap drawn = ScreenBitmap();
  EXPECT_LT(CountDifferences(drawn, offscreen, 3), 100);  // on a desktop the offscreen one may come from a real GPU
  // The server may show a frame some time after it was drawn, so keep stepping for up to a minute.
  const double limit = Clock::System().Now() + 60;
  while (CountDifferences(server.Shown(), drawn) > 0 && Clock::System().Now() < limit) window.engine.Step(0.02);
  EXPECT_EQ(CountDifferences(KeepPicture("window-with-sky-and-ball", server.Shown()), drawn), 0);

  window.engine.drawing.surroundings.sky = nullptr;
  // If frames were still drawn now, the missing sky would change the picture.
  window.Hear(SDL_WINDOWEVENT_MINIMIZED);
  EXPECT_EQ(CountDifferences(ScreenBitmap(), drawn), 0);
  window.Hear(SDL_WINDOWEVENT_RESTORED);
  EXPECT_GT(CountDifferences(ScreenBitmap(), drawn), 1000);

  // This monitor does not tell its size.
  DeviceFacts& facts = window.engine.device.facts;
  // Plants a wrong value, to prove that the event makes the engine determine it again.
  EXPECT_EQ(std::exchange(facts.dpi, 200), 96);
  window.Hear(SDL_WINDOWEVENT_DISPLAY_CHANGED);
  EXPECT_EQ(facts.dpi, 96);
}

TEST(DisplayTest, AWindowTakesMostOfItsMonitor) {
  const XServer server;
  const Variable driver("SDL_VIDEODRIVER", "x11"), display("DISPLAY", ":" + server.number);
  const Engine engine({.width = 0, .height = 0, .soundOutput = false});
  // Nine tenths of the server's 320 by 180.
  EXPECT_EQ(std::pair(engine.display.Width(), engine.display.Height()), std::pair(288, 162));
}

TEST(DisplayTest, NothingIsDrawnUnseenUnlessThatIsAskedFor) {
  const Variable display("DISPLAY", ""), wayland("WAYLAND_DISPLAY", "");
  for (const char* driver : {"x11", ""}) {
    const Variable chosen("SDL_VIDEODRIVER", driver);
    EXPECT_THROW(Engine({.soundOutput = false}), NotSupportedError) << driver;
  }
  // Asked for by name, the offscreen driver is accepted. The loop's own Variable has already put
  // back the old value.
  const Variable chosen("SDL_VIDEODRIVER", "offscreen");
  EXPECT_EQ(Engine({.soundOutput = false}).display.Kind(), Graphics::Offscreen);
}

}  // namespace
}  // namespace engine
