/*
 * Runs the resource viewer on a real ContentHost over packages written to a temporary folder. The
 * fixture writes and configures the packages, starts the host, waits for its startup and then adds
 * a component that draws the viewer's menu. Tests either call the ContentViewer directly and await
 * its tasks, or press menu controls by their text and step until loading ends. What happened is
 * read from the host's status and selected model, from the camera's target and from the GUI.
 */
#include "diagnostics/viewer/resource_viewer.h"

#include <gmock/gmock.h>

#include "content/trust/sha256_digest.h"
#include "engine/animation/clip_player.h"
#include "engine/device/device.h"
#include "engine/gui/gui.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "host/content_host.h"
#include "host/host_world.h"
#include "runtime/json.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/scripted_services.h"
#include "support/log_lines.h"
#include "support/models/captured_npc_package.h"
#include "support/models/clip_files.h"
#include "support/models/old_npc_package.h"
#include "ui/shell/ui_pointer_gate.h"
#include "ui/ui_state.h"
#include "world/camera/game_camera.h"
#include "world/camera/world_view.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Packaged content: two models with the clips "wave" and "turn", one without a file, one whose clips lie apart, ten
// captured ones, an old one; and a region of one part.
class ViewerTest : public EngineFixture {
 protected:
  // The menu is drawn only from OnGui, so without this component PlaceOf would find none of its
  // controls.
  struct Menu final : Component {
    explicit Menu(ResourceViewer& resources) : resources(resources) {}
    void OnGui() override { resources.Draw(); }
    ResourceViewer& resources;
  };

  ViewerTest() {
    const SharedBytes flag = gltf::GlbFile::Flag().Pack();
    const Output model = File("flag.glb", AsText(*flag)), chunk = File("land/c0.glb", AsText(*flag)),
                 index =
                     File("land/region.json", R"({"schema_version":1,"terrain_bounds":{"min":[10,0,20],"max":[30,4,60]},
                                                      "chunks":[{"id":"c0","file":"c0.glb","origin":[-20,0,40]}]})");
    // The order of the packages gives the model indices used below: 0 and 1 are the two flags, 2
    // has no GLB, 3 comes from the animation bank, 4 to 13 are captured and 14 is the old one.
    folder.Write("SampleContent/manifest.json",
                 ToJson(Manifest{1,
                                 {{"first", Job::Models, Job::Converted, {model}},
                                  {"second", Job::Models, Job::Converted, {model}},
                                  {"empty", Job::Models, Job::Converted, {index}},
                                  {"land", Job::Maps, Job::Converted, {index, chunk}}}}));
    folder.Write("CollisionContent/manifest.json", ToJson(Manifest{1, {}}));
    ClipFiles::Write(folder, "AnimationBank");
    host.configuration.ConfigurePackagedRoot(folder.Path());
    // The bank is configured with the digest of its manifest, so its files must be written first.
    host.configuration.ConfigureAnimationBank(
        "AnimationBank", FastSha256::Hash(AsBytes(folder.ReadText("AnimationBank/animation-manifest.json"))).Hex());
    const OldNPCPackage old(folder, "LegacyNPC");
    host.configuration.ConfigureLegacyNPC(old.Write(old.Index()));
    host.configuration.ConfigureNativeNPC(CapturedNPCPackage{"NativeNPC", "", 10, 38}.Write(folder));
    host.Start();
    Await(host.StartupEnded());
    SceneObject::Create("menu").Add<Menu>(resources);
  }

  // Writes a file and describes it as the manifest needs it: path, digest and size all come from
  // the same content and so agree.
  Output File(const std::string& path, std::string_view content) {
    folder.Write("SampleContent/" + path, content);
    return {path, FastSha256::Hash(AsBytes(content)).Hex(), std::ssize(content)};
  }
  const std::string& Status() const { return host.State().status; }

  // Presses a control of the menu.
  void Press(std::string_view text) {
    // The menu must have been drawn before its controls have a place.
    Step(2);
    const std::optional<Vec2> place = engine.gui.PlaceOf(text);
    // A failed ASSERT leaves only Press, and the test itself goes on.
    ASSERT_TRUE(place) << text;
    for (const auto kind : {InputEvent::Kind::Press, InputEvent::Kind::Release}) {
      // Press and release go into separate steps, so that the menu sees the one before the other.
      engine.input.Inject({.kind = kind, .position = *place});
      Step();
    }
  }

  support::LogLines log;
  // The host takes its path from the folder, and the viewer refers to host, view and ui, so this
  // order of members must stay.
  support::TempFolder folder;
  ContentHost host{engine, folder.Path()};
  UiState ui;
  UiPointerGate gate;
  WorldView view{engine, ui, gate};
  ResourceViewer resources{engine, host, view, ui};
  ContentViewer& viewer = resources.viewer;
};

