/*
 * Drives the collision panel from start to end: the fixture writes a small region with real and
 * broken models, the tests open it from a folder or through a delivery session, and then compare
 * the status line, the selected cell and the scene objects under the shown root. Files can be
 * rewritten between two openings, and the next opening has to notice. Two rules run through the
 * tests: a cell that fails to load leaves the previous one on show, and a region that is reset
 * leaves nothing.
 */
#include "diagnostics/inspection/collision_inspection.h"

#include <gmock/gmock.h>

#include "content/delivery/content_delivery_session.h"
#include "engine/scene/scene_object.h"
#include "runtime/json.h"
#include "support/content/content_site.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/glb_file.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

constexpr const char *Folder = "collision/collisions/town/land/", *Index = "town/land/collision-streaming.json";

std::string Cell(std::string_view id, std::string_view fragments, std::string_view actors, int x) {
  return Concat(R"({"id":")", id, R"(","environment_fragments":[)", fragments, R"(],"source_actors":[)", actors,
                R"(],"origin_gltf_metres_y_up":[)", x, ",0,0]}");
}
// The actor's number is also its x in the file, so the position of a shown piece tells which actor
// it came from.
std::string Actor(int number, int mesh, int hull) {
  return Concat(R"({"source_actor":)", number, R"(,"mesh":)", mesh, R"(,"collision_model":)", hull, R"(,"name":"Hut )",
                number, R"(","class":"Thing","matrix_gltf_metres_y_up":[1,0,0,0,0,1,0,0,0,0,1,0,)", number, ",0,0,1]}");
}

// A panel for three cells of 10 m, of which the first in the list is empty.
class CollisionPanel : public EngineFixture {
 protected:
  CollisionPanel() {
    Save(
        "collision-streaming.json",
        Concat(
            R"({"schema_version":1,"cell_size_metres":10,"cells":[)", Cell("empty", "", "", 90), ',',
            Cell("west", "0", "1,2", 0), ',', Cell("east", "1", "3", 10), R"(],"environment_fragments":[)",
            R"({"cell":"west","file":"ground.glb","source_triangle_mapping":"a.json","origin_gltf_metres_y_up":[0,0,0]},)",
            R"({"cell":"east","file":"broken.glb","source_triangle_mapping":"b.json","origin_gltf_metres_y_up":[10,0,0]}]})"));
    Save("actors.json", Concat('[', Actor(1, 0, 1), ',', Actor(2, 0, 1), ',', Actor(3, 0, 1), ']'));
    Save("collision-region.json", R"({"schema_version":1,"region":"town","geometry":[
         {"source":"a","kind":"mesh","file":"hut.glb"},{"source":"a","kind":"hull","file":"hull.glb"}]})");
    // These three get a real model. The next file is plain text under a .glb name, so the east
    // cell cannot load until a test replaces it.
    for (const char* name : {"ground.glb", "hut.glb", "hull.glb"})
      site.WriteSource(Concat(Folder, name), *gltf::GlbFile::Flag().Pack());
    Save("broken.glb", "no geometry");
  }

  void Save(std::string_view name, std::string_view text) { site.WriteSource(Concat(Folder, name), AsBytes(text)); }
  void OpenFolder(std::optional<Vec3> focus = {}) {
    Await(panel.Open((site.source / Folder / "collision-streaming.json").string(), focus, nullptr, "", ""));
  }
  // Gives an empty list both for no root and for a root without children; tests that care about
  // the difference ask Shown() as well.
  std::vector<std::string> Pieces() {
    std::vector<std::string> names;
    if (const Ref<SceneObject> root = panel.Shown())
      for (const SceneObject* piece : root->Children()) names.push_back(piece->name);
    return names;
  }

  support::LogLines log;
  support::ContentSite site;
  // Declared after the site, so the panel is destroyed while the site still exists.
  Owned<SceneObject> owner{SceneObject::Create("panels")};
  CollisionInspection& panel = owner->Add<CollisionInspection>();
};

