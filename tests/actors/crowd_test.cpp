/*
 * Checks how baked bone poses of a crowd are kept on disk and how actors pass to crowd drawing and
 * back. The fixture builds an inactive template with a clip. The first test damages a written bake
 * file, the second makes a new baker for each bake so that the folder alone links them, and the
 * third drives animated clones through the tier frame by frame.
 */
#include <gmock/gmock.h>

#include "actors/animation/avatar_animation.h"
#include "actors/animation/locomotion_calibrator.h"
#include "actors/crowd/crowd_tier.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"
#include "support/engine/engine_fixture.h"
#include "support/hex.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

// A template of one box, which a clip of a second moves 1 m along x.
class Crowd : public EngineFixture {
 protected:
  Crowd() : EngineFixture(Pictures) {
    clip->SetCurve("abc", ClipProperty::PositionX, {{0, 0, 1, 1}, {1, 1, 1, 1}});
    original.SetActive(false);
    original.Add<ClipPlayer>().Add(*clip, "abc");
    box.Add<MeshRenderer>().mesh = cube;
  }
  CrowdTemplate& Baked(CrowdBoneBaker& baker) {
    CrowdTemplate& crowd = *baker.For(original);
    // A ready clip is not enough: the loop also waits until `cacheDirty` clears. The file is
    // waited for separately where a test needs it.
    StepUntil([&] { return baker.Step(), baker.TryClip(crowd, clip) && !crowd.cacheDirty; });
    return crowd;
  }

  support::TempFolder folder;
  Owned<Mesh> cube = Mesh::Create(MeshData::Cube(), true);
  Owned<Clip> clip = Clip::Create("abc");
  SceneObject& original = SceneObject::Create("Guard (2)");
  SceneObject& box = SceneObject::Create("abc", &original);
  CrowdBakeCache cache{folder.Path(), 3072};
};

TEST_F(Crowd, TheCacheFileIsStrict) {
  EXPECT_EQ(CrowdBakeCache::Signature({}, nullptr), 0xD08F33186715DE16u);
  EXPECT_EQ(CrowdBakeCache::Signature({{CrowdSlot{box, Mat4(1)}}}, original.Find<ClipPlayer>()), 0x18E77E6827F02B4Fu);
  const FilePath path = cache.PathFor(original.name, 255);
  EXPECT_EQ(path, folder / "CrowdBake/Guard__2_-00000000000000ff.ovcb");

  const CrowdBake bake{1, Vec4(0, 0, 0, 1), {{"a", {0, 1, 2}}}, std::vector<std::uint16_t>(12, 0x3C00)};
  Await(cache.Write(original.name, 255, bake));
  // The file has 83 bytes, little-endian: signature 255 at byte 8, the length and letter of the
  // clip name at 45 and 46, the clip's three values from 47, and twelve half floats from 59.
  const Bytes file = ReadFile(path, 1000);
  EXPECT_EQ(file, support::FromHex("4f564342 01000000 ff00000000000000 01000000 01000000 01 000000000000000000000000"
                                   "0000803f 01000000 0161 00000000 01000000 00000040"
                                   "003c003c003c003c003c003c003c003c003c003c003c003c"));
  EXPECT_EQ(Await(cache.Read(original.name, 255, 1)), bake);
  EXPECT_FALSE(Await(cache.Read(original.name, 255, 2)));
  // In turn: a byte too many, a cut between the name's length and its letter, signature 1 in place
  // of 255, and a first clip value so large that adding to it would overflow.
  const std::function<void(Bytes&)> damages[] = {
      [](Bytes& bytes) { bytes.push_back(0); }, [](Bytes& bytes) { bytes.resize(46); },
      [](Bytes& bytes) { bytes[8] = 1; }, [](Bytes& bytes) { WriteLittle(bytes, 47, INT32_MAX); }};
  for (const auto& damage : damages) {
    Bytes bytes = file;
    damage(bytes);
    WriteFileSafely(path, bytes);
    EXPECT_FALSE(Await(cache.Read(original.name, 255, 1)));
  }

  // The capacity now fits one such file, so the second write must evict the one with the older
  // time.
  SetWritten(path, FromUnix(1000));
  cache.capacityBytes = std::ssize(file);
  Await(cache.Write("newer", 1, bake));
  EXPECT_TRUE(!InfoOf(path) && InfoOf(cache.PathFor("newer", 1)));
}

