/*
 * Runs the client in inspection mode and works its menu by the captions a developer would press,
 * through scripts given to Play. Panels load in the background, so the tests wait for the
 * beginning of a status line before they go on or save pictures. Further tests check that the
 * hidden menu leaves camera and frame rate free, and that a client started without the mode has no
 * inspection at all.
 */
#include <gmock/gmock.h>

#include "client/client_features.h"
#include "diagnostics/inspection/inspection_panels.h"
#include "diagnostics/viewer/resource_viewer.h"
#include "engine/device/device.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/render/drawing.h"
#include "engine/scene/scene_object.h"
#include "host/host_world.h"
#include "runtime/action.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/client/client_rig.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

using testing::HasSubstr;

// The whole client as `--inspect` starts it.
class InspectionTest : public testing::Test, public ClientRig {
 protected:
  // Drawing to the screen stays off between pictures. Pictures turns it on for as long as it
  // needs.
  InspectionTest() : ClientRig({.graphics = Graphics::Offscreen, .inspect = true}) {
    engine.drawing.skipsScreen = true;
  }

  void WaitFor(const InspectionPanel& panel, std::string_view status) {
    Until([&] { return panel.Status().starts_with(status); });
  }
  // Saves pictures at phone and at desktop size.
  void Pictures(const std::string& name) {
    // Runs on every way out of the function, so drawing is switched off again even if saving a
    // picture throws.
    const AtExit restore([this] { engine.drawing.skipsScreen = true; });
    engine.drawing.skipsScreen = false;
    DeviceFacts& facts = engine.device.facts;
    // The phone picture needs a dense display. The device's own value is put back before the
    // desktop picture, which comes last and leaves the client at 1280 by 720.
    const float dpi = std::exchange(facts.dpi, 320);
    Resize(1600, 720, 2);
    Picture(name + "-phone");
    facts.dpi = dpi;
    Resize(1280, 720, 1);
    Picture(name);
  }

  InspectionPanels& panels = *features.inspection;
};

TEST_F(InspectionTest, TheHiddenInterfaceHoldsNeitherTheCameraNorTheFrameRate) {
  Play("model\n menu Скрыть меню");
  const GameCamera& camera = features.view.Orbit();
  const Vec3 before = camera.View().Owner().Forward();
  const auto inject = [&](InputEvent::Kind kind, Vec2 at) {
    engine.input.Inject({.kind = kind, .position = at});
    // A frame after each event lets the client see press, moves and release one by one, as a real
    // drag would arrive.
    player.Frame();
  };
  inject(InputEvent::Kind::Press, {600, 300});
  for (const float x : {650.f, 700.f}) inject(InputEvent::Kind::Move, {x, 300});
  inject(InputEvent::Kind::Release, {700, 300});
  Until([&] { return glm::distance(camera.View().Owner().Forward(), before) > 0.1f; });

  // The player's own limit of 30 applies only while power saving is on. With saving off the viewer
  // goes back to 60 although the setting stays.
  GameGraphicsSettings::SetFrameRate(30);
  for (const bool saving : {true, false}) {
    features.viewer->performance.SetSavingPower(saving);
    player.Frame();
    EXPECT_EQ(engine.targetFrameRate, saving ? 30 : 60);
  }
}

TEST_F(InspectionTest, ADeveloperGoesThroughAllPanels) {
  Play("model\n menu Проверить атласы интерфейса");
  WaitFor(panels.ui, "Не удалось открыть UI: ");  // nothing was prepared on this device
  Play("menu Обновить интерфейс");
  WaitFor(panels.ui, "Страница 0 · ");
  Pictures("inspection-atlas");
  Play("menu Страница >");
  WaitFor(panels.ui, "Страница 1 · ");
  Play("menu Вернуться к 3D-ресурсам\n menu Проверить данные предметов, NPC и скиллов\n menu Обновить каталог");
  WaitFor(panels.catalog, "Найдено записей: 1 · ");
  Pictures("inspection-catalog");
  // Repeats the search among NPCs, where the same query finds nothing.
  Play("menu NPC\n menu Найти");
  WaitFor(panels.catalog, "В клиентских данных нет записи");
  Play("menu Вернуться к 3D-ресурсам\n menu Проверить текстуры материалов\n menu Обновить материалы");
  // A full chain halves the side down to 1: 64, 32, 16, 8, 4, 2, 1 are 7 levels. 768 goes on
  // through 3 to 1, which makes 10.
  WaitFor(panels.material, "64×64 · 7 mip-уровней");
  Pictures("inspection-material");
  Play("menu Текстура >");
  WaitFor(panels.material, "768×768 · 10 mip-уровней");
  Play("menu Вернуться к 3D-ресурсам");
  EXPECT_FALSE(panels.IsOpen());

  const CollisionInspection& collision = panels.collision;
  const int town = features.host.State().content.regions.jobs.IndexOf("world-22-22").value();
  // Detach does not wait for the region, so the test has to wait below until the collision panel
  // is idle and shows something.
  features.viewer->viewer.ShowRegion(town).Detach();
  Play("region\n menu Проверить части геометрии столкновений");
  Until([&] { return !collision.IsBusy() && collision.Shown(); });
  EXPECT_THAT(collision.Status(), HasSubstr(" частей окружения · физика не включена"));
  Play("menu Оболочки столкновений");
  Until([&] { return !collision.IsBusy(); });
  Play("menu Скрыть меню");
  Pictures("inspection-collisions");
  // Unloading the region must take the collision geometry on display with it.
  features.host.Streaming().network.UnloadRegion();
  EXPECT_FALSE(collision.Shown());
  // The exact number also rules out any other exception during the whole tour.
  EXPECT_THAT(log.All(LogLevel::Exception), testing::SizeIs(3));  // one of each panel before its first download
}

TEST(Inspection, IsNotThereForPlayers) {
  ClientRig rig({.sampleGame = true});
  // Waits until the game content is ready, so that the missing panels are not just panels that
  // have yet to be made.
  rig.Until([&] { return rig.features.host.GameContentReady(); });
  EXPECT_FALSE(rig.features.inspection);
}

}  // namespace
}  // namespace orvessa
