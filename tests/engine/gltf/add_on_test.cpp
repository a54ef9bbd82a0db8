/*
 * Tests how add-ons and agents take part in an import. The noting add-on and the sink it creates
 * write their calls into one list, which is compared as a whole, order included. The gate agent
 * turns the break points of an import into tasks that the test completes by hand, so that the
 * import can be ended at each wait and the live objects counted before and after. The last test
 * drives a frame budget with a manual clock and needs no import.
 */
#include <gmock/gmock.h>

#include "engine/gltf/names.h"
#include "import_fixture.h"
#include "runtime/text_numbers.h"
#include "support/await.h"

namespace engine::gltf {
namespace {

using testing::ElementsAre;

using AddOnTest = ImportFixture;

class NotingSink final : public AnimationSink {
 public:
  explicit NotingSink(std::vector<std::string>& notes) : notes(notes) {}
  void AddClip(int index, std::string name) override { notes.push_back(Concat("clip ", index, " ", name)); }
  void AddCurve(int clip, int node, const std::string& path, Target target, std::span<const float> times,
                std::span<const float> values, Between between) override {
    std::string note =
        Concat(clip, " ", node, " ", path, " ", int(target), " ", int(between), " to ", times.back(), ":");
    // Each time has the same count of values, so the last values.size() / times.size() of them
    // belong to the last key: 3 for a position, 4 for a rotation. Adding 0.0f turns -0 into 0,
    // which would print differently.
    for (const float value : values.last(values.size() / times.size())) note += Concat(" ", value + 0.0f);
    notes.push_back(note);
  }
  std::vector<Owned<Clip>> Finish() override {
    std::vector<Owned<Clip>> clips;
    clips.push_back(Clip::Create("packed"));
    return clips;
  }

 private:
  std::vector<std::string>& notes;
};

// Replaces the image by a token, and provides the texture itself a frame later.
class NotingAddOn final : public AddOn {
 public:
  // Bring writes to a member after its wait, so the tasks must stop while the members still exist.
  ~NotingAddOn() override { StopTasks(); }
  void OnDocument(Import&, Document& document) override {
    notes.push_back("document");
    document.images[0] = {.uri = DataUri(AsBytes("token"))};
    document.nodes[2].name = "banner";
  }
  std::optional<Task<LoadedImage>> LoadImage(ImageRequest request) override {
    notes.push_back(
        Concat("image ", request.image, " ", AsText(*request.bytes), " ", request.linear, " ", request.levels));
    return Bring();
  }
  std::unique_ptr<AnimationSink> CreateSink(Import& import, int clips) override {
    notes.push_back(Concat("sink for ", clips, " after ", import.MeshesOf(0).size(), " mesh"));
    return std::make_unique<NotingSink>(notes);
  }
  void OnLoaded(Import& import) override { notes.push_back("loaded " + import.Clips().at(0)->name); }
  void OnInstance(Import& import, SceneObject& root) override { notes.push_back("at " + import.Node(root, 2)->name); }

  std::vector<std::string> notes;
  Owned<Texture> texture;

 private:
  Task<LoadedImage> Bring() {
    co_await NextFrame();
    texture = Texture::FromPng(FlagPicture(), "brought", {});
    co_return {texture};
  }
};

// Holds every break point until the test lets it go.
class GateAgent final : public DeferAgent {
 public:
  bool ShouldDefer() override { return ShouldDefer(0); }
  bool ShouldDefer(double) override { throw InvalidOperationError("An import only awaits"); }
  Task<> BreakPoint() override { return BreakPoint(0); }
  Task<> BreakPoint(double expectedSeconds) override {
    EXPECT_LE(expectedSeconds, 0.002);
    // The task stays open until the test sets the result of its gate. gates[i] belongs to break
    // point i, counted from 0.
    return gates.emplace_back().Task();
  }