TEST_F(Crowd, ABakeIsKeptForTheSameModelFileOnly) {
  const auto lastX = [&](const char* hash) {
    CrowdBoneBaker baker(engine, folder.Path());
    baker.modelHash = [&](const SceneObject&) { return hash; };
    const CrowdTemplate& crowd = Baked(baker);
    EXPECT_EQ(crowd.clips.at(clip), CrowdClip(0, 11, 1));
    StepUntil([&] { return InfoOf(cache.PathFor(crowd.cacheName, crowd.signature)).has_value(); });
    // Row 10 is the last of 11. The bone takes 12 half floats a row, the fourth being its x:
    // 0x3C00 is 1.0 and 0x4000 is 2.0.
    return crowd.bake.pixels.at(10 * 12 + 3);
  };
  EXPECT_EQ(lastX("aaaa"), 0x3C00);
  EXPECT_EQ(box.LocalPosition().x, 0) << "the template keeps its pose";
  clip->SetCurve("abc", ClipProperty::PositionX, {{0, 0}, {1, 2}});
  // The curve now ends at 2, so reading 1.0 again shows that the bake came from the file.
  EXPECT_EQ(lastX("aaaa"), 0x3C00);
  EXPECT_EQ(lastX("bbbb"), 0x4000);
}

TEST_F(Crowd, TakesOverUnimportantActorsAndGivesThemBack) {
  CrowdTier tier(engine, folder.Path());
  tier.SetMode(1);
  ActorLodPolicy policy;
  LocomotionCalibrator gaits(engine);
  // Declared after the tier, policy and gaits, so that the bodies are destroyed before the objects
  // they were given.
  const Owned<SceneObject> stage(SceneObject::Create("stage"));
  engine.scene.mainCamera = stage->Add<Camera>();
  std::vector<AvatarAnimation*> actors;
  // Of 131 actors the player, 2, stays out, which leaves 130 instances. Actor 1 stands behind the
  // camera, which leaves 129 drawn.
  for (int i = 0; i < 131; ++i) {
    SceneObject& body = original.Clone(stage.Get());
    body.SetActive(true);
    body.SetPosition({0, 0, i == 1 ? -10 : 10});
    auto& animation = *actors.emplace_back(&body.Add<AvatarAnimation>(policy, gaits));
    animation.Initialize(body);
    animation.SetCrowdSource(tier, original, /*isPlayer=*/i == 2);
    animation.PlayVisualClip(*animation.Player()->State("abc"), 0);
  }
  const auto frame = [&] {
    for (AvatarAnimation* actor : actors) {
      actor->BeginVisualLod({.rank = 99, .distance = 10, .important = false}, FrameSeconds);
      actor->SampleVisualLod(1, engine.frame.now);
    }
    tier.Update();
  };
  const auto hidden = [&](int i) { return actors[i]->Owner().FindBelow<Renderer>(Include::Everything)->HiddenFor(); };
  StepUntil([&] { return frame(), tier.Instances() == 130; });
  EXPECT_EQ(tier.Drawn(), 129);
  EXPECT_EQ(tier.Draws(), 2);
  EXPECT_TRUE(hidden(0) && !hidden(2));

  tier.SetMode(0);
  frame();
  EXPECT_FALSE(hidden(0));
  EXPECT_TRUE(tier.baker.Templates().empty());
}

}  // namespace
}  // namespace orvessa