TEST_F(CollisionPanel, ShowsOneCellAndKeepsItWhenAnotherIsBroken) {
  EXPECT_EQ(panel.Status(), "Геометрия столкновений не загружена");
  OpenFolder();
  // Without a focus, the empty cell at position 0 is passed over and position 1 opens. Two actors,
  // each with mesh and collision model, make 4 models, next to one piece of environment.
  EXPECT_EQ(panel.Status(), "Ячейка west: 4 моделей, 1 частей окружения · физика не включена");
  EXPECT_EQ(panel.SelectedCell(), 1);
  const auto whole = ElementsAre("CollisionFragment", "Hut 1 · mesh sections", "Hut 1 · collision model",
                                 "Hut 2 · mesh sections", "Hut 2 · collision model");
  EXPECT_THAT(Pieces(), whole);
  // Child 3 is the mesh of hut 2, which stands at x = 2 in the file and at -2 in the engine.
  EXPECT_EQ(panel.Shown()->Child(3).LocalPosition(), Vec3(-2, 0, 0));
  EXPECT_EQ(panel.Shown()->Child(3).ChildCount(), 1);

  // The east cell refers to the broken file. Pieces and selection must both stay with the west
  // cell, so that what is selected is also what is seen.
  Await(panel.ShowCell(2));
  EXPECT_EQ(panel.Status(), "Ошибка геометрии: Не удалось загрузить GLB геометрии");
  EXPECT_THAT(Pieces(), whole);
  EXPECT_EQ(panel.SelectedCell(), 1);

  Await(panel.SetRepresentation(CollisionActorRepresentation::MeshSections));
  EXPECT_THAT(Pieces(), ElementsAre("CollisionFragment", "Hut 1 · mesh sections", "Hut 2 · mesh sections"));
  // An empty cell can be chosen by hand, even though opening a region avoids it.
  Await(panel.ShowCell(0));
  EXPECT_THAT(Pieces(), ElementsAre());
  panel.ResetRegion();
  EXPECT_EQ(panel.CellCount(), 0);
  EXPECT_FALSE(panel.Shown());
}

TEST_F(CollisionPanel, BeginsWithTheCellAtTheFocusAndTellsWhatIsWrong) {
  // With a real model here, the east cell can load, and the loop below tests only the choice of
  // the cell.
  Save("broken.glb", AsText(*gltf::GlbFile::Flag().Pack()));
  // The focus is in engine space, so -9.9 is 9.9 in the file, inside the west cell from 0 to 10.
  // At exactly 10 both cells fit equally and the one listed first wins. At 95 the focus is in the
  // empty cell, so the nearest one with content, east, is taken.
  const std::pair<float, int> cases[] = {{0, 1}, {-9.9f, 1}, {-10, 1}, {-10.1f, 2}, {-95, 2}};
  for (const auto& [x, cell] : cases) {
    OpenFolder(Vec3(x, 1000, 5));
    EXPECT_EQ(panel.SelectedCell(), cell) << x;
  }
  Save("actors.json", "[]");
  OpenFolder();
  EXPECT_EQ(panel.Status(), "Ошибка геометрии: Invalid source collision actor/geometry metadata");
  // One byte over 8 MiB is refused with a message of its own, different from that for an empty
  // list.
  Save("actors.json", std::string(8 * Mebibyte + 1, ' '));
  OpenFolder();
  EXPECT_EQ(panel.Status(), "Ошибка геометрии: Некорректные метаданные коллизий");
  EXPECT_EQ(panel.CellCount(), 0);
  EXPECT_FALSE(panel.Shown());
}

TEST_F(CollisionPanel, FetchesTheFilesOfOneCellAndStopsWhenTheRegionGoes) {
  site.maker.PublishStandalone("collision", {site.source / "collision"});
  const auto store = std::make_shared<AssetReleaseStore>(site.storage / "state", site.signer.PublicKey());
  const auto session = Await(ContentDeliverySession::Open(
      "collision", std::make_shared<ReleaseFetcher>(site.NewClient().downloader), store, false, {}));
  const auto open = [&](std::string index = Index) { return panel.Open("", {}, session, "town", std::move(index)); };

  const Task<> stopped = open();
  // Steps the engine until the status tells of files being fetched, so that the reset below hits
  // an opening in progress.
  StepUntil([&] { return panel.Status().find(": файлы ") != std::string::npos; });
  EXPECT_TRUE(open().IsCompleted());  // the panel is busy
  panel.ResetRegion();
  // The interrupted opening ends without an exception, so its caller need not handle the reset.
  Await(stopped);
  EXPECT_EQ(panel.CellCount(), 0);
  EXPECT_FALSE(panel.IsBusy() || panel.Shown());

  Await(open());
  EXPECT_EQ(Pieces().size(), 5u) << panel.Status();
  // This file belongs to the east cell, which was not shown, so it must not have been fetched.
  EXPECT_FALSE(InfoOf(session->Root() / "town/land/broken.glb"));
  // The index path lacks the region's folders. It is refused, and the region already on show
  // stays.
  Await(open("collision-streaming.json"));
  EXPECT_EQ(panel.Status(), "Ошибка геометрии: Некорректный путь collision index");
  EXPECT_EQ(Pieces().size(), 5u);
}

}  // namespace
}  // namespace orvessa