  std::vector<TaskSource<>> gates;
};

TEST_F(AddOnTest, HooksComeInTheirOrderAndInEngineSpace) {
  const auto addOn = std::make_shared<NotingAddOn>();
  SceneObject& model = Open(flag.Pack(), {std::make_shared<AddOn>(), addOn}, {.textureLevels = false, .anisotropy = 4});
  // The tip stands 3 along x in the file and is noted as -3, because engine space mirrors x. The
  // turn ends at 240 degrees about z, hence sin 120 = 0.866 and cos 120 = -0.5.
  EXPECT_THAT(addOn->notes, ElementsAre("document", "image 0 token False False", "sink for 2 after 1 mesh",
                                        "clip 0 wave", "0 1 hip/tip 0 1 to 1: -3 2 0", "clip 1 turn",
                                        "1 0 hip 1 1 to 2: 0 0 0.8660254 -0.5", "loaded packed", "at banner"));
  EXPECT_NE(model.Find<ClipPlayer>()->State("packed"), nullptr);
  EXPECT_EQ(import->Materials()[0]->TextureOf(names::BaseColorTexture.texture), addOn->texture.Get());
  // The add-on gave no options for its texture, so the anisotropy of 4 shows that the import
  // applies its settings to a texture it does not own.
  EXPECT_EQ(addOn->texture->Options().sampling, (Sampling{Filter::Point, Wrap::Repeat, Wrap::Repeat, 4}));
  import.reset();
  EXPECT_TRUE(addOn->texture);
}

TEST_F(AddOnTest, WhatAnAddOnThrowsPassesThroughButADocumentThatItBreaksIsRefused) {
  struct Meddler final : AddOn {
    void OnDocument(Import&, Document& document) override { change(document); }
    void OnLoaded(Import&) override { throw DataError("not for me"); }
    std::function<void(Document&)> change;
  };
  const auto outcome = [&](std::function<void(Document&)> change) {
    const auto addOn = std::make_shared<Meddler>();
    addOn->change = std::move(change);
    const int before = LiveObjectCount();
    Import tried(nullptr, nullptr, {addOn});
    // When OnLoaded throws, EXPECT_FALSE gets no result to judge. An empty string therefore means
    // that Load returned false without reaching OnLoaded.
    const std::string thrown = support::Thrown([&] { EXPECT_FALSE(Await(tried.Load(flag.Pack(), "flag"))); });
    EXPECT_EQ(LiveObjectCount(), before);
    return thrown;
  };
  EXPECT_EQ(outcome([](Document&) {}), "DataError: not for me");
  EXPECT_EQ(outcome([](Document& document) { document.nodes.pop_back(); }), "");
  EXPECT_EQ(outcome([](Document& document) { document.nodes[0].mesh = 1; }), "");
  EXPECT_EQ(outcome([](Document& document) { document.materials.clear(); }), "");
  EXPECT_EQ(outcome([](Document& document) { document.textureImages.clear(); }), "");
  EXPECT_EQ(outcome([](Document& document) { document.images[0].bufferView = 4; }), "");
}

class InterruptionTest : public AddOnTest {
 protected:
  enum class End { Cancel, Destroy };
  static Task<> LoadAndPlace(Import* import, SharedBytes file, CancelToken token) {
    EXPECT_TRUE(co_await import->Load(std::move(file), "flag", {}, token));
    // With End::Destroy the token cannot be cancelled, and the model is placed as well, which adds
    // the waits of Instantiate. That call takes no token, so a cancellation is tried on Load
    // alone.
    if (!token.CanBeCancelled()) Destroy(co_await import->Instantiate());
  }

  /// Ends the import at a break point, or right after it, while the import awaits its next step. Returns false when the
  /// import was already done.
  bool Interrupt(End end, bool withAddOn, std::size_t breakPoints, bool afterIt) {
    const int before = LiveObjectCount();
    const auto agent = std::make_shared<GateAgent>();
    import = std::make_unique<Import>(agent, nullptr,
                                      std::vector<std::shared_ptr<AddOn>>(withAddOn, std::make_shared<NotingAddOn>()));
    CancelSource cancel;
    const Task<> work = LoadAndPlace(import.get(), flag.Pack(), end == End::Cancel ? cancel.Token() : CancelToken());
    // With 2 break points, gate 0 is opened and one step is made; then the import is left standing
    // at gate 1. With afterIt, gate 1 is opened too and one more step is made. With 0 the loop is
    // skipped and the import is ended right after its start.
    for (std::size_t passed = 0; passed < breakPoints && !work.IsCompleted(); ++passed) {
      StepUntil([&] { return agent->gates.size() > passed || work.IsCompleted(); });
      if (work.IsCompleted() || (passed + 1 == breakPoints && !afterIt)) break;
      agent->gates[passed].SetResult();
      Step();
    }
    const bool interrupted = !work.IsCompleted();
    end == End::Cancel ? cancel.Cancel() : import.reset();
    EXPECT_EQ(support::Thrown([&] { Await(work); }).starts_with("CancelledError"), interrupted);
    // An add-on still holds the texture it brought. With one, the count is right only after the
    // import, which is the last owner of the add-on, has gone.
    if (interrupted && !withAddOn) EXPECT_EQ(LiveObjectCount(), before);
    import.reset();
    EXPECT_EQ(LiveObjectCount(), before);
    return interrupted;
  }
};

TEST_F(InterruptionTest, AnImportEndedAtAnyWaitLeavesNothingBehind) {
  for (const End end : {End::Cancel, End::Destroy}) {
    for (const bool withAddOn : {false, true}) {
      for (const bool afterIt : {false, true}) {
        // Counts up until the import finishes before it can be interrupted. The bound of 9 keeps
        // the test from passing with an import that hardly waits.
        std::size_t breakPoints = 0;
        while (Interrupt(end, withAddOn, breakPoints, afterIt)) ++breakPoints;
        EXPECT_GE(breakPoints, 9);
      }
    }
  }
}

TEST_F(AddOnTest, AFrameBudgetIsSharedAndLetsOneLongStepThroughInEachFrame) {
  ManualClock clock;
  FrameBudgetAgent agent(0.002, clock);
  EXPECT_TRUE(agent.BreakPoint(0.001).IsCompleted());
  // Now 1.5 of the 2 ms are used: a step of no stated length still fits, but one of 1 ms would end
  // at 2.5.
  clock.Advance(0.0015);
  EXPECT_FALSE(agent.ShouldDefer());
  EXPECT_TRUE(agent.ShouldDefer(0.001));
  // A step of 10 ms fits into no frame of 2 ms. A new frame lets one such step through, or it
  // would wait for ever; the other waits for the frame after, although the clock stands still.
  const Task<> first = agent.BreakPoint(0.01), second = agent.BreakPoint(0.01);
  EXPECT_FALSE(first.IsCompleted());
  Step();
  EXPECT_TRUE(first.IsCompleted());
  EXPECT_FALSE(second.IsCompleted());
  Step();
  EXPECT_TRUE(second.IsCompleted());
}

}  // namespace
}  // namespace engine::gltf
