/*
 * Runs engines and checks the order of the steps in a frame, how the clock passes over a pause,
 * how quitting and start-up go, and that a resource is loaded once per key. Components and
 * subscribers append words to a string, whose order is then compared. Tests on a fixture use its
 * running engine; the start hooks need one that is just starting, so their test constructs its
 * own.
 */
#include "engine/engine.h"

#include "engine/resources.h"
#include "engine/scene/scene_object.h"
#include "engine/start_hooks.h"
#include "support/allocations.h"
#include "support/engine/engine_fixture.h"
#include "support/log_lines.h"

namespace engine {
namespace {

struct Diarist : Component {
  explicit Diarist(std::string* diary) : diary(*diary) {}
  void OnGui() override { diary += "gui "; }
  void OnInterface() override { diary += "interface "; }
  void OnLateUpdate() override { diary += "late "; }
  void OnAnimate() override { diary += "animate "; }
  void OnUpdate() override { diary += "update "; }
  void OnPause(bool paused) override { diary += paused ? "paused " : "resumed "; }
  void OnFocus(bool focused) override { diary += focused ? "focused " : "unfocused "; }

  std::string& diary;
};

class Frames : public EngineFixture {
 protected:
  std::string diary;
};

TEST_F(Frames, RunTheirStepsInOrderAndPostedWorkOnce) {
  SceneObject::Create("object").Add<Diarist>(&diary);
  MainThread::Post([&] {
    diary += "posted ";
    // Work posted by posted work waits for the next frame, so "again" follows the first "gui".
    MainThread::Post([&] { diary += "again "; });
  });
  engine.SetFocused(false);
  Step();
  EXPECT_EQ(diary, "unfocused posted update animate late interface gui ");
  EXPECT_EQ(engine.frame.number, 1);
  Step();
  EXPECT_TRUE(diary.ends_with("gui again update animate late interface gui "));
}

TEST_F(Frames, ALoopThatYieldsUntilTheNumberChangesEnds) {
  Step();
  const auto loop = [](const Frame* frame) -> Task<int> {
    int turns = 0;
    // The number is 1 here and grows by one per awaited frame, so the loop ends at 3 after two
    // turns.
    for (const int first = frame->number; frame->number < first + 2; ++turns) co_await NextFrame();
    co_return turns;
  };
  EXPECT_EQ(Await(loop(&engine.frame)), 2);
}

TEST_F(Frames, NoneRunsDuringAPauseAndTheFirstDeltaAfterItContainsIt) {
  Step(1, 0.25);
  SceneObject::Create("object").Add<Diarist>(&diary);
  const Subscription heard = engine.pauseChanged.Subscribe([&](bool) { diary += "event "; });
  engine.SetPaused(true);
  Step(2, 1800);
  EXPECT_EQ(diary, "paused event ");
  EXPECT_EQ(engine.frame.number, 1);

  engine.SetPaused(false);
  Step(1, 0.25);
  EXPECT_TRUE(diary.starts_with("paused event resumed event update"));
  // Two paused steps of 1800 seconds and 0.25 new ones make the delta, and `now` adds the 0.25 of
  // the first frame. `step` is cut to a third of a second, and `time` sums the steps: 0.25 + 1/3.
  EXPECT_DOUBLE_EQ(engine.frame.delta, 3600.25);
  EXPECT_DOUBLE_EQ(engine.frame.now, 3600.5);
  EXPECT_DOUBLE_EQ(engine.frame.step, 1.0 / 3);
  EXPECT_DOUBLE_EQ(engine.frame.time, 0.25 + 1.0 / 3);
}

TEST_F(Frames, QuittingIsRaisedOnceWhileTheSceneIsWhole) {
  const Ref<SceneObject> object = SceneObject::Create("object");
  const Subscription quitting = engine.quitting.Subscribe([&] { diary += object ? "whole " : "gone "; });
  // Step() may not be called from inside a frame. Quit() in the third frame makes that one the
  // last, and the later Step() neither runs another nor raises `quitting` again.
  const Subscription ended = engine.frameEnded.Subscribe([&] {
    EXPECT_THROW(engine.Step(), InvalidOperationError);
    if (engine.frame.number == 3) engine.Quit();
  });
  engine.targetFrameRate = 1000;
  engine.Run();
  EXPECT_FALSE(engine.Step());
  EXPECT_EQ(diary, "whole ");
  EXPECT_EQ(engine.frame.number, 3);
  EXPECT_FALSE(object);
}

TEST_F(Frames, ASecondEngineIsRefusedAndHarmsNothing) {
  EXPECT_THROW(Engine({.graphics = Graphics::None}), InvalidOperationError);
  EXPECT_EQ(&Engine::Current(), &engine);
}

TEST(StartHooks, AllResetsComeFirstAndOneThatThrowsStopsNobody) {
  const support::LogLines log;
  std::string diary;
  const std::pair<StartPhase, std::string> hooks[] = {
      {StartPhase::Prepare, "z"}, {StartPhase::Reset, "y"}, {StartPhase::Prepare, "a"}, {StartPhase::Reset, "b"}};
  for (const auto& [phase, name] : hooks) {
    AddStartHook(phase, name, [&diary, name] {
      diary += name;
      if (name == "y") throw DataError("broken");
    });
  }
  Engine({.graphics = Graphics::None});
  // The hooks hold a reference to the local diary, so they must not be left for a later engine to
  // call.
  for (const auto& [phase, name] : hooks) RemoveStartHook(phase, name);
  // Both resets run before both preparations, each pair in the order of adding and not by name; y
  // has written its letter before it throws.
  EXPECT_EQ(diary, "ybza");
  EXPECT_EQ(log.Count("start hook y"), 1);
}

struct Loaded : Object {};
using KeptResources = EngineFixture;

TEST_F(KeptResources, WhatIsNotThereIsLookedForOnce) {
  int looks = 0;
  const auto ask = [&] {
    // A null result is remembered too, so the loader runs for the first call alone. The path is
    // too long for a string's inner buffer, so copying it into one in a later call would show as
    // an allocation.
    return engine.resources.Load<Loaded>("a/rather/long/missing/path", [&] { return ++looks, nullptr; });
  };
  EXPECT_EQ(ask(), nullptr);
  const support::Allocations allocations;
  for (int i = 0; i < 10'000; ++i) ask();
  EXPECT_EQ(allocations.Count(), 0);
  EXPECT_EQ(looks, 1);
}

TEST_F(KeptResources, AreTheSameForEveryoneUntilTheyAreUnloaded) {
  const auto ask = [&] { return Ref(engine.resources.Load<Loaded>("key", MakeOwned<Loaded>)); };
  const Ref<Loaded> first = ask();
  EXPECT_EQ(ask(), first);
  engine.resources.Unload(first);
  EXPECT_FALSE(first);
  // Destroying a resource directly, without Unload(), also makes the next request load a new one.
  Destroy(ask());
  EXPECT_TRUE(ask());

  // An object that did not come from Load() is left alone.
  const Owned<Loaded> foreign = MakeOwned<Loaded>();
  engine.resources.Unload(foreign);
  EXPECT_TRUE(foreign);
}

}  // namespace
}  // namespace engine