TEST_F(ViewerTest, ShowsOneModelWithItsClips) {
  resources.Open();
  StepUntil([&] { return viewer.HasModel(); });
  EXPECT_THAT(viewer.Clips(), ElementsAre("wave", "turn"));
  // The camera's target hangs below the shown model, so its parent is where the search for the
  // player starts.
  const ClipPlayer* player =
      engine.scene.mainCamera->Owner().Find<GameCamera>()->Target()->Parent()->FindBelow<ClipPlayer>(
          Include::ActiveOnly);
  ASSERT_TRUE(player);
  viewer.PlayClip(1);
  // There are only clips 0 and 1; a number past the end is ignored and "turn" plays on.
  viewer.PlayClip(2);
  EXPECT_TRUE(player->IsPlaying("turn") && viewer.SelectedClip() == 1);
  viewer.animationSearch = "AV";
  viewer.UpdateAnimationMatches();
  // The search ignores case, and the matches are indices into Clips(), not names.
  EXPECT_THAT(viewer.matchingClips, ElementsAre(0));

  // A model that cannot be shown does not replace the current one.
  Await(viewer.SelectModel(2));
  EXPECT_EQ(Status(), "Не удалось открыть ресурс: GLB модели отсутствует");
  Await(viewer.SelectModel(99));
  // An index past the list changes nothing either: model 0 stays shown and selected.
  EXPECT_TRUE(viewer.HasModel() && host.State().selectedModel == 0);
  Await(viewer.SelectModel(1));
  EXPECT_EQ(host.State().selectedModel, 1);
  EXPECT_TRUE(viewer.animationSearch.empty());
}

TEST_F(ViewerTest, OfTwoClipsThatAreLoadedTheLaterPlays) {
  Await(viewer.SelectModel(3));
  // The names are known as soon as the model is shown, but a clip is loaded only when it is
  // played.
  ASSERT_THAT(viewer.Clips(), ElementsAre("wave", "turn")) << Status();
  viewer.PlayClip(0);
  viewer.PlayClip(1);
  EXPECT_TRUE(viewer.ClipLoading());
  StepUntil([&] { return !viewer.ClipLoading(); });
  EXPECT_EQ(viewer.SelectedClip(), 1);
  viewer.PlayClip(0);
  viewer.UnloadModel();
  // These steps give the abandoned clip time to arrive; it must not bring anything back.
  Step(5);
  EXPECT_FALSE(viewer.HasModel() || viewer.ClipLoading());
}

TEST_F(ViewerTest, AnOldModelIsSeenInItsViews) {
  Await(viewer.SelectModel(14));
  EXPECT_EQ(Status(), "Старый NPC · проверочный вид материалов");
  ASSERT_TRUE(viewer.HasLegacyMaterials());
  for (int view = 1; view <= 5; ++view) {
    viewer.ShowNextLegacyView();
    // There are five views and the first is 0, so five calls give 1, 2, 3, 4 and 0 again.
    EXPECT_EQ(viewer.LegacyView(), view % 5);
  }
  Await(viewer.SelectModel(0));
  EXPECT_FALSE(viewer.HasLegacyMaterials());
}

// The first model has its clips in files of their own, the second in one file with its geometry.
TEST_F(ViewerTest, ACapturedModelIsChosenFromItsList) {
  resources.Open();
  StepUntil([&] { return viewer.HasModel(); });
  // The number in the caption is how many captured models there are. The list stays open after a
  // choice, so the second one is pressed without opening it again.
  Press("Восстановленные NPC · 10");
  for (const int npc : {0, 1}) {
    Press(Concat("Сторож · NPC ", 30000 + npc));
    StepUntil([&] { return !host.State().modelLoading; });
    EXPECT_EQ(Status(), "Восстановленный NPC · проверочный вид материалов");
    EXPECT_EQ(host.State().selectedModel, 4 + npc);
    EXPECT_EQ(viewer.Clips().size(), npc == 0 ? 2 : 0);
    const SceneObject& model = *view.Orbit().Target()->Parent();
    EXPECT_THAT(model.FindBelow<SkinnedRenderer>(Include::ActiveOnly)->materials[0]->name,
                HasSubstr("[explicit texture inspection]"));
  }
}

