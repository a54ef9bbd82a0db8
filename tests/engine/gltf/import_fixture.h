#pragma once

#include <memory>
#include <vector>

#include "engine/animation/clip_player.h"
#include "engine/gltf/import.h"
#include "engine/gltf/names.h"
#include "support/engine/drawing_fixture.h"
#include "support/engine/glb_file.h"
#include "support/engine/near.h"

namespace engine::gltf {

/// The camera looks from +z, so that the screen shows x and y as a file has them. All light is white and ambient.
class ImportFixture : public DrawingFixture {
 protected:
  explicit ImportFixture(const EngineOptions& options = {.graphics = Graphics::None, .width = 320, .height = 180})
      : DrawingFixture(options) {
    MaterialMaker().FindShader(names::MetallicRoughnessShader);  // it stays loaded, and must not count as a leak
    camera.Owner().SetLocal({{0, 0, 10}, Turn({0, 180, 0})});
    camera.clear = Vec4(0, 0, 0, 1);
    drawing.surroundings.sun.on = false;
    drawing.surroundings.flatAmbient = true;
    drawing.surroundings.ambient = {1, 1, 1};
  }

  /// Shows the file in place of the previous one. Its clips do not play.
  SceneObject& Open(SharedBytes file, std::vector<std::shared_ptr<AddOn>> addOns = {}, Settings settings = {}) {
    root.Reset();
    import = std::make_unique<Import>(nullptr, nullptr, std::move(addOns));
    if (!Await(import->Load(std::move(file), "model", settings))) throw DataError(import->Problem());
    root = Owned(Await(import->Instantiate()));
    if (auto* player = root->Find<ClipPlayer>()) player->playsOnStart = false;
    return *root;
  }

  /// Returns why a file does not load; empty when it does. A file that does not load must leave nothing behind.
  std::string ProblemOf(SharedBytes file) {
    const int before = LiveObjectCount();
    Import tried;
    if (Await(tried.Load(std::move(file), "tried"))) return {};
    EXPECT_EQ(LiveObjectCount(), before);
    EXPECT_NE(tried.Problem(), "");
    return tried.Problem();
  }

  const GlbFile flag = GlbFile::Flag();
  std::unique_ptr<Import> import;
  Owned<SceneObject> root;
};

}  // namespace engine::gltf
