/*
 * Loads a model whose animation clips stay in separate files, and selects one clip at a time by
 * name. The fixture writes the files, builds a bank from their manifest and puts the model under a
 * parent object. The tests cover overlapping selections, a clip name taken by somebody else, files
 * that differ from their manifest, and the rules the bank applies to the manifest itself.
 */
#include "models/previews/selective_model_animation.h"

#include <gmock/gmock.h>

#include "support/await.h"
#include "support/engine/engine_fixture.h"
#include "support/models/clip_files.h"

namespace orvessa {
namespace {

using support::Thrown;
using testing::HasSubstr;

class SelectiveAnimation : public EngineFixture {
 protected:
  std::unique_ptr<SelectiveModelAnimation> Load(const ModelAnimationManifest& files) {
    return Await(SelectiveModelAnimation::Load(folder.Path() / "bank",
                                               std::make_shared<const ModelAnimationBank>(files), *parent, {}));
  }
  // The model hangs two levels below the parent, so this works once Load has finished and not
  // before.
  float TipHeight() const { return parent->Child(0).Child(0).AtPath("hip/tip")->Position().y; }

  support::TempFolder folder;
  Owned<SceneObject> parent{SceneObject::Create("stage")};
  ModelAnimationManifest manifest = ClipFiles::Write(folder, "bank");
};

TEST_F(SelectiveAnimation, TheNewestChoicePlaysAndTheClipBeforeItGoes) {
  const auto model = Load(manifest);
  EXPECT_EQ(model->BoundClipCount(), 0);
  // Not awaited yet: the second selection starts while this one is pending and cancels it, and the
  // error surfaces when the task is awaited.
  const Task<> overtaken = model->Select("turn", ClipWrap::Loop, {});
  Await(model->Select("wave", ClipWrap::Once, {}));
  EXPECT_THROW(Await(overtaken), CancelledError);
  EXPECT_EQ(model->ActiveName(), "wave");
  EXPECT_EQ(model->BoundClipCount(), 1);
  model->Animation()->State("wave")->time = 0;  // the clip has played while the other selection ended
  Step(25);
  EXPECT_NEAR(TipHeight(), 1, 0.1f);

  // Selecting the same clip again imports it again. A clip that somebody else has added under its name stays.
  Await(model->Select("wave", ClipWrap::Loop, {}));
  const Owned<Clip> foreign = Clip::Create("turn");
  model->Animation()->Add(*foreign, "turn");
  // The name is held by a clip the model did not add, so the selection fails, and wave must go on
  // playing.
  EXPECT_THAT(Thrown([&] { Await(model->Select("turn", ClipWrap::Loop, {})); }), HasSubstr("already owned by another"));
  EXPECT_TRUE(model->ActiveName() == "wave" && model->Animation()->IsPlaying("wave"));
}

TEST_F(SelectiveAnimation, RefusesFilesThatAreNotWhatTheBankSays) {
  ModelAnimationManifest eager = manifest, swapped = manifest, damaged = manifest;
  eager.geometry = ClipFiles::Store(folder, "bank", gltf::GlbFile::Flag().Pack());
  EXPECT_THAT(Thrown([&] { Load(eager); }), HasSubstr("Selective geometry contains eager animations"));
  // Both files stay intact and match their hashes, but each is listed under the other's name.
  // Loading therefore succeeds, and the mismatch is found when the clip is selected.
  std::swap(swapped.clips[0].blob, swapped.clips[1].blob);
  damaged.clips[0].blob.sha256 = DeliveredFile::Of(std::string(64, 'a'), 1).sha256;
  const auto model = Load(swapped);
  EXPECT_THAT(Thrown([&] { Await(model->Select("wave", ClipWrap::Loop, {})); }), HasSubstr("identity/content differs"));
  EXPECT_EQ(model->BoundClipCount(), 0);
  EXPECT_THAT(Thrown([&] { Load(damaged); }), HasSubstr("Invalid UI blob"));
}

TEST_F(SelectiveAnimation, ABankHasEachClipOnceAndInItsPlace) {
  const auto refusal = [this](auto spoil) {
    ModelAnimationManifest changed = manifest;
    spoil(changed);
    // The braces make this a temporary; with parentheses the statement would declare a new
    // variable called changed.
    return Thrown([&] { ModelAnimationBank{changed}; });
  };
  using M = ModelAnimationManifest&;
  const std::pair<std::function<void(M)>, const char*> cases[] = {
      {[](M m) { m.algorithm = "exact-clip-glb-v2"; }, "Complete animation bank required"},
      {[](M m) { m.clips.clear(); }, "Complete animation bank required"},
      {[](M m) { m.clips[1].sourceAnimationIndex = 2; }, "noncontiguous"},
      {[](M m) { m.clips[1].name = "wave"; }, "repeated"},
      {[](M m) { m.clips[0].channels = 4097; }, "Invalid"},
      {[](M m) { m.clips[0].name = std::string(257, 'a'); }, "Invalid"}};
  for (const auto& [spoil, message] : cases) EXPECT_THAT(refusal(spoil), HasSubstr(message));
  manifest.clips[1].name = "WAVE";
  // Names are told apart by case: WAVE is no repeat of wave, and Wave finds neither.
  const ModelAnimationBank bank(manifest);
  EXPECT_NE(bank.Clip("WAVE"), bank.Clip("wave"));
  EXPECT_THAT(Thrown([&] { bank.Clip("Wave"); }), HasSubstr("outside validated bank"));
}

}  // namespace
}  // namespace orvessa