TEST_F(ViewerTest, ARegionTakesTheModelsPlaceAndBack) {
  resources.Open();
  StepUntil([&] { return viewer.HasModel(); });
  Await(viewer.ShowRegion(0));
  EXPECT_TRUE(viewer.ShowsRegion() && !viewer.HasModel()) << Status();
  // The middle of the terrain bounds is (20, 2, 40); the scene has X with the opposite sign, hence
  // -20.
  EXPECT_EQ(view.Orbit().Target()->Position(), Vec3(-20, 2, 40));
  Await(viewer.ShowModel());
  EXPECT_TRUE(viewer.HasModel() && !viewer.ShowsRegion() && !host.Streaming().stream.main);

  // The manifest still holds the digest and size of the old content, so this chunk no longer
  // matches it.
  folder.Write("SampleContent/land/c0.glb", "damaged");
  Await(viewer.ShowRegion(0));
  EXPECT_THAT(Status(), HasSubstr("Не удалось открыть регион: "));
  EXPECT_FALSE(host.Streaming().stream.main);

  // A model that is still being opened when the viewer closes is not shown later.
  const Task<> opening = viewer.SelectModel(0);
  resources.Close();
  // The task must still come to its end after Close, and clear the loading flag on its way.
  StepUntil([&] { return opening.IsCompleted(); });
  Step();
  EXPECT_TRUE(!viewer.HasModel() && !host.State().modelLoading);
}

TEST_F(ViewerTest, TheMenuStepsAroundAndLeavesTheRestOfTheScreenAlone) {
  Step();
  EXPECT_FALSE(engine.gui.PlaceOf("Вход на сервер"));
  resources.Open();
  StepUntil([&] { return viewer.HasModel(); });
  Press("<");
  StepUntil([&] { return !host.State().modelLoading; });
  // One step back from model 0 leads round to the last, 14.
  EXPECT_EQ(host.State().selectedModel, 14) << Status();
  Press("Скрыть меню");
  Step();
  EXPECT_FALSE(engine.gui.PlaceOf("Сбросить камеру"));
  const Rect covered = ui.interfaceAreas.all[InterfaceAreas::Main];
  // Hidden, the menu claims only a low strip narrower than the screen.
  EXPECT_TRUE(covered.height > 100 && covered.height < 300 && covered.width < float(engine.device.facts.width));
  bool left = false;
  resources.menu.openLogin = [&] { left = true; };
  // The way to the login stays within reach while the menu is hidden.
  Press("Вход на сервер");
  EXPECT_TRUE(left);
}

TEST_F(ViewerTest, RestsOnTheFirstClipThatWaits) {
  // Case does not matter and digits may follow. "wait" would do as well, but "Idle01" comes first.
  EXPECT_EQ(ContentViewer::RestingClip({"attack", "Idle01", "wait"}), 1);
  // A word that merely contains "wait" does not count. Without a match the result is 0, also for
  // an empty list, where 0 is no valid index.
  EXPECT_EQ(ContentViewer::RestingClip({"run", "await"}), 0);
  EXPECT_EQ(ContentViewer::RestingClip({}), 0);
}

TEST_F(ViewerTest, CopiesWhatATesterNeeds) {
  auto& screen = PutScripted<ScriptedScreen>(engine.device.screen);
  PreviewPerformance& performance = resources.performance;
  performance.SetSavingPower(true);
  performance.CopyDetails("flag", "wave", 1.5f, ETC2DeviceCheck::Proof{.status = "passed"});
  // Nothing has been measured before the first Update, and the copied text says so.
  EXPECT_THAT(screen.clipboard, HasSubstr("\"fps_sampled\": false"));
  EXPECT_THAT(screen.clipboard, HasSubstr("\"requested_fps\": 30"));
  EXPECT_THAT(screen.clipboard, HasSubstr("\"status\": \"passed\""));
  for (int i = 0; i < 50; ++i) {
    Step();
    performance.Update();
  }
  EXPECT_THAT(performance.Summary(), HasSubstr("50 FPS"));
  // Restart drops what was measured, so the summary has no number again.
  performance.Restart();
  EXPECT_EQ(performance.Summary(), "Измеряем частоту кадров…");
}

}  // namespace
}  // namespace orvessa
