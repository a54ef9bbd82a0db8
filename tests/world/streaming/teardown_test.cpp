/*
 * Checks that retired scene objects are taken apart in slices and in the order they were handed
 * over. A root loses its children, then its resources through releaseSome, then goes itself and
 * reports through done.
 */
#include <gmock/gmock.h>

#include "measure/perf_flags.h"
#include "support/engine/engine_fixture.h"
#include "world/streaming/world_teardown.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

class TeardownTest : public EngineFixture {
 protected:
  std::function<void()> Note(std::string what) {
    return [this, what] { notes.push_back(what); };
  }

  std::vector<std::string> notes;
  WorldTeardown teardown;
};

TEST_F(TeardownTest, ChildrenGoFirstThenTheResourcesThenTheRootAndOnlyThenTheNext) {
  const Ref<SceneObject> region = SceneObject::Create("region"), chunk = SceneObject::Create("chunk");
  SceneObject& cell = SceneObject::Create("cell", region.Get());
  for (int i = 0; i < 40; ++i) SceneObject::Create("tree", &cell);
  int asked = 0;
  // Runs until it returns true, here at the third call. By then the children must be gone, while
  // the next root must still be untouched.
  const auto releaseSome = [&](std::int64_t) {
    EXPECT_EQ(region->ChildCount(), 0);
    EXPECT_TRUE(chunk);
    return ++asked == 3;
  };
  teardown.Retire({.root = region, .releaseSome = releaseSome, .done = Note("region")});
  // Hidden at once, though its turn comes later. The exception from done must not hold up the
  // queue.
  teardown.Retire({.root = chunk, .hideNow = true, .done = [] { throw IoError("no"); }});
  // A root that is already queued gains a second callback, not a second entry; an empty root
  // reports immediately. Hence two are pending.
  teardown.Retire({.root = region, .done = Note("region again")});
  teardown.Retire({.root = {}, .done = Note("nothing")});
  EXPECT_FALSE(chunk->IsActive());
  EXPECT_EQ(teardown.Pending(), 2);

  // A deadline that has already passed allows no work.
  teardown.Step(Nanoseconds() - 1);
  EXPECT_EQ(cell.ChildCount(), 40);
  StepUntil([&] { return teardown.Pending() == 0; });
  EXPECT_FALSE(region || chunk);
  EXPECT_THAT(notes, ElementsAre("nothing", "region", "region again"));
}

TEST_F(TeardownTest, WithoutSlicesAllGoesAtOnce) {
  const Ref<SceneObject> before = SceneObject::Create("before"), after = SceneObject::Create("after");
  teardown.Retire({.root = before});
  PerfFlags::Set("slicedteardown", 0);
  // Retiring without slices also finishes what was queued before.
  teardown.Retire({.root = after});
  EXPECT_FALSE(before || after);
}

}  // namespace
}  // namespace orvessa
