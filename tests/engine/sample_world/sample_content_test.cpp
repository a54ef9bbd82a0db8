/*
 * Checks the packaged sample content against its manifest and against the modelling code that
 * describes it. One test compares sizes and hashes of files; another plays the imported
 * character's clips and compares the skinned mesh, corner by corner, with the modelled pose. The
 * remaining tests need no engine: they look at the clips themselves and at models that the GLB
 * writer must refuse.
 */
#include <gmock/gmock.h>

#include "cast/traveller.h"
#include "engine/animation/clip_player.h"
#include "engine/gltf/import.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "engine/scene/scene_object.h"
#include "modelling/glb_writer.h"
#include "runtime/crypto.h"
#include "runtime/files.h"
#include "runtime/json_document.h"
#include "runtime/uri.h"
#include "support/engine/engine_fixture.h"

namespace engine {
namespace {

using SampleContent = EngineFixture;

TEST_F(SampleContent, EveryBodyJobNamesAFileWithItsSizeAndHash) {
  const FilePath root = *Uri::Parse(engine.resources.PackagedRoot())->File();
  const auto read = [&](const FilePath& path) { return ReadFile(root / path, 1 << 22); };
  const JsonDocument collisions(AsText(read("CollisionContent/manifest.json")));
  EXPECT_TRUE(collisions.Root().Find("jobs")->Items().empty());

  const JsonDocument manifest(AsText(read("SampleContent/manifest.json")));
  // A set, so an id that occurs twice counts once towards the 14 characters expected below.
  std::set<std::string> ids;
  for (const JsonValue& job : manifest.Root().Find("jobs")->Items()) {
    ids.emplace(job.Find("id")->Text());
    const JsonValue output = job.Find("outputs")->Items().at(0);
    const Bytes file = read(FilePath("SampleContent") / output.Find("path")->Text());
    EXPECT_EQ(output.Find("bytes")->Int64(), std::ssize(file));
    EXPECT_EQ(output.Find("sha256")->Text(), Hex(Sha256::Of(file)));
  }
  EXPECT_THAT(ids, testing::Contains(testing::StartsWith("character-")).Times(14));
  EXPECT_THAT(ids, testing::IsSupersetOf({"character-mfighter", "character-fdwarf", "weapon-9101"}));
}

TEST_F(SampleContent, TheImportedCharacterMovesAsItWasModelled) {
  const Owned<SceneObject> body(&Await(engine.resources.Model("SampleWorld/character"))->Clone());
  ClipPlayer& player = *body->Find<ClipPlayer>();
  const SkinnedRenderer& renderer = *body->FindBelow<SkinnedRenderer>(Include::Everything);
  // The importer keeps the order of the facets, and the writer puts the matt ones first.
  modelling::Shape figure = modelling::cast::Traveller();
  // Repeats the writer's order on the model. The sort has to be stable, because facets are
  // compared by their index and those of equal surface must keep their places.
  std::ranges::stable_sort(figure, {}, &modelling::Facet::surface);

  // Backwards, so that the idle has to undo what the fall and the blow did to the bones.
  const std::vector<modelling::Clip> clips = modelling::cast::TravellerClips();
  for (auto clip = clips.rbegin(); clip != clips.rend(); ++clip) {
    SCOPED_TRACE(clip->name);
    // Picks a time that falls exactly on a frame, so that no blending enters the comparison: 9
    // frames make 8 steps, and frame 6 lies at 6 / 8 of the clip's length.
    const size_t steps = clip->frames.size() - 1, frame = steps * 3 / 4;
    ASSERT_TRUE(player.Play(clip->name));
    player.State(clip->name)->time = clip->seconds * frame / steps;
    player.Sample();
    MeshData baked;
    renderer.Bake(baked, SkinnedRenderer::Baked::InMetres);
    std::vector<Vec3> points;
    baked.Read(Attribute::Position, points);
    const modelling::Shape expected = clip->frames[frame].Applied(figure);
    // Each facet is one triangle. This has to end the test on a mismatch, since the loop below
    // uses the index position to look up facets.
    ASSERT_EQ(baked.indices.size(), expected.size() * 3);
    float worst = 0;
    for (const MeshPart& part : baked.parts) {
      for (uint32_t i = part.firstIndex; i < part.firstIndex + part.indexCount; ++i) {
        // The position in the index buffer names the facet and its corner: 7 is corner 1 of facet
        // 2. The stored index counts from the part's base vertex, which must be added to reach the
        // point.
        worst = std::max(
            worst, glm::distance(points[baked.indices[i] + part.baseVertex], expected[i / 3].corners[i % 3].position));
      }
    }
    EXPECT_LT(worst, 0.001f);
  }
}

TEST(SampleCharacter, LoopsCloseWithoutAJumpAndStayOnTheGround) {
  const modelling::Shape figure = modelling::cast::Traveller();
  for (const modelling::Clip& clip : modelling::cast::TravellerClips()) {
    // A fall does not end where it began, so it is no loop.
    if (clip.name == "death") continue;
    SCOPED_TRACE(clip.name);
    const modelling::Shape first = clip.frames.front().Applied(figure), last = clip.frames.back().Applied(figure);
    float jump = 0;
    for (size_t i = 0; i < first.size(); ++i) jump = std::max(jump, glm::distance(first[i].Center(), last[i].Center()));
    EXPECT_LT(jump, 0.001f);
    for (const modelling::Stance& frame : clip.frames) {
      float lowest = INFINITY;
      for (const modelling::Facet& facet : frame.Applied(figure)) lowest = std::min(lowest, facet.Center().y);
      // Heights are those of facet centres, not corners. In each frame the lowest may sink 0.02
      // into the ground and rise 0.03 above it, or 0.2 when running, where both feet can be in the
      // air.
      EXPECT_GT(lowest, -0.02f);
      EXPECT_LT(lowest, clip.name == "run" ? 0.2f : 0.03f);
    }
  }
}

TEST(GlbWriter, RefusesWhatNoReaderWouldAccept) {
  EXPECT_THROW(modelling::WriteGlb(modelling::Model{"empty"}), std::invalid_argument);
  EXPECT_THROW(modelling::WriteGlb(modelling::Model{"bare", {{.surface = modelling::Surface::Textured}}}),
               std::invalid_argument);
}

}  // namespace
}  // namespace engine
